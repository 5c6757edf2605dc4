/*
 * Turns the sums of a day close into one explanatory line per figure, with amounts written by the
 * caller's money function. Only the notes on net and tax depend on the totals; the others are
 * fixed.
 */
import { notSuppliedNote } from '../counts';
import { type DayCloseTotals, salesTaxCents } from './totals';

/** What each figure of the day close counts, in the words of the screen and of the paper. */
export function dayCloseNotes(
  totals: Pick<DayCloseTotals, 'taxCents' | 'returnTaxCents' | 'notSuppliedTaxCents' | 'notSuppliedCents'>,
  money: (cents: number) => string,
) {
  const { returnTaxCents, notSuppliedTaxCents, notSuppliedCents } = totals;
  const salesTax = money(salesTaxCents(totals));
  // A part that is zero becomes false and is filtered out. With 60 of tax on sales and 15 on
  // returns one part is left, and the tax note reads "60 of these sales, less 15 of returns".
  const taxOff = [
    returnTaxCents > 0 && `${money(returnTaxCents)} of returns`,
    notSuppliedTaxCents > 0 && `${money(notSuppliedTaxCents)} of what wasn’t supplied`,
  ].filter(Boolean);
  // The full stop after "less returns" is added only when the note on goods not supplied follows
  // it.
  return {
    gross: 'Sales before tax and returns',
    discounts: 'Coupons, which gross leaves out already',
    returns: 'With their tax',
    net: `Gross${salesTaxCents(totals) > 0 ? ` and ${salesTax} of tax` : ''}, less returns${notSuppliedCents > 0 ? '.' : ''}${notSuppliedNote(notSuppliedCents, money)}`,
    tax: taxOff.length === 0 ? 'Of these sales' : `${salesTax} of these sales, less ${taxOff.join(' and ')}`,
    creditExtended: 'Sold on account, whatever was paid since',
    received: 'In every tender; without debts paid and open cheques',
    cashExpected: 'What all drawers should hold together, without a float or delivery fees',
    broughtBack: 'Brought by a manager, as the drawer had too little',
  };
}
