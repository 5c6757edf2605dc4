import { countingSince, readCashUpRow, sellerCashCents } from '../../../src/lib/cash-up/summary';
import { resolveStoreTimezone } from '../../../src/lib/dates/store-timezone';
import { buildMoneyIn } from '../../../src/lib/reports/money-in/build';
import { mapAllocation, mapLedgerRow, mapSale } from '../../../src/lib/reports/money-in/stored-rows';
import type { MoneyInResult } from '../../../src/lib/reports/money-in/types';
import { takenAtTillCents } from '../../../src/lib/reports/sale-rules';
import { voidReversalNote } from '../../../src/lib/sales/void-rules';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput, type Input, optionalTime, requiredCents } from '../../http/input';
import { recorderOf } from './sales';

const ALL_SENT = new Set<string>();

/** All the money that an outlet ever took, by the rules of its tills. */
export function moneyOf(store: Store, storeId: string): MoneyInResult {
  const creditOn = new Map<unknown, number>();
  for (const share of store.ofOutlet('use_credit_allocations', storeId)) {
    if (share.status !== 'applied' || share.deleted_at) continue;
    creditOn.set(share.sale_id, (creditOn.get(share.sale_id) ?? 0) + Number(share.amount_cents));
  }
  const ledger = store.ofOutlet('credit_transactions', storeId);
  const reversals = new Set(ledger.filter((row) => !row.deleted_at).map(({ notes }) => notes));
  const asTillSees = (sale: Row) => ({
    ...sale,
    cashier_id: recorderOf(sale),
    checkout_paid_cents: takenAtTillCents(
      sale.total_cents,
      asInput(store.get('transactions', String(sale.id))?.metadata),
    ),
    settled_credit_cents: creditOn.get(sale.id),
  });
  return buildMoneyIn({
    sales: store.ofOutlet('sales', storeId).map((sale) => mapSale(asTillSees(sale), ALL_SENT)),
    ledger: ledger.map((row) =>
      mapLedgerRow({ ...row, is_reversed: reversals.has(voidReversalNote(String(row.id))) }, ALL_SENT),
    ),
    allocations: store.ofOutlet('payment_allocations', storeId).map(mapAllocation),
    balanceAllocations: store.ofOutlet('payment_balance_allocations', storeId).map(mapAllocation),
    businessDates: [],
    allDates: true,
    scope: 'shop',
  });
}

export const countsOf = (store: Store, storeId: string, sellerId?: string): Row[] =>
  store
    .ofOutlet('cash_ups', storeId)
    .filter((count) => !count.deleted_at && (sellerId === undefined || count.seller_user_id === sellerId));

const millis = (time: unknown) => Date.parse(String(time));

/** A count that took in the older cash covers everything before it. */
const isUncovered = (counts: readonly Row[], at: number) =>
  !counts.some(
    (count) => at <= millis(count.period_end) && (count.include_older_cash || at > millis(count.period_start)),
  );

/** Where a seller stands: the cash since their last count, and what they took before it and never counted. */
export function standingOf(store: Store, storeId: string, sellerId: string, money: MoneyInResult) {
  const counts = countsOf(store, storeId, sellerId);
  const timezone = resolveStoreTimezone(store.get('store_settings', storeId)?.timezone);
  const since = countingSince(counts.map(readCashUpRow), timezone, store.now());
  return {
    since,
    cashExpectedCents: sellerCashCents(money, sellerId, (at) => at > millis(since)),
    olderCashCents: sellerCashCents(money, sellerId, (at) => at <= millis(since) && isUncovered(counts, at)),
  };
}

/** All the cash that a seller had on them at that moment: what they had taken, and no count until then covers. */
export function cashHeldAt(
  store: Store,
  storeId: string,
  sellerId: string,
  moment: string,
  money = moneyOf(store, storeId),
): number {
  const counts = countsOf(store, storeId, sellerId).filter((count) => millis(count.period_end) < millis(moment));
  const isHeld = (at: number) => at <= millis(moment) && isUncovered(counts, at);
  return sellerCashCents(money, sellerId, isHeld);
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
export function recordCashUp(write: Writer, store: Store, count: Count, money = moneyOf(store, count.storeId)): Row {
  const { id, storeId, sellerId, said, more } = count;
  const now = store.now().toISOString();
  // Nobody has counted yet what will be sold later.
  const notLater = (time: string | undefined, than: string) => (time && time < than ? time : than);
  const end = notLater(optionalTime(said, 'period_end'), now);
  const start = notLater(optionalTime(said, 'period_start'), end);
  const [counted, expected] = [
    requiredCents(said, 'cash_counted_cents'),
    requiredCents(said, 'cash_expected_cents', {}),
  ];
  const takesOlder = said.include_older_cash === true;
  const others = countsOf(store, storeId, sellerId).filter((other) => other.id !== id);
  const isCounted = (at: number) => (at > millis(start) ? at <= millis(end) : takesOlder && isUncovered(others, at));
  return write.put('cash_ups', {
    id,
    store_id: storeId,
    seller_user_id: sellerId,
    period_start: start,
    period_end: end,
    cash_expected_cents: expected,
    cash_counted_cents: counted,
    cash_variance_cents: counted - expected,
    device_expected_cents: expected,
    server_expected_cents: sellerCashCents(money, sellerId, isCounted),
    include_older_cash: takesOlder,
    source: 'end_shift',
    client_created_at: end,
    synced_at: now,
    ...more,
  });
}
