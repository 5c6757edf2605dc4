import type { DayCloseTotals } from './totals';

/** What each figure of the day close counts, in the words of the screen and of the paper. */
export function dayCloseNotes(
  { taxCents, returnTaxCents }: Pick<DayCloseTotals, 'taxCents' | 'returnTaxCents'>,
  money: (cents: number) => string,
) {
  return {
    gross: 'Sales before tax and returns',
    discounts: 'Coupons, which gross leaves out already',
    returns: 'With their tax',
    net: 'Gross and the tax of these sales, less returns',
    tax:
      returnTaxCents === 0
        ? 'Of these sales'
        : `${money(taxCents + returnTaxCents)} of these sales, less ${money(returnTaxCents)} of returns`,
    creditExtended: 'Sold on account, whatever was paid since',
    cashExpected: 'What all drawers should hold together, without a float',
  };
}
