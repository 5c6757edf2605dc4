import { businessHourOf } from '../../src/lib/dates/business-hour';
import { escrowBoardStatusLabel } from '../../src/lib/reports/merchant/table/escrow-board';
import { signedCents } from '../../src/lib/sales/cents';
import { ESCROW } from '../books/money/escrow';
import type { Row, StoreRow } from '../data/rows';
import { nameOfOutlet, type ReportBuilder, type ReportScope, saleFacts, timezoneOf } from './scope';

// Reports about money that waits on its way to an outlet.

const PLACES = new Map<unknown, string>([
  ['received', 'Received'],
  ['in_escrow', 'In escrow'],
  ['awaiting_buyer_confirmation', 'Awaiting buyer'],
  ['payout_queued', 'Payout queued'],
  ['held', 'Disputed'],
  ['failed_payout', 'Payout failed'],
]);

/** Sales by where their money is now. */
export const fundsStatus: ReportBuilder = async (scope) => {
  const sums = new Map<string, Row & { tx_count: number; amount_cents: number }>();
  for (const { row, outlet, isReturn, netCents } of await saleFacts(scope)) {
    if (isReturn) continue;
    const status = PLACES.get(row.store_funds_status) ?? 'Not received';
    const key = `${outlet.id}:${status}`;
    const sum = sums.get(key) ?? { store_name: nameOfOutlet(outlet), status, tx_count: 0, amount_cents: 0 };
    sums.set(key, { ...sum, tx_count: sum.tx_count + 1, amount_cents: sum.amount_cents + netCents });
  }
  return { rows: [...sums.values()].sort((a, b) => b.amount_cents - a.amount_cents) };
};

const PAUSE_EVERY = 2000;

/** What wallets paid, and what the marketplace holds for its orders, by the outlet's day. */
async function heldMoney(scope: ReportScope, { isOnlineOnly = false } = {}): Promise<Row[]> {
  const { store, from, to } = scope;
  const rows: Row[] = [];
  let seen = 0;
  for (const outlet of scope.outlets) {
    const timezone = timezoneOf(store, outlet);
    for (const entry of [...(isOnlineOnly ? [] : store.ofOutlet(ESCROW, outlet.id)), ...onlineOrders(scope, outlet)]) {
      seen += 1;
      if (seen % PAUSE_EVERY === 0) await scope.pause();
      const date = businessHourOf(String(entry.created_at), timezone)?.ymd;
      if (!date || (from && date < from) || (to && date > to)) continue;
      const customer = store.get('customers', String(entry.customer_id));
      rows.push({
        store_name: nameOfOutlet(outlet),
        date,
        channel: entry.channel ?? 'In-store',
        customer_name: entry.customer_name ?? customer?.name ?? 'Walk-in customer',
        escrow_status: entry.escrow_status,
        hold_reason: entry.hold_reason ?? entry.escrow_hold_reason ?? null,
        dispute_reason: entry.escrow_dispute_reason ?? null,
        escrow_net_cents: signedCents(entry.amount_cents),
      });
    }
  }
  return rows.sort((a, b) => String(b.date).localeCompare(String(a.date)));
}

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

export const listedChannelEscrow: ReportBuilder = async (scope) => ({
  rows: (await heldMoney(scope, { isOnlineOnly: true })).map((row) => ({
    ...row,
    status: escrowBoardStatusLabel(row),
    amount_cents: row.escrow_net_cents,
  })),
});
