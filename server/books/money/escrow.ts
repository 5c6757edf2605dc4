import { randomUUID } from 'node:crypto';
import type { Json, Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

// Wallet money that is held until it is paid out to the outlet: one row a payment, with what happened to it.

export const ESCROW = 'escrow_payments';
export const ESCROW_EVENTS = 'escrow_events';

/** The most urgent first: it speaks for a sale that several payments made. */
const OPEN_STATES = ['disputed', 'release_failed', 'held_manual', 'release_queued', 'held_in_escrow'];
const HELD_FUNDS = ['in_escrow', 'payout_queued', 'held'];

export const sumOfPayments = (payments: readonly Row[]): number =>
  payments.reduce((sum, { amount_cents }) => sum + Number(amount_cents), 0);

export const paymentsOfSale = (store: Store, saleId: string): Row[] => store.having(ESCROW, 'sale_id', saleId);

/** What is still here for an outlet, no slower however much was paid out before. */
export const openPaymentsOf = (store: Store, storeId: string): Row[] => store.having(ESCROW, 'held_for', storeId);

const isOpen = ({ held_for }: Row) => Boolean(held_for);

/** At the door nobody pays for what wasn't supplied. */
export const notSupplied = (sale: Row): number =>
  sale.payment_method === 'cod' ? Number(sale.short_supply_goods_cents ?? 0) : 0;

/**
 * Where the money of a paid sale is, while none of it has reached the outlet; null once some has. Cash that paid a part
 * lies in the drawer, and would be missing there if the whole sale counted as held.
 */
export function heldFundsOf(store: Store, sale: Row, paidCents: number): string | null {
  const open = paymentsOfSale(store, String(sale.id)).filter(isOpen);
  if (open.length === 0 || sumOfPayments(open) < paidCents - notSupplied(sale)) return null;
  const states = open.map(({ escrow_status }) => escrow_status);
  if (states.includes('disputed')) return 'held';
  return states.includes('release_queued') ? 'payout_queued' : 'in_escrow';
}

/** The tills know of the escrow by what stands on the sale. */
function showOnSale(write: Writer, store: Store, saleId: string): void {
  const sale = store.get('sales', saleId);
  if (!sale) return;
  const payments = paymentsOfSale(store, saleId);
  const open = payments.filter(isOpen);
  const shown = open.length > 0 ? open : payments;
  const state = OPEN_STATES.find((word) => open.some(({ escrow_status }) => escrow_status === word));
  const speaker = shown.find(({ escrow_status }) => escrow_status === state) ?? shown[0];
  // What is owed on, after a part return too, hasn't been received because a wallet's part of it arrives.
  const held =
    sale.store_funds_status === 'not_received' ? null : heldFundsOf(store, sale, Number(sale.amount_paid_cents ?? 0));
  const arrived = HELD_FUNDS.includes(String(sale.store_funds_status)) && {
    store_funds_status: 'received',
    store_funds_received_at: sale.store_funds_received_at ?? store.now().toISOString(),
  };
  write.put('sales', {
    id: saleId,
    escrow_status: speaker?.escrow_status ?? null,
    payout_status: speaker?.payout_status ?? null,
    escrow_hold_reason: speaker?.hold_reason ?? null,
    escrow_cents: sumOfPayments(shown),
    ...(held ? { store_funds_status: held } : arrived),
  });
}

export interface EscrowState {
  escrow_status: string;
  payout_status: string;
  hold_reason?: string | null;
  batch_id?: string;
}

export function movePayments(write: Writer, store: Store, payments: readonly Row[], state: EscrowState): void {
  const isReleased = state.escrow_status === 'released';
  for (const { id, store_id } of payments) {
    write.put(ESCROW, {
      id,
      hold_reason: null,
      ...state,
      held_for: isReleased ? null : store_id,
      ...(isReleased && { released_at: store.now().toISOString() }),
    });
  }
  const sales = new Set(payments.flatMap(({ sale_id }) => (typeof sale_id === 'string' ? [sale_id] : [])));
  for (const saleId of sales) showOnSale(write, store, saleId);
}

/** A wallet has paid for a sale, or into a customer's account. */
export function holdPayment(write: Writer, store: Store, payment: Row): void {
  const { id, store_id, sale_id = null, customer_id = null, cashier_id = null, amount_cents } = payment;
  const held = write.put(ESCROW, { id, store_id, sale_id, customer_id, amount_cents });
  movePayments(write, store, [held], { escrow_status: 'held_in_escrow', payout_status: 'held' });
  noteEscrow(write, store, {
    store_id,
    kind: sale_id ? 'goods' : 'collect',
    event_type: sale_id ? 'escrow_opened' : 'collect_hold_opened',
    amount_cents,
    payment_ref: id,
    sale_id,
    actor_id: cashier_id,
  });
}

export const noteEscrow = (write: Writer, store: Store, event: Row): Row =>
  write.put(ESCROW_EVENTS, { ...event, id: randomUUID(), created_at: store.now().toISOString() });

export const nameOfPerson = (store: Store, id: Json | undefined): string | null => {
  const user = store.get('users', String(id));
  return user ? [user.first_name, user.last_name].filter(Boolean).join(' ') || user.username : null;
};
