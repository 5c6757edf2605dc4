/*
 * Runs typed texts through a percentage and an exact price, checks the number read and the tone of
 * the message, then checks the way back from number to text.
 */
import { expect, test } from 'vitest';
import { opMessage, readOpText, withOpNumber, writeOpNumber } from './op-value';
import type { PriceOp } from './review';

/**
 * Both operations start untyped, so the last test can use the exact one as it stands for its blank
 * result.
 */
const percent: PriceOp = { kind: 'percent', direction: 'decrease', percent: Number.NaN };
const exact: PriceOp = { kind: 'exact', cents: Number.NaN };

test.each<[PriceOp, string, number, string]>([
  [percent, '12.5', 12.5, 'hint'],
  [percent, '2,5', 2.5, 'hint'],
  [percent, '5%', Number.NaN, 'error'],
  [percent, '1e3', Number.NaN, 'error'],
  [percent, '100.5', 100.5, 'warning'],
  [percent, '', Number.NaN, 'hint'],
  [exact, '.', Number.NaN, 'error'],
  [exact, '1,0', 100, 'hint'],
  [exact, '1 250', 125_000, 'hint'],
  [exact, '0', 0, 'warning'],
  [exact, '21474836.48', 2_147_483_648, 'error'],
])('%o with "%s" typed', (op, text, value, tone) => {
  // toEqual counts NaN as equal to NaN, so unreadable texts fit in the same table.
  const read = readOpText(op.kind, text);
  expect([read, opMessage(withOpNumber(op, read), text).tone]).toEqual([value, tone]);
});

test('writes a price with its two places, and no figure as nothing', () => {
  expect([withOpNumber(exact, 1250), withOpNumber(percent, 12.5), exact].map(writeOpNumber)).toEqual([
    '12.50',
    '12.5',
    '',
  ]);
});
