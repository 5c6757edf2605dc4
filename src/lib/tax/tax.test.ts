/*
 * Pins down the rules for money to the cent: how tax is split, summed over a cart and given back,
 * and how an outlet's settings become a rate. The later tests cover amounts as text, the address
 * of a fiscal server and the notes on a receipt. Most amounts are picked to land on or near a half
 * cent, where a change in rounding shows first.
 */
import { expect, it } from 'vitest';
import {
  formatCurrency,
  formatCurrencyCompact,
  formatMoneyInput,
  parseCurrency,
  SUPPORTED_CURRENCIES,
} from '@/lib/money';
import { buildReceiptAccountNoteLines, buildReceiptCustomerInfo } from '@/lib/receipts/receipt-rules';
import { validateFiscalServerUrl } from './evat-settings';
import {
  calculateCartSubtotal,
  calculateCartTaxBreakdown,
  decomposeInclusiveFlat,
  GHANA_DEFAULT_TAX_COMPONENTS as GHANA,
  proportionalReturnTax,
  resolveStoreTaxConfig,
} from './index';

const centsOf = ({ components }: { components: { cents: number }[] }) => components.map(({ cents }) => cents);

// Shares must add up to the tax. For 999 the price before tax is 832.5, rounded to 833, which
// leaves 166; its shares of 124.5, 20.75 and 20.75 become 125, 21 and 20, the last taking what is
// left.
it.each([
  [1200, 1000, [150, 25, 25]],
  [1000, 833, [125, 21, 21]],
  [999, 833, [125, 21, 20]],
  [3, 3, [0, 0, 0]],
])('finds VAT, NHIL and GETFund in %i', (price, preTax, shares) => {
  const split = decomposeInclusiveFlat(price, GHANA);
  expect([split.preTaxAmount, centsOf(split)]).toEqual([preTax, shares]);
});

it('taxes a cart line by line, and leaves exempt goods alone', () => {
  // 0.29 × 50 is 14.5, which floating point puts just below the half; the line must still come to
  // 15.
  const lines = [
    { quantity: 1.5, priceCents: 1000 },
    { quantity: 0.29, priceCents: 50 },
    { quantity: 2, priceCents: 700, taxExempt: true },
  ];
  // 1500 holds 250 (188, 31, 31), and 15 holds 2 (2, 0, 0).
  expect(centsOf(calculateCartTaxBreakdown(lines, 0, true, GHANA))).toEqual([190, 31, 31]);
  // 2915 is 1500 + 15 + 1400, and 252 is the sum of the shares above, so subtotal and tax together
  // make up the total.
  expect(calculateCartSubtotal(lines, 0, true, GHANA)).toBe(2915 - 252);
  // A rate may come as a percentage or as a fraction.
  expect(calculateCartTaxBreakdown(lines, 15, true)).toEqual(calculateCartTaxBreakdown(lines, 0.15, true));
  expect(calculateCartSubtotal(lines, 0.2, false, GHANA)).toBe(2915);
});

it('gives back its share of the tax with a return', () => {
  const { components } = decomposeInclusiveFlat(1200, GHANA);
  // Half of the sale returns 100 of the 200 tax: 75, 12.5 and 12.5 become 75, 13 and 12. A return
  // above the sale gives back no more than the whole tax.
  expect([600, 5000].map((returned) => centsOf(proportionalReturnTax(components, 200, returned, 1200)))).toEqual([
    [75, 13, 12],
    [150, 25, 25],
  ]);
});

it('rounds an exact half up where floating point falls short of it, and gives no tax a share below 0', () => {
  // 14 / 1.12 is exactly 12.5, and 50 × 87 / 300 in the next line exactly 14.5.
  expect(decomposeInclusiveFlat(14, [{ code: 'TAX', rate_percent: 12 }]).preTaxAmount).toBe(13);
  expect(proportionalReturnTax([], 50, 87, 300).taxCents).toBe(15);
  // Half of the tax of 4 is 2. The first share, 1.5, rounds up to 2 and uses it all, so the others
  // stay at 0.
  expect(centsOf(proportionalReturnTax(decomposeInclusiveFlat(24, GHANA).components, 4, 12, 24))).toEqual([2, 0, 0]);
});

const OFF = [{ code: 'VAT', rate_percent: 15, enabled: false }];

// A rate can be there while tax is off: the fifth case keeps 0.2 with `taxEnabled` false. In the
// fourth, the broken JSON counts as no configuration, so the columns decide.
it.each([
  ['Ghana without components', { tax_configuration: { taxes_enabled: true }, currency_code: 'GHS' }, 0.2, true],
  ['Ghana with all switched off', { tax_configuration: { components: OFF }, store_code: '1-GH' }, 0.2, true],
  ['elsewhere with all switched off', { tax_configuration: { components: OFF }, tax_rate: 15 }, 0, false],
  ['an unreadable configuration', { tax_configuration: '{', tax_included: 1, tax_rate: 15 }, 0.15, true],
  ['tax that is off', { tax_configuration: JSON.stringify({ tax_included: false, components: GHANA }) }, 0.2, false],
  ['an outlet that takes none', { tax_included: 0, country_code: 'Ghana' }, 0, false],
])('resolves the tax of %s', (_name, settings, taxRate, taxEnabled) => {
  expect(resolveStoreTaxConfig(settings)).toMatchObject({ taxRate, taxEnabled });
});

it('reads back every amount that it writes, and groups what is typed', () => {
  for (const currency of Object.keys(SUPPORTED_CURRENCIES))
    expect(parseCurrency(formatCurrency(250_075, currency))).toBe(250_075);
  // Surplus decimals are cut, not rounded, and a second point ends the number.
  expect(['4321', '12.345', '1.2.3', '₵'].map((text) => formatMoneyInput(text))).toEqual(['4,321', '12.34', '1.2', '']);
  // 995,000 rounds up into the next unit, so it reads 1M and not 1000K.
  expect([45_678_900, 99_500_000, -987_654_300].map((cents) => formatCurrencyCompact(cents))).toEqual([
    '₵460K',
    '₵1M',
    '₵-9.88M',
  ]);
});

it('takes only a plain web address for an on-site fiscal server', () => {
  // Null means no objection. The others fail for their scheme, their credentials, a missing host
  // and a blank in the host.
  const accepted = ['https://10.0.0.2:8443/vsdc', 'ftp://a', 'http://u:p@a', 'http://:80', 'http://a b'].filter(
    (address) => validateFiscalServerUrl(address) === null,
  );
  expect(accepted).toEqual(['https://10.0.0.2:8443/vsdc']);
});

it('says on a receipt who bought, and what it did to their account', () => {
  const isWalkIn = (customerName: string) => buildReceiptCustomerInfo({ metadata: { customerName } }).isWalkIn;
  expect(['Walk in (Osu)', 'Dog Walking Club'].map(isWalkIn)).toEqual([true, false]);
  const lines = (metadata: object) =>
    buildReceiptAccountNoteLines({ metadata, payment_method: 'on_account', total_amount_cents: 2000 }, String);
  expect(lines({})).toEqual(['2000 charged to customer account']);
  // Credit of 500 and debt of 1500 make up the 2000, so the line for the whole total gives way to
  // these two.
  expect(
    lines({ creditApplied: 500, debtAmount: 1500, debtCleared: 800, serverCashSplit: { cashCents: 1, olderCents: 0 } }),
  ).toEqual(['Store credit applied: 500', '1500 added to customer debit']);
});
