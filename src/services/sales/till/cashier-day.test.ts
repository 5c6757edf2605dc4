import { expect, it } from 'vitest';
import { readCashierDayStartedAt, writeCashierDayStartedAt } from './cashier-day';

const EVENING = '2025-03-04T23:50:00.000Z';
const readAt = (now: string, userId = 'ama') => readCashierDayStartedAt('shop', userId, { now: new Date(now) });

it('keeps a cashier’s day until midnight in Accra', async () => {
  await writeCashierDayStartedAt('shop', 'ama', EVENING);
  expect(await readAt('2025-03-04T23:59:00Z')).toBe(EVENING);
  expect(await readAt('2025-03-04T23:59:00Z', 'kofi')).toBeNull();
  expect(await readAt('2025-03-01T08:00:00Z')).toBe(EVENING);
  expect(await readAt('2025-03-05T00:05:00Z')).toBeNull();
  expect(await readAt(EVENING)).toBeNull();

  await writeCashierDayStartedAt('shop', 'ama', 'early');
  expect(await readAt(EVENING)).toBeNull();
});
