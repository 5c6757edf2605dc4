import { notSuppliedNote } from '../counts';
import type { DayCloseTotals } from './totals';

/** What each figure of the day close counts, in the words of the screen and of the paper. */
export function dayCloseNotes(
  {
    taxCents,
    returnTaxCents,
    notSuppliedCents,
  }: Pick<DayCloseTotals, 'taxCents' | 'returnTaxCents' | 'notSuppliedCents'>,
  money: (cents: number) => string,
) {
  return {
    gross: 'Sales before tax and returns',
    discounts: 'Coupons, which gross leaves out already',
    returns: 'With their tax',
    net: `Gross and the tax of these sales, less returns${notSuppliedCents > 0 ? '.' : ''}${notSuppliedNote(notSuppliedCents, money)}`,
    tax:
      returnTaxCents === 0
        ? 'Of these sales'
        : `${money(taxCents + returnTaxCents)} of these sales, less ${money(returnTaxCents)} of returns`,
    creditExtended: 'Sold on account, whatever was paid since',
    cashExpected: 'What all drawers should hold together, without a float',
  };
}
