import { secureStorage } from '@/lib/access/secure-storage';
import { onServerClock } from '@/lib/api/server-clock';
import { showEndShiftHomeCard } from '@/lib/cash-up/end-shift';
import { isUnsetClock, nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { effectiveCan } from '@/lib/permissions/grant';
import { wordOf } from '@/lib/values/words';
import { loadCachedPermissions } from '@/services/access/permissions';
import { apiClient } from '@/services/api';
import { writeLocally } from '@/services/local-write';
import { clearCashierDayStartedAt } from '@/services/sales/till/cashier-day';
import { loadShiftMembers } from '@/services/settings/shift-members';
import { loadCashUpSummary } from './summary';

const CLOCK_UNSET = 'Set this device’s date and time first. By its date, this count would leave out your sales.';
const OLDER_CASH_UNKNOWN = 'Older cash can only be counted online. Connect, or leave it out.';

export interface CashCount {
  storeId: string;
  countedCents: number;
  includesOlderCash?: boolean;
}

type Payload = Awaited<ReturnType<typeof newPayload>>;

/**
 * Gives the way to record the signed-in seller's count, which also ends a cashier's day. A count that failed and comes
 * again is sent as it was, under its id: the server may have it already. A refusal's words are for the person.
 */
export function createCashCounter(): (count: CashCount) => Promise<void> {
  let failed: { what: string; payload: Payload } | null = null;
  return async (count) => {
    const { storeId } = count;
    const seller = await requireSeller(storeId);
    const what = JSON.stringify([count, seller.id]);
    const payload = failed?.what === what ? failed.payload : await newPayload(count, seller.id);
    failed = { what, payload };
    // Only the server knows which older cash no count has covered, so it must take this one first.
    if (payload.include_older_cash) await apiClient.post(`/stores/${encodeURIComponent(storeId)}/cash-ups`, payload);
    await keepAndQueue(payload);
    failed = null;
    if (seller.isCashier) await clearCashierDayStartedAt(storeId, seller.id);
  };
}

async function requireSeller(storeId: string) {
  if (!storeId) throw new Error('Open this from a shop.');
  const id = await secureStorage.getUserId();
  if (!id) throw new Error('Sign in again.');
  const {
    members: [member],
    cashUpEnabledForCashiers,
  } = await loadShiftMembers(storeId, id);
  const maySell = effectiveCan(await loadCachedPermissions(storeId, id), member?.role ?? null, 'sales', 'create');
  if (!showEndShiftHomeCard({ ...member, maySell, cashUpEnabledForCashiers }))
    throw new Error('You have no shift to end here.');
  return { id, isCashier: wordOf(member?.role) === 'cashier' };
}

/** The expected cash is read anew: a sale since the screen was drawn belongs to this count. */
async function newPayload({ storeId, countedCents, includesOlderCash }: CashCount, sellerId: string) {
  const summary = await loadCashUpSummary(storeId, sellerId);
  if (includesOlderCash && summary.isFromDevice && summary.olderCashCents === 0) throw new Error(OLDER_CASH_UNKNOWN);
  const now = nowIso();
  // By the server's clock, as is all that has been sent. The device's may be put right before the next count.
  const end = new Date(onServerClock(Date.parse(now))).toISOString();
  if (isUnsetClock(Date.parse(end))) throw new Error(CLOCK_UNSET);
  // By a clock that is behind, the last count may be still to come.
  const isBegun = summary.periodStart !== null && summary.periodStart < end;
  const olderCents = includesOlderCash ? Math.max(0, summary.olderCashCents) : 0;
  const expectedCents = summary.cashExpectedCents + olderCents;
  return {
    id: newId(),
    store_id: storeId,
    seller_user_id: sellerId,
    period_start: isBegun ? summary.periodStart : end,
    period_end: end,
    cash_expected_cents: expectedCents,
    cash_counted_cents: countedCents,
    cash_variance_cents: countedCents - expectedCents,
    source: 'end_shift',
    device_expected_cents: expectedCents,
    client_created_at: now,
    ...(olderCents > 0 && { include_older_cash: true }),
  };
}

function keepAndQueue(payload: Payload): Promise<void> {
  const { include_older_cash, ...row } = payload;
  const columns = Object.keys(row);
  return writeLocally({ reason: 'cash-up-saved', tables: ['cash_ups'] }, async ({ db, enqueue }) => {
    // The sync may have brought the server's copy already.
    await db.runAsync(
      `INSERT OR REPLACE INTO cash_ups (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})`,
      Object.values(row),
    );
    // Sent by the device's clock, as its sales are. The server puts both on its own; an earlier release leaves both there.
    const sent = { ...payload, period_end: payload.client_created_at };
    await enqueue({ entityType: 'cash_ups', entityId: row.id, operation: 'create', payload: sent });
  });
}
