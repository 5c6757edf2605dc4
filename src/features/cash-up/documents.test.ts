/*
 * Checks that a CSV row takes its expected cash from the count and its variance: 2100 - (-2100) =
 * 4200, so the file says 42.00 although the device expected 21.00.
 */
import { expect, it } from 'vitest';
import { readCashUpRow, readCashUpSummary } from '@/lib/cash-up/summary';
import { buildCashUpCsv } from './documents';

it('names on paper the cash that a short count is held against, though another device brought it later', () => {
  const row = readCashUpRow({
    seller_name: 'Kofi',
    cash_expected_cents: 2100,
    cash_counted_cents: 2100,
    server_expected_cents: 4200,
    cash_variance_cents: -2100,
  });
  const summary = readCashUpSummary({ rows: [row] });
  const csv = buildCashUpCsv({ title: '', subtitle: '', summary, timezone: 'Africa/Accra', currencyCode: 'GHS' });
  expect(csv).toContain('"42.00","21.00","-21.00"');
});
