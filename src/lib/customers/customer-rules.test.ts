/*
 * Checks customer rules from several modules together: phone storage and keys, imported rows,
 * credit limits, a rep's list scope and CSV output. Most are tables of input and expected result,
 * so a new edge case is one more row. The functions are called directly, with no shared state or
 * setup between tests.
 */
import { expect, it } from 'vitest';
import { findCountryByCode } from '@/lib/countries/country-dial-codes';
import { csvText } from '@/lib/documents/csv';
import { evaluateBusinessCreditLimit, parseCreditLimitInput, parseOptionalCreditLimitInput } from './credit-limit';
import { normalizeImportPhone, parseImportPin } from './import/rows';
import { ownerBookSelectionToListScope } from './owner-book-filters';
import { customerPhoneKey, formatPhoneForStorage } from './phone';

// The stored number and the key may differ. "07 08 99 88 77" and "+225708998877" are stored
// differently but share a key, so they count as one customer. "233123456" stays a national number
// although it begins like Ghana's code.
it.each([
  ['024 412-3456', 'GH', '+233244123456', 'GH:244123456'],
  ['233123456', 'GH', '+233233123456', 'GH:233123456'],
  ['00233244123456', 'GH', '+233244123456', 'GH:244123456'],
  ['+2330244123456', 'NG', '+2330244123456', 'GH:244123456'],
  ['08031234567', 'ng', '+2348031234567', '+2348031234567'],
  ['07 08 99 88 77', 'CI', '+2250708998877', '+225708998877'],
  ['+225708998877', 'CI', '+225708998877', '+225708998877'],
  ['+2338031234567', 'NG', '+2338031234567', '+2348031234567'],
  ['2025550143', 'US', '+12025550143', '+12025550143'],
  ['5550143', 'JM', '+18765550143', '+18765550143'],
  ['0244123456', 'ZZ', '+233244123456', 'GH:244123456'],
  ['none', 'GH', '', null],
])('stores %s in %s', (typed, country, stored, key) => {
  expect([formatPhoneForStorage(typed, country), customerPhoneKey(typed, country)]).toEqual([stored, key]);
});

// Another country's code wins over the column's: 255 stays 255 under +254. With no code given, the
// same digits yield no number.
it.each([
  ['0803 123 4567', '+234', '+2348031234567'],
  ['234 0803 123 4567', '+234', '+2348031234567'],
  ['255 712 345 678', '+254', '+255712345678'],
  ['07 08 99 88 77', '+225', '+2250708998877'],
  ['708998877', '+225', '+2250708998877'],
  ['90 12 34 56', '+228', '+22890123456'],
  ['255 712 345 678', '', undefined],
])('imports %s where the code is %s', (typed, dialCode, e164) => {
  expect(normalizeImportPhone(typed, dialCode).e164).toBe(e164);
});

// Longitude -0.2 lies west of Nigeria's 2.67, though latitude 5.6 fits. France has no box, so its
// pin raises no issue.
it.each([
  ['NG', '6.45', '3.4', undefined],
  ['NG', '5.6', '-0.2', 'GPS "5.6, -0.2" is outside Nigeria — pin cleared.'],
  ['FR', '48.9', '2.3', undefined],
])('holds a pin against the limits of %s', (country, latitude, longitude, message) => {
  expect(parseImportPin(latitude, longitude, findCountryByCode(country)).issue?.message).toBe(message);
});

// 5000 owed plus 5000 is 10000, over 8000. A credit of 5000 absorbs a sale of 3000 even at limit
// 0. A limit of -1 counts as none, so the default of 0 applies.
it.each([
  [{ balanceCents: 5000, deltaCents: 5000, limitCents: 8000 }, 'warn'],
  [{ balanceCents: 5000, deltaCents: 5000, limitCents: 8000, block: 1 }, 'block'],
  [{ balanceCents: -5000, deltaCents: 3000, limitCents: 0 }, 'allow'],
  [{ balanceCents: 9000, deltaCents: -200, limitCents: 0 }, 'allow'],
  [{ deltaCents: 1, limitCents: -1, storeDefaultCents: 0 }, 'warn'],
  [{ deltaCents: 1, limitCents: 1, storeDefaultCents: 0 }, 'allow'],
  [{ deltaCents: 1, limitCents: 0, isNamed: false }, 'allow'],
])('judges %j', (sale, action) => {
  expect(evaluateBusinessCreditLimit(sale).action).toBe(action);
});

it.each([
  ['1,000', 100_000, 100_000],
  ['1.005', 101, undefined],
  ['-12.5', 1250, undefined],
  ['1.2.3', null, undefined],
  ['abc', 0, undefined],
  [' ', null, null],
])('reads the limit %j', (text, own, outlets) => {
  expect([parseCreditLimitInput(text), parseOptionalCreditLimitInput(text)]).toEqual([own, outlets]);
});

it('never gives a rep the whole outlet', () => {
  expect(ownerBookSelectionToListScope({ kind: 'all' }, 'rep').ownerBook).toBe('book');
  expect(ownerBookSelectionToListScope({ kind: 'scopes', keys: ['all'] }, 'rep').ownerBook).toBe('covering');
});

// A leading space doesn't hide a formula. "-2+3" gets an apostrophe while "-12.50" is a plain
// amount, and null leaves an empty last cell.
it('writes no formula into a CSV file, and leaves amounts and phone numbers alone', () => {
  const row = [' =1+1', '@SUM(A1)', '-2+3', '+233 24 412', '-12.50', -3, 'a,"b"\n', null];
  expect(csvText([row])).toBe(`' =1+1,'@SUM(A1),'-2+3,+233 24 412,-12.50,-3,"a,""b""\n",`);
});
