/*
 * Checks the sums of a day close on small hand-made sales, from the tender rules through to the
 * sentence that explains the net. The cases change a few fields of one paid cash sale of 400
 * cents, run the result through computeDayClose and compare the figures they are about. Where the
 * wording matters, the same totals go on to dayCloseNotes with String as the money formatter, so
 * that amounts read as bare cents. No state is shared, as the base sale is spread into a new
 * object each time.
 */
import { expect, it } from 'vitest';
import { formatDayCloseTenderLabel } from '../sale-rules';
import { computeDayClose, type DayCloseSale, inMoneyThereIs } from './totals';
import { dayCloseNotes } from './wording';

/**
 * Has no checkoutPaidCents, so creditExtendedBy falls back to amountPaidCents. A case that sets
 * checkoutPaidCents, even to 0, takes that fallback away.
 */
const SALE: DayCloseSale = {
  id: 's',
  placedAt: '2026-03-10T12:00:00.000Z',
  lifecycleStatus: 'completed',
  cashierId: 'u1',
  cashierName: 'Kofi',
  customerName: null,
  subtotalCents: 400,
  discountCents: 0,
  taxCents: 0,
  shippingCents: 0,
  totalCents: 400,
  paymentMethod: 'cash',
  storeFundsStatus: 'received',
  amountPaidCents: 400,
  creditAppliedCents: 0,
  isReturn: false,
  returnCents: 0,
};

/**
 * Noon UTC falls on the one business date asked for in any zone less than twelve hours from UTC,
 * so the cases pass no timezone.
 */
const close = (...sales: Partial<DayCloseSale>[]) =>
  computeDayClose({ sales: sales.map((sale) => ({ ...SALE, ...sale })), businessDates: ['2026-03-10'] });

// biome-ignore format: a table
it.each<[string, Partial<DayCloseSale>, received: number, cash: number, credit: number]>([
  ['cash without an amount paid', { amountPaidCents: 0 },                                                 400,  400,   0],
  ['part paid',                   { storeFundsStatus: 'not_received', checkoutPaidCents: 150 },           150,  150, 250],
  ['part paid, and paid off',     { checkoutPaidCents: 150 },                                             150,  150, 250],
  ['cash that a debt took',       { storeFundsStatus: 'not_received', checkoutPaidCents: 0 },               0,    0, 400],
  ['store credit',                { creditAppliedCents: 400, checkoutPaidCents: 0 },                        0,    0,   0],
  ['given back, then from credit', { creditAppliedCents: 250, checkoutPaidCents: 400 },                   400,  400,   0],
  ['on account, and paid off',    { paymentMethod: 'credit' },                                              0,    0, 400],
  ['in escrow',                   { paymentMethod: 'momo', storeFundsStatus: 'in_escrow', checkoutPaidCents: 400 }, 0, 0, 0],
  ['a delivery not collected',    { paymentMethod: 'cod', storeFundsStatus: 'not_received', checkoutPaidCents: 0 }, 0, 0, 0],
  ['a delivery collected',        { paymentMethod: 'cod', checkoutPaidCents: 0 },                         400,  400,   0],
  ['a delivery by mobile money',  { paymentMethod: 'cod', codCollectedTender: 'mobile_money' },           400,    0,   0],
  ['a cheque that is no money',   { paymentMethod: 'cheque', amountPaidCents: 0 },                          0,    0,   0],
  ['a return by its sign',        { totalCents: -100 },                                                     0, -100,   0],
  ['a draft',                     { lifecycleStatus: 'Draft' },                                             0,    0,   0],
  ['a time that is none',         { placedAt: 'soon' },                                                     0,    0,   0],
])('%s', (_name, sale, receivedCents, cashExpectedCents, creditExtendedCents) => {
  // Cash that went to a debt gives 0 received and 400 - 0 = 400 of credit. The return has no
  // returnCents, so its total of -100 becomes an amount of 100, which comes off the expected cash
  // and leaves what was received at 0.
  expect(close(sale)).toMatchObject({ receivedCents, cashExpectedCents, creditExtendedCents });
});

it('explains the net by what came in and what was ordered and not supplied', () => {
  const totals = close({ paymentMethod: 'cod', checkoutPaidCents: 0, amountPaidCents: 300, shortSupplyCents: 100 });
  // 300 received and 100 not supplied make up the net of 400. A checkoutPaidCents of 0 puts a
  // whole sale on the account for cash alone, so this delivery extends no credit.
  expect(totals).toMatchObject({ netCents: 400, receivedCents: 300, creditExtendedCents: 0, notSuppliedCents: 100 });
  expect(dayCloseNotes(totals, String).net).toMatch(/less returns\. 100 of it was ordered and not supplied\.$/);
});

it('names the tax that the net holds, as the figure of the tax leaves out that of returns', () => {
  const totals = close({ subtotalCents: 340, taxCents: 60 }, { isReturn: true, returnCents: 100, taxCents: 15 });
  // The 100 that the return takes off the net holds its 15 of tax already. The note must therefore
  // name the tax of the sales alone, 45 + 15 = 60, or gross and tax less returns wouldn't give
  // 300.
  expect(totals).toMatchObject({ netCents: 340 + 60 - 100, taxCents: 45 });
  expect(dayCloseNotes(totals, String).net).toBe('Gross and 60 of tax, less returns');
});

it('has no centimes in francs, and still adds up', () => {
  const totals = close(
    { subtotalCents: 84_750, taxCents: 15_250, totalCents: 100_000 },
    { isReturn: true, returnCents: 10_000, taxCents: 1525 },
  );
  const francs = inMoneyThereIs(totals, 'XOF');
  // The sales' tax of 15250 rounds to 15300 and the return's 1525 to 1500, which leaves 13800. The
  // gross gives up the 50 that rounding added, so that 84700 + 15300 - 10000 is still 90000.
  expect(francs).toMatchObject({ grossCents: 84_700, taxCents: 13_800, returnTaxCents: 1500, netCents: 90_000 });
  expect(dayCloseNotes(francs, String).net).toBe('Gross and 15300 of tax, less returns');
  expect(inMoneyThereIs(totals, 'GHS')).toEqual(totals);
});

it('gathers tenders however they are spelled, and counts a return for no cashier', () => {
  const back = { isReturn: true, returnCents: 100, taxCents: 15 };
  // Three sales of 400 less a return of 100 leave 1100, and the basket divides that by the three
  // sales alone: 366.67, rounded to 367. The return is in neither list, though it carries Kofi's
  // name.
  expect(
    close({ paymentMethod: '', cashierId: null, cashierName: ' ' }, { paymentMethod: ' CASH' }, {}, back),
  ).toMatchObject({
    netCents: 1100,
    taxCents: -15,
    basketCents: 367,
    tender: [
      { method: 'cash', cents: 800, count: 2 },
      { method: 'unknown', cents: 400, count: 1 },
    ],
    cashiers: [
      { cashierName: 'Kofi', netCents: 800 },
      { cashierName: 'Unassigned', netCents: 400 },
    ],
  });
  expect(formatDayCloseTenderLabel({ ...SALE, paymentMethod: 'bank_transfer' })).toBe('Bank Transfer');
  // The method is still cash here; credit for the whole 400 decides the label first.
  expect(formatDayCloseTenderLabel({ ...SALE, creditAppliedCents: 400 })).toBe('Covered by credit');
});
