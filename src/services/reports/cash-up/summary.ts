import { withLocalDb } from '@/db';
import { personNameSql } from '@/db/sql-helpers';
import { withinServerWait } from '@/lib/async/server-or-device';
import { countsCash } from '@/lib/cash-up/end-shift';
import {
  byWhoCounts,
  type CashUpRow,
  type CashUpSummary,
  cashUpReadPath,
  countingSince,
  moneyForCounts,
  readCashUpRow,
  readCashUpSummary,
  sellerCashCents,
} from '@/lib/cash-up/summary';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { getCachedNetworkStatus } from '@/lib/network';
import { sumCents } from '@/lib/sales/cents';
import { apiClient } from '@/services/api';
import { loadPendingKeys, readCashCounts } from '@/services/sales/money-books';
import { loadShiftMembers } from '@/services/settings/shift-members';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { loadMoneyIn, MONEY_IN_TABLES } from '../money-in';

export const CASH_UP_TABLES = ['cash_ups', ...MONEY_IN_TABLES];

const RECENT_COUNTS = 60;

export interface LoadedCashUps extends CashUpSummary {
  /** The server couldn't be asked, or lacks something of this device's. */
  isFromDevice: boolean;
}

/** One seller's cash since their last count, or with null everybody's. */
export async function loadCashUpSummary(storeId: string, sellerId: string | null): Promise<LoadedCashUps> {
  // Asked first: what is uploaded while the server answers may be missing from its answer.
  const hadUnsentMoney = (await loadPendingKeys()).size > 0;
  const server = await askServer(storeId, sellerId !== null);
  const own = await readRecentCounts(storeId, sellerId);
  const unsentCounts = own.filter((count) => count.isUnsent && !server?.rows.some(({ id }) => id === count.id));
  const counts = server ? [...unsentCounts, ...server.rows] : own;
  if (server && !hadUnsentMoney && unsentCounts.length === 0) return { ...server, isFromDevice: false };
  const device = await workOutOnDevice(storeId, sellerId, counts);
  const { olderCashCents = 0, olderCash = [], openingFloatCents = null } = server ?? {};
  return { ...device, olderCashCents, olderCash, openingFloatCents, rows: counts, isFromDevice: true };
}

/** What somebody has still to count. */
export async function loadUncountedCents(storeId: string, sellerId: string): Promise<number> {
  const { notCashedUp, olderCash } = await loadCashUpSummary(storeId, null);
  const own = [...notCashedUp, ...olderCash].filter(({ sellerUserId }) => sellerUserId === sellerId);
  return sumCents(own, ({ cashExpectedCents }) => cashExpectedCents);
}

/** Null when it can't be had. */
async function askServer(storeId: string, mine: boolean): Promise<CashUpSummary | null> {
  if (!getCachedNetworkStatus().isOnline) return null;
  const answer = withinServerWait(apiClient.get(cashUpReadPath(storeId, mine)));
  return answer.then(readCashUpSummary).catch(() => null);
}

async function readRecentCounts(storeId: string, sellerId: string | null) {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<Record<string, unknown>>(
      `SELECT c.*, (SELECT ${personNameSql('users')} FROM users WHERE id = c.seller_user_id) AS seller_name,
         EXISTS (SELECT 1 FROM sync_queue WHERE entity_type = 'cash_ups' AND entity_id = c.id AND sync_status <> 'synced') AS unsent
       FROM cash_ups c WHERE store_id = ?1 AND (?2 IS NULL OR seller_user_id = ?2) AND deleted_at IS NULL
       ORDER BY period_end DESC LIMIT ${RECENT_COUNTS}`,
      [storeId, sellerId],
    ),
  );
  return rows.map((row) => ({ ...readCashUpRow(row), isUnsent: row.unsent === 1 }));
}

async function workOutOnDevice(storeId: string, sellerId: string | null, counts: readonly CashUpRow[]) {
  const [timezone, now] = [await loadStoreTimezone(storeId), new Date()];
  const { members, cashUpEnabledForCashiers } = await loadShiftMembers(storeId);
  const team = members.map((member) => ({ ...member, cashUpEnabledForCashiers }));
  const periods = (sellerId ? [{ userId: sellerId, name: null }] : team).map((seller) => {
    const own = counts.filter((count) => count.seller_user_id === seller.userId);
    const since = countingSince(own, timezone, now, 'role' in seller ? countsCash(seller) : true);
    return { sellerUserId: seller.userId, sellerName: seller.name, since };
  });
  const [first = now.toISOString()] = periods.map(({ since }) => since).sort();
  const [customStart, customEnd] = [new Date(first), now].map((time) => businessDateInTimezone(time, timezone));
  const scope = { scope: sellerId ? 'own' : 'shop', actorId: sellerId };
  const money = await loadMoneyIn({ storeId, preset: 'custom', customStart, customEnd, ...scope });
  const lines = moneyForCounts(money, await withLocalDb((db) => readCashCounts(db, storeId)));
  const uncounted = periods.map((period) => ({
    ...period,
    cashExpectedCents: sellerCashCents(lines, period.sellerUserId, (at) => at > Date.parse(period.since)),
  }));
  return {
    cashExpectedCents: uncounted.reduce((sum, one) => sum + one.cashExpectedCents, 0),
    periodStart: first,
    ...byWhoCounts(uncounted, (userId) => team.some((member) => member.userId === userId && countsCash(member))),
  };
}
