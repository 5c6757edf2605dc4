import { SELLING_RIGHT } from '../../../src/lib/access/may-sell';
import {
  type CashLines,
  countingSince,
  moneyForCounts,
  readCashUpRow,
  sellerCashCents,
} from '../../../src/lib/cash-up/summary';
import { resolveStoreTimezone } from '../../../src/lib/dates/store-timezone';
import type { MoneyInResult } from '../../../src/lib/reports/money-in/types';
import { sumCents } from '../../../src/lib/sales/cents';
import { may } from '../../auth/roles';
import { type MemberRow, notLater, type Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { type Input, optionalText, optionalTime, requiredCents } from '../../http/input';
import { type IsAsked, moneyOf } from './money-in';

/** What decides whether somebody's job ends with a count. */
export function shiftOf(store: Store, member: MemberRow) {
  const { store_id: storeId, sells_from_location_id: placeId } = member;
  return {
    role: member.role,
    status: member.status,
    isActive: member.is_active,
    maySell: may(member, SELLING_RIGHT),
    sellsFromLocationType: optionalText(store.get('inventory_locations', String(placeId)) ?? {}, 'location_type'),
    cashUpEnabledForCashiers: store.get('store_settings', String(storeId))?.cash_up_enabled_for_cashiers,
  };
}

const millis = (time: unknown) => Date.parse(String(time));

export const countsOf = (store: Store, storeId: string, sellerId?: string): Row[] =>
  store
    .ofOutlet('cash_ups', storeId)
    .filter((count) => !count.deleted_at && (sellerId === undefined || count.seller_user_id === sellerId));

/** One that took in the older cash covers everything before it. */
const coveredBy = (count: Row) => ({
  after: count.include_older_cash ? 0 : millis(count.period_start),
  until: millis(count.period_end),
});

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

interface Seller {
  userId: string;
  /** Whether they go on counting. Who has left doesn't, but their older cash is asked for. */
  counts: boolean;
  asksForOlder: boolean;
}

/** Where a seller stands: the cash since their last count, and what they took before it and never counted. */
export function standingOf(store: Store, storeId: string, seller: Seller, money: CashLines) {
  const { userId: sellerId, counts: isCounting, asksForOlder } = seller;
  const timezone = resolveStoreTimezone(store.get('store_settings', storeId)?.timezone);
  const counts = countsOf(store, storeId, sellerId).map(readCashUpRow);
  const since = countingSince(counts, timezone, store.now(), isCounting);
  const [begins, isUncounted] = [millis(since), uncountedCash(store, storeId)];
  return {
    since,
    cashExpectedCents: sellerCashCents(money, sellerId, (at) => at > begins),
    olderCashCents: asksForOlder
      ? sellerCashCents(money, sellerId, (at) => at <= begins && isUncounted(sellerId, at))
      : 0,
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
  const asCounted = { seller_user_id: sellerId, period_end: moment };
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
 * What a seller should have had, as far as it has come. Cash that no device asked for was missed, and is held against the
 * fullest drawer. What two of them asked for is there once: a drawer that is short is filled up first, the rest goes to the
 * emptiest. Less than one device asked for makes no count wrong, but for what somebody else has paid out of that drawer.
 */
function figuresOf(store: Store, { counts, isCounted }: SharedTime, books?: MoneyInResult) {
  const [storeId, sellerId] = [String(counts[0]?.store_id), String(counts[0]?.seller_user_id)];
  const money = moneyForCounts(books ?? moneyOf(store, storeId, isCounted), [...countsOf(store, storeId), ...counts]);
  const isOfCount = (at: number) => isCounted(sellerId, at);
  const taken = sellerCashCents(money, sellerId, isOfCount);
  const byOthers = { events: [], refunds: money.refunds.filter((refund) => refund.namesDrawer) };
  const paidByOthers = 0 - sellerCashCents(byOthers, sellerId, isOfCount);
  const expectedOf = (count: Row) => Number(count.cash_expected_cents);
  const overOf = (count: Row) => Number(count.cash_counted_cents) - expectedOf(count);
  const asked = sumCents(counts, expectedOf);
  // A settled van's count lets go by itself of what another one covers.
  const own = counts.filter((count) => !count.van_settlement_id);
  const mayAskTwice = own.length > 1 && own.length === counts.length;
  const missed = mayAskTwice ? taken - asked : Math.max(-paidByOthers, taken - asked);
  const side = Math.sign(missed);
  let left = Math.abs(missed);
  return own
    .toSorted((a, b) => side * (overOf(a) - overOf(b)))
    .map((count, at) => {
      const part = at === own.length - 1 ? left : Math.min(left, Math.max(0, side * overOf(count)));
      left -= part;
      return {
        id: String(count.id),
        server_expected_cents: Math.min(taken, expectedOf(count) + side * part),
        cash_variance_cents: overOf(count) - side * part,
      };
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
  said: Input;
  /** Of a count that somebody else has checked. */
  more?: Row;
}

/** One row for one id. The seller's figures stand as they saw them, with the server's own beside them. */
export function recordCashUp(write: Writer, store: Store, count: Count, money?: MoneyInResult): Row {
  const { id, storeId, sellerId, said, more } = count;
  const now = store.now().toISOString();
  const end = notLater(optionalTime(said, 'period_end'), now);
  const start = notLater(optionalTime(said, 'period_start'), end);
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
    client_created_at: end,
    synced_at: now,
    ...more,
  });
}
