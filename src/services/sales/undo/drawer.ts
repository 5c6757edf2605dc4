import type { ReadDb } from '@/db';
import { onServerClock } from '@/lib/api/server-clock';
import { drawersToPayFrom } from '@/lib/cash-up/drawers';
import { type CashLines, cashMillis, moneyForCounts, sellerCashCents } from '@/lib/cash-up/summary';
import { rowMillis } from '@/lib/dates/business-hour';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { businessDateInTimezone, resolveStoreTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { listBusinessDates } from '@/lib/reports/business-range';
import { buildMoneyIn } from '@/lib/reports/money-in/build';
import { drawerCashOf } from '@/lib/reports/money-in/lines';
import type { MoneyInEvent } from '@/lib/reports/money-in/types';
import { wholeCents } from '@/lib/sales/cents';
import { readShiftMembers } from '@/services/settings/shift-members';
import { readCashCounts, readMoneyBooks } from '../money-books';
import { readCashierDayStartedAt } from '../till/cashier-day';

/** Most refunds are covered by the last days. What nobody has counted for three months isn't in a drawer any more. */
const DAYS_BACK = [2, 14, 92];

interface PaidBack {
  /** Who pays it back, and who made the sale. */
  actor: { userId: string | null; name: string | null };
  sellerId: string | null;
  /** No more cash than this is looked for. */
  enoughCents: number;
}

/**
 * The cash in the drawers, as the day close and the cash-up expect it, since each seller's last count; and from which of
 * them it may be paid back.
 */
export async function readDrawers(db: ReadDb, storeId: string, { actor, sellerId, enoughCents }: PaidBack) {
  const counts = await readCashCounts(db, storeId);
  const countedUntil = new Map(counts.map((count) => [count.seller_user_id, rowMillis(count.period_end)]));
  const uncounted = (lines: readonly MoneyInEvent[]) =>
    lines.filter((line) => !(cashMillis(line) <= (countedUntil.get(line.actorId ?? '') ?? Number.NaN)));

  const settings = await db.getFirstAsync<{ timezone: string | null }>(
    'SELECT timezone FROM store_settings WHERE store_id = ?',
    [storeId],
  );
  const timezone = resolveStoreTimezone(settings?.timezone);
  const today = businessDateInTimezone(new Date(), timezone);
  let cents = 0;
  let lines: CashLines = { events: [], refunds: [] };
  for (const days of DAYS_BACK) {
    const businessDates = listBusinessDates(addCalendarDay(today, 1 - days), today);
    const books = await readMoneyBooks(storeId, businessDates, { db });
    const money = buildMoneyIn({ ...books, timezone, businessDates, allDates: false, scope: 'shop' });
    const { events, refunds } = moneyForCounts(money, counts);
    lines = { events: uncounted(events), refunds: uncounted(refunds) };
    cents = drawerCashOf(lines).expectedCents;
    // After a count, what was paid back since may exceed what came in.
    if (wholeCents(cents) >= enoughCents) break;
  }
  const { members, cashUpEnabledForCashiers } = await readShiftMembers(db, storeId);
  const morning = Date.parse(storeLocalDayBounds(today, timezone).startIso);
  const people = await Promise.all(
    members.map(async (member) => {
      const startedAt = await readCashierDayStartedAt(storeId, member.userId);
      return {
        ...member,
        cashUpEnabledForCashiers,
        heldCents: sellerCashCents(lines, member.userId, () => true),
        todayCents: sellerCashCents(lines, member.userId, (at) => at >= morning),
        hasStarted: onServerClock(rowMillis(startedAt ?? '')) > (countedUntil.get(member.userId) ?? 0),
      };
    }),
  );
  const { userId, name } = actor;
  return {
    drawerCashCents: wholeCents(Math.min(cents, enoughCents)),
    drawers: userId ? drawersToPayFrom(people, { userId, name }, sellerId) : [],
  };
}
