import { isCashierDayStartedStale } from '@/lib/cash-up/cashier-day';
import { keyValueStore } from '@/platform/storage/key-value';

// When a cashier began their day. It stays on this device.

type Id = string | null | undefined;

const keyOf = (storeId: string, userId: string) => `pos:cashier_day_started:${storeId}:${userId}`;

export async function readCashierDayStartedAt(
  storeId: Id,
  userId: Id,
  { now, timezone }: { now?: Date; timezone?: string } = {},
): Promise<string | null> {
  if (!storeId || !userId) return null;
  const startedAt = await keyValueStore.getItem(keyOf(storeId, userId)).catch(() => null);
  if (startedAt === null || !isCashierDayStartedStale(startedAt, now, timezone)) return startedAt;
  await clearCashierDayStartedAt(storeId, userId);
  return null;
}

export const writeCashierDayStartedAt = (storeId: string, userId: string, startedAtIso: string): Promise<void> =>
  keyValueStore.setItem(keyOf(storeId, userId), startedAtIso);

export async function clearCashierDayStartedAt(storeId: Id, userId: Id): Promise<void> {
  if (!storeId || !userId) return;
  await keyValueStore.removeItem(keyOf(storeId, userId)).catch(() => {
    // It lapses at midnight.
  });
}
