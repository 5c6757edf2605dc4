import { onServerClock } from '@/lib/api/server-clock';
import { rowMillis } from '@/lib/dates/business-hour';
import { businessDateInTimezone, storeLocalDayBounds } from '@/lib/dates/store-timezone';
import { unformatMoney } from '@/lib/money';
import { drawerCashOf } from '@/lib/reports/money-in/lines';
import type { MoneyInEvent, MoneyInResult } from '@/lib/reports/money-in/types';
import { signedCents } from '@/lib/sales/cents';
import { groupBy } from '@/lib/values/group-by';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';

export interface CashUpRow {
  id: string;
  seller_user_id: string;
  seller_name: string | null;
  period_start: string;
  period_end: string;
  cash_expected_cents: number;
  cash_counted_cents: number;
  /** Below 0 when the drawer is short. */
  cash_variance_cents: number;
  /** What the server had of that period when the count reached it. */
  server_expected_cents: number | null;
}

interface UncountedCash {
  sellerUserId: string;
  sellerName: string | null;
  since: string;
  cashExpectedCents: number;
}

export interface CashUpSummary {
  cashExpectedCents: number;
  /** From before the period, and covered by no count. */
  olderCashCents: number;
  periodStart: string | null;
  openingFloatCents: number | null;
  notCashedUp: UncountedCash[];
  /** Held by people who end no shift, as an owner who sells. */
  heldByOthers: UncountedCash[];
  /** Whose the older cash is. */
  olderCash: UncountedCash[];
  /** Newest first. */
  rows: CashUpRow[];
}

export const cashUpReadPath = (storeId: string, mine: boolean): string =>
  `/stores/${encodeURIComponent(storeId)}/cash-ups/${mine ? 'mine' : 'summary'}`;

/**
 * The seller's last count; for somebody who never counted, the start of the outlet's day. So it is for those who no longer
 * count: what they took before is older cash, or nobody asks for it.
 */
export function countingSince(
  ownCounts: readonly Pick<CashUpRow, 'period_end'>[],
  timezone: string,
  now: Date,
  countsCash = true,
): string {
  const ends = ownCounts.map((count) => rowMillis(count.period_end)).filter(Number.isFinite);
  const morning = storeLocalDayBounds(businessDateInTimezone(now, timezone), timezone).startIso;
  if (ends.length === 0) return morning;
  const lastCount = new Date(Math.max(...ends)).toISOString();
  return countsCash || lastCount > morning ? lastCount : morning;
}

export type CashLines = Pick<MoneyInResult, 'events' | 'refunds'>;

/** Whose cash was counted, and when. */
export interface CashCount {
  seller_user_id?: unknown;
  period_end?: unknown;
}

/** Counts go by the server's clock. What is unsent still goes by the device's. */
export const cashMillis = ({ at, synced }: MoneyInEvent): number =>
  synced ? rowMillis(at) : onServerClock(rowMillis(at));

/**
 * The money as counts see it: it is there, or has gone, when a hand moved it. What was counted before its sale was voided
 * has been paid out since. A void before any count has left nothing to count.
 */
export function moneyForCounts({ events, refunds, voided }: MoneyInResult, counts: readonly CashCount[]): CashLines {
  const ends = counts.map((count) => ({ by: count.seller_user_id, at: rowMillis(String(count.period_end)) }));
  const ofSeller = groupBy(ends, ({ by }) => by);
  const counted = voided.filter(({ taken, handedBack }) => {
    const [since, until] = [cashMillis(taken), cashMillis(handedBack)];
    return ofSeller.get(taken.actorId)?.some(({ at }) => since <= at && at < until);
  });
  return {
    events: [...events, ...counted.map(({ taken }) => taken)],
    refunds: [...refunds, ...counted.map(({ handedBack }) => handedBack)],
  };
}

/** The cash that a seller took less what they paid back, at the times that `counts` says yes to. */
export function sellerCashCents(lines: CashLines, sellerId: string, counts: (millis: number) => boolean): number {
  const own = (events: MoneyInEvent[]) => events.filter((one) => one.actorId === sellerId && counts(cashMillis(one)));
  return drawerCashOf({ events: own(lines.events), refunds: own(lines.refunds) }).expectedCents;
}

/** What people hold, by whether they are to count it. */
export function byWhoCounts<Held extends UncountedCash>(held: readonly Held[], counts: (userId: string) => boolean) {
  const some = held.filter((one) => one.cashExpectedCents !== 0);
  return {
    notCashedUp: some.filter((one) => counts(one.sellerUserId)),
    heldByOthers: some.filter((one) => !counts(one.sellerUserId)),
  };
}

/** Null for what is no amount. An empty field is an empty drawer. */
export function parseCountedCents(typed: string): number | null {
  const cents = Math.round(Number(unformatMoney(typed)) * 100);
  return Number.isSafeInteger(cents) ? cents : null;
}

export const readCashUpRow = (row: Readonly<Record<string, unknown>>): CashUpRow => ({
  id: String(row.id),
  seller_user_id: filledText(row.seller_user_id) ?? '',
  seller_name: filledText(row.seller_name),
  period_start: filledText(row.period_start) ?? '',
  period_end: filledText(row.period_end) ?? '',
  cash_expected_cents: signedCents(row.cash_expected_cents),
  cash_counted_cents: signedCents(row.cash_counted_cents),
  cash_variance_cents: signedCents(row.cash_variance_cents),
  server_expected_cents: row.server_expected_cents == null ? null : signedCents(row.server_expected_cents),
});

const readUncounted = (rows: unknown): UncountedCash[] =>
  (Array.isArray(rows) ? rows.filter(isRecord) : []).map((one) => ({
    sellerUserId: String(one.sellerUserId),
    sellerName: filledText(one.sellerName),
    since: filledText(one.since) ?? '',
    cashExpectedCents: signedCents(one.cashExpectedCents),
  }));

export function readCashUpSummary(answer: unknown): CashUpSummary {
  if (!isRecord(answer) || !Array.isArray(answer.rows)) throw new Error('The server sent no cash-up summary.');
  return {
    cashExpectedCents: signedCents(answer.cashExpectedCents),
    olderCashCents: signedCents(answer.olderCashCents),
    periodStart: filledText(answer.periodStart) ?? filledText(answer.countingSince),
    openingFloatCents: answer.openingFloatCents == null ? null : signedCents(answer.openingFloatCents),
    notCashedUp: readUncounted(answer.notCashedUp),
    heldByOthers: readUncounted(answer.heldByOthers),
    olderCash: readUncounted(answer.olderCash),
    rows: answer.rows.filter(isRecord).map(readCashUpRow),
  };
}
