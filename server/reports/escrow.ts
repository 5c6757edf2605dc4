/*
 * Answers where sales money is on its way to an outlet, in two ways. fundsStatus adds up sales by
 * outlet and place: payableOf sets how much money a sale should bring, and creditByCustomer lets
 * unplaced store credit fill what the customer hasn't paid. The other two reports list single
 * entries through heldMoney, which merges escrow entries with online orders, or reads the orders
 * alone. Both paths pause between batches of work.
 */
import { businessHourOf } from '../../src/lib/dates/business-hour';
import { escrowBoardStatusLabel } from '../../src/lib/reports/merchant/table/escrow-board';
import { signedCents, sumCents, wholeCents } from '../../src/lib/sales/cents';
import { isTakenOffByReturn, openDebtsOf, unplacedStoreCredit } from '../books/money/allocations';
import { spendsStoreCredit } from '../books/money/credit';
import { ESCROW } from '../books/money/escrow';
import type { Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { inPortions } from '../data/turns';
import { nameOfOutlet, type ReportBuilder, type ReportScope, type SaleFact, saleFacts, timezoneOf } from './scope';

// Reports about money that waits on its way to an outlet.

const PLACES = new Map<unknown, string>([
  ['received', 'Received'],
  ['in_escrow', 'In escrow'],
  ['awaiting_buyer_confirmation', 'Awaiting buyer'],
  ['payout_queued', 'Payout queued'],
  ['held', 'Disputed'],
  ['failed_payout', 'Payout failed'],
]);

/** The money of the sales by where it is now, before refunds. A part payment is here, and only the rest is not. */
export const fundsStatus: ReportBuilder = async (scope) => {
  // One sum for each pair of outlet and status, so equal statuses at two outlets stay separate
  // rows.
  const sums = new Map<string, Row & { tx_count: number; amount_cents: number }>();
  // Both preparations are awaited here because the counting below is synchronous and looks up
  // ledger rows sale by sale.
  await scope.store.prepare('sales', 'customer_id', scope.pause);
  await scope.store.prepare('credit_transactions', 'transaction_id', scope.pause);
  const creditOn = creditByCustomer(scope.store);
  const count = (sale: SaleFact) => {
    const { row, outlet, isReturn } = sale;
    if (isReturn) return;
    const add = (status: string, cents: number) => {
      // An empty part makes no row and raises no count. A sale with both a paid and an unpaid part
      // is counted once under each status.
      if (cents <= 0) return;
      const key = `${outlet.id}:${status}`;
      const sum = sums.get(key) ?? { store_name: nameOfOutlet(outlet), status, tx_count: 0, amount_cents: 0 };
      sums.set(key, { ...sum, tx_count: sum.tx_count + 1, amount_cents: sum.amount_cents + cents });
    };
    const payableCents = payableOf(scope.store, sale);
    // Capped at what is payable, so an overpayment doesn't show up as extra money.
    const ownCents = Math.min(payableCents, signedCents(row.amount_paid_cents));
    // Credit is asked for only where the customer's own money falls short. With 10000 payable,
    // 6000 paid and 3000 credit, 9000 counts as paid and 1000 is left over.
    const paidCents = Math.min(payableCents, ownCents + (ownCents < payableCents ? creditOn(sale) : 0));
    const place = PLACES.get(row.store_funds_status);
    add(place ?? 'Received', paidCents);
    // The unpaid rest is listed just for sales whose status has no entry in PLACES; their paid
    // part goes under "Received".
    if (!place) add('Not received', payableCents - paidCents);
  };
  await inPortions(await saleFacts(scope), scope.pause, (portion) => portion.forEach(count));
  return { rows: [...sums.values()].sort((a, b) => b.amount_cents - a.amount_cents) };
};

/**
 * What an order brought before it was edited to less is its customer's credit. It stands in their balance alone, so here it
 * pays for their open sales, as money would.
 */
function creditByCustomer(store: Store): (sale: SaleFact) => number {
  // Kept for one report run. A customer's credit is shared out once, at their first sale that
  // needs it, and later sales read the same split.
  const known = new Map<string, ReadonlyMap<string, number>>();
  const placed = (customerId: string) => {
    // The credit is spread over the debts in the order openDebtsOf gives them. No debts are read
    // when there is nothing to spread.
    let left = unplacedStoreCredit(store, customerId);
    const debts = left > 0 ? openDebtsOf(store, customerId) : [];
    return new Map(
      debts.map(({ sale, cents }) => {
        // `left` shrinks from one debt to the next, so the order matters: 5000 of credit against
        // debts of 3000 and 4000 pays 3000 and then 2000. Once it is used up, later debts get 0.
        const paid = Math.min(left, cents);
        left -= paid;
        return [String(sale.id), paid];
      }),
    );
  };
  return ({ id, customerId }) => {
    // A sale without a customer has no balance to draw on. A sale that isn't among the customer's
    // open debts gets 0 too.
    if (!customerId) return 0;
    const ofCustomer = known.get(customerId) ?? placed(customerId);
    known.set(customerId, ofCustomer);
    return ofCustomer.get(id) ?? 0;
  };
}

/** What a sale brings in money: nobody pays for what wasn't supplied, came back unpaid, or was settled with store credit. */
function payableOf(store: Store, { id, row, notSuppliedCents }: SaleFact): number {
  // Inside these callbacks `row` is a ledger row; in the return line below it is the sale again.
  const ledger = store.having('credit_transactions', 'transaction_id', id).filter((row) => !row.deleted_at);
  const credit = sumCents(ledger.filter(spendsStoreCredit), (row) => signedCents(row.amount_cents));
  // The sign is turned here, so a ledger entry of -500 takes 500 off. A total of 10000 with 1000
  // not supplied, 2000 of store credit and that entry leaves 6500 payable.
  const takenOff = sumCents(ledger.filter(isTakenOffByReturn), (row) => -signedCents(row.amount_cents));
  return wholeCents(signedCents(row.total_cents) - notSuppliedCents - credit - takenOff);
}

/**
 * Counts entries read, not rows kept, so a long scan with few matches in the period still pauses.
 */
const PAUSE_EVERY = 2000;

/** What wallets paid, and what the marketplace holds for its orders, by the outlet's day. */
async function heldMoney(scope: ReportScope, { isOnlineOnly = false } = {}): Promise<Row[]> {
  const { store, from, to } = scope;
  const rows: Row[] = [];
  let seen = 0;
  for (const outlet of scope.outlets) {
    const timezone = timezoneOf(store, outlet);
    // Online orders are reshaped by onlineOrders to the fields read below, so both sources go
    // through the same loop.
    for (const entry of [...(isOnlineOnly ? [] : store.ofOutlet(ESCROW, outlet.id)), ...onlineOrders(scope, outlet)]) {
      seen += 1;
      if (seen % PAUSE_EVERY === 0) await scope.pause();
      // The day is the outlet's own. An entry whose time gives no day is left out, and both ends
      // of the period are included.
      const date = businessHourOf(String(entry.created_at), timezone)?.ymd;
      if (!date || (from && date < from) || (to && date > to)) continue;
      const customer = store.get('customers', String(entry.customer_id));
      rows.push({
        store_name: nameOfOutlet(outlet),
        date,
        channel: entry.channel ?? 'In-store',
        customer_name: entry.customer_name ?? customer?.name ?? 'Walk-in customer',
        escrow_status: entry.escrow_status,
        status: escrowBoardStatusLabel(entry),
        hold_reason: entry.hold_reason ?? entry.escrow_hold_reason ?? null,
        dispute_reason: entry.escrow_dispute_reason ?? null,
        escrow_net_cents: signedCents(entry.amount_cents),
      });
    }
  }
  // Newest day first; entries of the same day keep the order in which they were read.
  return rows.sort((a, b) => String(b.date).localeCompare(String(a.date)));
}

/**
 * Orders without an escrow status, or with "not_applicable", hold nothing and are dropped. The
 * amount is the marketplace's net payout where it is known, even if that is 0, and otherwise the
 * order's total.
 */
const onlineOrders = ({ store }: ReportScope, { id }: StoreRow): Row[] =>
  store
    .ofOutlet('orders', id)
    .filter(({ escrow_status, deleted_at }) => escrow_status && escrow_status !== 'not_applicable' && !deleted_at)
    .map((order) => ({
      ...order,
      channel: 'Online',
      amount_cents: order.marketplace_net_payout_cents ?? order.total_cents,
    }));

export const escrowBoard: ReportBuilder = async (scope) => ({ rows: await heldMoney(scope) });

/**
 * Repeats the net amount under a second name; escrow_net_cents stays in the row as well.
 */
export const listedChannelEscrow: ReportBuilder = async (scope) => ({
  rows: (await heldMoney(scope, { isOnlineOnly: true })).map((row) => ({
    ...row,
    amount_cents: row.escrow_net_cents,
  })),
});
