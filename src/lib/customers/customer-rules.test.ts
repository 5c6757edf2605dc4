import { expect, it } from 'vitest';
import { csvText } from '@/lib/documents/csv';
import { evaluateBusinessCreditLimit, parseCreditLimitInput, parseOptionalCreditLimitInput } from './credit-limit';
import { ownerBookSelectionToListScope } from './owner-book-filters';
import { customerPhoneKey, formatPhoneForStorage } from './phone';

it.each([
  ['024 412-3456', 'GH', '+233244123456', 'GH:244123456'],
  ['233123456', 'GH', '+233233123456', 'GH:233123456'],
  ['00233244123456', 'GH', '+233244123456', 'GH:244123456'],
  ['+2330244123456', 'NG', '+2330244123456', 'GH:244123456'],
  ['08031234567', 'ng', '+2348031234567', '+2348031234567'],
  ['2025550143', 'US', '+12025550143', '+12025550143'],
  ['5550143', 'JM', '+18765550143', '+18765550143'],
  ['0244123456', 'ZZ', '+233244123456', 'GH:244123456'],
  ['none', 'GH', '', null],
])('stores %s in %s', (typed, country, stored, key) => {
  expect([formatPhoneForStorage(typed, country), customerPhoneKey(typed, country)]).toEqual([stored, key]);
});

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

it('writes no formula into a CSV file, and leaves amounts and phone numbers alone', () => {
  const row = [' =1+1', '@SUM(A1)', '-2+3', '+233 24 412', '-12.50', -3, 'a,"b"\n', null];
  expect(csvText([row])).toBe(`' =1+1,'@SUM(A1),'-2+3,+233 24 412,-12.50,-3,"a,""b""\n",`);
});
