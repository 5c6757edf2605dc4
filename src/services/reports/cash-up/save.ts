import { secureStorage } from '@/lib/access/secure-storage';
import { showEndShiftHomeCard } from '@/lib/cash-up/end-shift';
import type { CashUpSummary } from '@/lib/cash-up/summary';
import { nowIso } from '@/lib/dates/time';
import { wordOf } from '@/lib/values/words';
import { apiClient } from '@/services/api';
import { writeLocally } from '@/services/local-write';
import { clearCashierDayStartedAt } from '@/services/sales/till/cashier-day';
import { loadShiftMembers } from '@/services/settings/shift-members';

export interface CashCount {
  /** The same for every try at one count: the server may have it already. */
  id: string;
  storeId: string;
  countedCents: number;
  summary: Pick<CashUpSummary, 'cashExpectedCents' | 'olderCashCents' | 'periodStart'>;
  includesOlderCash?: boolean;
}

/** Records the signed-in seller's count, and ends a cashier's day. A refusal's words are for the person. */
export async function saveCashUp(count: CashCount): Promise<void> {
  const { storeId } = count;
  if (!storeId) throw new Error('Open this from a shop.');
  const sellerId = await secureStorage.getUserId();
  if (!sellerId) throw new Error('Sign in again.');
  const { members, cashUpEnabledForCashiers } = await loadShiftMembers(storeId, sellerId);
  const [seller] = members;
  if (!showEndShiftHomeCard({ ...seller, cashUpEnabledForCashiers })) throw new Error('You have no shift to end here.');

  const payload = payloadOf(count, sellerId);
  // Only the server knows which older cash no count has covered, so it must take this one first.
  if (payload.include_older_cash) await apiClient.post(`/stores/${encodeURIComponent(storeId)}/cash-ups`, payload);
  await keepAndQueue(payload);
  if (wordOf(seller?.role) === 'cashier') await clearCashierDayStartedAt(storeId, sellerId);
}

function payloadOf({ id, storeId, countedCents, summary, includesOlderCash }: CashCount, sellerId: string) {
  const now = nowIso();
  const olderCents = includesOlderCash ? Math.max(0, summary.olderCashCents) : 0;
  const expectedCents = summary.cashExpectedCents + olderCents;
  return {
    id,
    store_id: storeId,
    seller_user_id: sellerId,
    period_start: summary.periodStart ?? now,
    period_end: now,
    cash_expected_cents: expectedCents,
    cash_counted_cents: countedCents,
    cash_variance_cents: countedCents - expectedCents,
    source: 'end_shift',
    device_expected_cents: expectedCents,
    client_created_at: now,
    ...(olderCents > 0 && { include_older_cash: true }),
  };
}

function keepAndQueue(payload: ReturnType<typeof payloadOf>): Promise<void> {
  const { include_older_cash, ...row } = payload;
  const columns = Object.keys(row);
  return writeLocally({ reason: 'cash-up-saved', tables: ['cash_ups'] }, async ({ db, enqueue }) => {
    // The sync may have brought the server's copy already.
    await db.runAsync(
      `INSERT OR REPLACE INTO cash_ups (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
      Object.values(row),
    );
    await enqueue({ entityType: 'cash_ups', entityId: row.id, operation: 'create', payload });
  });
}
