import {
  type CashLines,
  countingSince,
  coveredBy,
  moneyForCounts,
  readCashUpRow,
  sellerCashCents,
} from '../../../src/lib/cash-up/summary';
import { resolveStoreTimezone } from '../../../src/lib/dates/store-timezone';
import type { MoneyInResult } from '../../../src/lib/reports/money-in/types';
import { sumCents } from '../../../src/lib/sales/cents';
import { notLater, type Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { type Input, optionalTime, requiredCents } from '../../http/input';
import { type IsAsked, moneyOf } from './money-in';

const millis = (time: unknown) => Date.parse(String(time));

export const countsOf = (store: Store, storeId: string, sellerId?: string): Row[] =>
  store
    .ofOutlet('cash_ups', storeId)
    .filter((count) => !count.deleted_at && (sellerId === undefined || count.seller_user_id === sellerId));

/** Whether no count covers a time. */
function uncoveredBy(counts: readonly Row[]): (at: number) => boolean {
  const periods = counts
    .map(coveredBy)
    .filter(({ after, until }) => after < until)
    .sort((a, b) => a.after - b.after);
  // Each begins where the one before ended, so a year of them is one.
  const covered: typeof periods = [];
  for (const period of periods) {
    const last = covered.at(-1);
    if (last && period.after <= last.until) last.until = Math.max(last.until, period.until);
    else covered.push(period);
  }
  return (at) => !covered.some(({ after, until }) => at > after && at <= until);
}

/** The cash that no count covers, of those made before `moment`. */
export function uncountedCash(store: Store, storeId: string, moment?: string): IsAsked {
  const until = moment ? millis(moment) : Number.POSITIVE_INFINITY;
  const known = new Map<unknown, (at: number) => boolean>();
  return (sellerId, at) => {
    const isUncovered =
      known.get(sellerId) ??
      uncoveredBy(countsOf(store, storeId, String(sellerId)).filter((count) => millis(count.period_end) < until));
    known.set(sellerId, isUncovered);
    return at <= until && isUncovered(at);
  };
}

/** Where a seller stands: the cash since their last count, and what they took before it and never counted. */
export function standingOf(store: Store, storeId: string, sellerId: string, money: MoneyInResult) {
  const timezone = resolveStoreTimezone(store.get('store_settings', storeId)?.timezone);
  const since = countingSince(countsOf(store, storeId, sellerId).map(readCashUpRow), timezone, store.now());
  const [begins, isUncounted] = [millis(since), uncountedCash(store, storeId)];
  const lines = moneyForCounts(money, countsOf(store, storeId));
  return {
    since,
    cashExpectedCents: sellerCashCents(lines, sellerId, (at) => at > begins),
    olderCashCents: sellerCashCents(lines, sellerId, (at) => at <= begins && isUncounted(sellerId, at)),
  };
}

/** All the cash that a seller had on them at that moment: what they had taken, and no count until then covers. */
export function cashHeldAt(
  store: Store,
  storeId: string,
  sellerId: string,
  moment: string,
  money?: MoneyInResult,
): number {
  const isUncounted = uncountedCash(store, storeId, moment);
  const isHeld = (by: unknown, at: number) => by === sellerId && isUncounted(by, at);
  const asCounted = { seller_user_id: sellerId, period_end: moment, include_older_cash: true };
  const lines = moneyForCounts(money ?? moneyOf(store, storeId, isHeld), [...countsOf(store, storeId), asCounted]);
  return sellerCashCents(lines, sellerId, (at) => isHeld(sellerId, at));
}

/** Whether neither count knew of the other. One that took in the older cash took all that no count had covered by then. */
function isBeside(one: Row, other: Row): boolean {
  const begins = (count: Row, than: Row) =>
    String(count.created_at) < String(than.created_at) ? coveredBy(count).after : millis(count.period_start);
  return begins(one, other) < millis(other.period_end) && begins(other, one) < millis(one.period_end);
}

interface SharedTime {
  counts: Row[];
  isCounted: IsAsked;
}

/** Counts of one seller whose devices hadn't heard of each other cover the same time, and have its cash between them. */
function sharedTimeOf(store: Store, count: Row): SharedTime {
  const sellerId = String(count.seller_user_id);
  let others = countsOf(store, String(count.store_id), sellerId).filter(({ id }) => id !== count.id);
  const counts = [count];
  for (const one of counts) {
    counts.push(...others.filter((other) => isBeside(one, other)));
    others = others.filter((other) => !counts.includes(other));
  }
  const end = Math.max(...counts.map((one) => millis(one.period_end)));
  const isOutside = uncoveredBy(counts);
  const isLeft = uncoveredBy(others.filter((other) => millis(other.period_end) < end));
  return { counts, isCounted: (by, at) => by === sellerId && !isOutside(at) && isLeft(at) };
}

/**
 * What a seller should have had, as far as it has come. A device may not have asked for all of it, or have asked for cash that
 * another one asked for too or has paid out. Less than that makes no count wrong.
 */
function figuresOf(store: Store, { counts, isCounted }: SharedTime, books?: MoneyInResult) {
  const [storeId, sellerId] = [String(counts[0]?.store_id), String(counts[0]?.seller_user_id)];
  const money = books ?? moneyOf(store, storeId, isCounted);
  const cashOf = (lines: CashLines) => sellerCashCents(lines, sellerId, (at) => isCounted(sellerId, at));
  const taken = cashOf(moneyForCounts(money, [...countsOf(store, storeId), ...counts]));
  const paidOut = 0 - cashOf({ events: [], refunds: [...money.refunds, ...money.voided.map((one) => one.handedBack)] });
  const expectedOf = (count: Row) => Number(count.cash_expected_cents);
  const asked = sumCents(counts, expectedOf);
  // A settled van's count lets go by itself of what another one covers.
  const own = counts.filter((count) => !count.van_settlement_id);
  const tooMuch = own.length < counts.length ? 0 : Math.max(0, asked - Math.max(...counts.map(expectedOf)) + paidOut);
  return withVariances(own, Math.max(taken - asked, -tooMuch)).map(({ count, variance }) => ({
    id: String(count.id),
    server_expected_cents: Math.min(taken, Number(count.cash_counted_cents) - variance),
    cash_variance_cents: variance,
  }));
}

/**
 * No drawer is short while another one is over: it is one person's cash. What was missed, or below 0 asked for twice, puts
 * right the fullest drawer first, or the emptiest, which also bears the rest.
 */
function withVariances(counts: readonly Row[], missed: number) {
  const overOf = (count: Row) => Number(count.cash_counted_cents) - Number(count.cash_expected_cents);
  const total = sumCents(counts, overOf) - missed;
  const offOf = (count: Row) => Math.max(0, Math.sign(total) * overOf(count));
  let explained = sumCents(counts, offOf) - Math.abs(total);
  return counts
    .toSorted((a, b) => Math.sign(missed) * (overOf(b) - overOf(a)))
    .map((count) => {
      const part = Math.min(offOf(count), explained);
      explained -= part;
      return { count, variance: 0 + Math.sign(total) * (offOf(count) - part) };
    });
}

export interface SentBy {
  sellerId: string;
  at: string;
}

/**
 * A device that was offline brings cash from before its seller's last count: nobody had heard of it, and no later count asks
 * for it. What the seller saw stands, and the count is held against what they should have had. Settled vans have `watchLateCash`.
 */
export function noteLateCash(store: Store, storeId: string, sent: readonly SentBy[]): void {
  const shared: SharedTime[] = [];
  for (const count of countsOf(store, storeId)) {
    const { after, until } = coveredBy(count);
    const isOf = ({ sellerId, at }: SentBy) =>
      sellerId === count.seller_user_id && millis(at) > after && millis(at) <= until;
    if (count.van_settlement_id || !sent.some(isOf) || shared.some(({ counts }) => counts.includes(count))) continue;
    shared.push(sharedTimeOf(store, count));
  }
  if (shared.length === 0) return;
  const money = moneyOf(store, storeId, (by, at) => shared.some(({ isCounted }) => isCounted(by, at)));
  const grown = shared
    .flatMap((time) => figuresOf(store, time, money))
    .filter((one) => one.cash_variance_cents !== store.get('cash_ups', one.id)?.cash_variance_cents);
  if (grown.length > 0) store.change({}, (write) => grown.forEach((count) => void write.put('cash_ups', count)));
}

interface Count {
  id: string;
  storeId: string;
  sellerId: string;
  /** It ends by the server's clock. */
  said: Input;
  /** Of a count that somebody else has checked. */
  more?: Row;
}

/** One row for one id. The seller's figures stand as they saw them, with the server's own beside them. */
export function recordCashUp(write: Writer, store: Store, count: Count, money?: MoneyInResult): Row {
  const { id, storeId, sellerId, said, more } = count;
  const now = store.now().toISOString();
  const end = notLater(optionalTime(said, 'period_end'), now);
  // It begins where the last one ended, which its device may know by its own clock.
  const told = optionalTime(said, 'period_start');
  const last = countsOf(store, storeId, sellerId).find((one) => one.client_created_at === told);
  const start = notLater(last?.period_end ?? told, end);
  const [counted, expected] = [
    requiredCents(said, 'cash_counted_cents'),
    requiredCents(said, 'cash_expected_cents', {}),
  ];
  const facts = {
    id,
    store_id: storeId,
    seller_user_id: sellerId,
    period_start: start,
    period_end: end,
    include_older_cash: said.include_older_cash === true,
    cash_expected_cents: expected,
    cash_counted_cents: counted,
    created_at: store.get('cash_ups', id)?.created_at ?? now,
  };
  const figures = figuresOf(store, sharedTimeOf(store, facts), money);
  for (const other of figures) if (other.id !== id) write.put('cash_ups', other);
  return write.put('cash_ups', {
    ...facts,
    ...figures.find((one) => one.id === id),
    device_expected_cents: expected,
    source: 'end_shift',
    client_created_at: optionalTime(said, 'client_created_at') ?? end,
    synced_at: now,
    ...more,
  });
}
