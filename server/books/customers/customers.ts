/*
 * Settles which customer an id stands for, and keeps dependent rows right when a customer is
 * deleted or merged. A merge leaves a `customer_merges` row under the loser's id, which
 * `customerIdOf` follows from then on. The loser's bookings, memberships and credit entries move
 * to the winner before the loser is marked deleted.
 */
import { randomUUID } from 'node:crypto';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { postCredit } from '../money/credit';

/**
 * Tables where a new `customer_id` is all a merge has to write. Credit entries go through
 * `postCredit` instead, and memberships need their profile changed too.
 */
const NAMING_A_CUSTOMER = [
  'transactions',
  'sales',
  'orders',
  'agent_visits',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
];

/**
 * The flag may be stored as a boolean or as 0; a row without it counts as active.
 */
export const isActiveCustomer = (row: Row): boolean =>
  !row.deleted_at && row.is_active !== false && row.is_active !== 0;

/** The customer behind an id, also when that one was found to be somebody the outlet knows already. */
export function customerIdOf(id: unknown, store: Store): string {
  // Merges can chain: with A merged into B and B later into C, A leads to C. A circle of merges
  // would never end here.
  const merged = store.get('customer_merges', String(id));
  return merged ? customerIdOf(merged.winner_id, store) : String(id);
}

export const DELETE_WISHES = 'customer_delete_recommendations';

/** A sales rep's wish to have a customer deleted: one for each customer until it is decided. */
export function recommendDelete(
  write: Writer,
  store: Store,
  { id: customer_id, store_id, name: customer_name }: Row,
  { reason, by }: { reason: string; by: string },
): Row {
  // A second wish takes over the id of the pending one, so it replaces reason and rep instead of
  // adding a row.
  const open = store
    .ofOutlet(DELETE_WISHES, String(store_id))
    .find((row) => row.status === 'pending' && row.customer_id === customer_id);
  const wish = { id: open?.id ?? randomUUID(), store_id, customer_id, customer_name, reason };
  return write.put(DELETE_WISHES, { ...wish, status: 'pending', recommended_by: by });
}

/** No sales rep is sent to a customer who was deleted. */
export function takeOffRoutes(write: Writer, store: Store, customer: Row): void {
  if (!customer.deleted_at) return;
  for (const stop of store.having('agent_route_stops', 'customer_id', String(customer.id)))
    if (!stop.deleted_at) write.put('agent_route_stops', { id: stop.id, deleted_at: customer.deleted_at });
}

/** From now on `loserId` means the winner, who gets everything that was booked on it. */
export function mergeCustomer(write: Writer, store: Store, loserId: string, winner: Row): Row {
  const storeId = String(winner.store_id);
  const loser = store.get('customers', loserId);
  write.put('customer_merges', { id: loserId, store_id: storeId, winner_id: winner.id });
  const theirs = (table: string) => store.ofOutlet(table, storeId).filter((row) => row.customer_id === loserId);
  for (const table of NAMING_A_CUSTOMER) {
    for (const row of theirs(table)) write.put(table, { id: row.id, customer_id: winner.id });
  }
  for (const { id, partner_id } of store.having('partner_members', 'customer_id', loserId)) {
    // If the winner belongs to this partner too, the loser's row moves over already deleted, so
    // the membership doesn't count twice.
    const isMember = store
      .having('partner_members', 'customer_id', winner.id)
      .some((row) => row.partner_id === partner_id && !row.deleted_at);
    const gone = isMember && { deleted_at: store.now().toISOString() };
    write.put('partner_members', { id, customer_id: winner.id, profile_id: winner.profile_id ?? null, ...gone });
  }
  for (const row of theirs('credit_transactions')) postCredit(write, store, { id: row.id, customer_id: winner.id });
  // Without a row for the loser there are no totals to add, but the merge and the moved rows
  // stand.
  if (!loser) return winner;
  write.put('customers', { id: loserId, is_default: false, is_active: false, deleted_at: store.now().toISOString() });
  const sum = (column: string) => Number(winner[column] ?? 0) + Number(loser[column] ?? 0);
  return write.derive('customers', {
    id: winner.id,
    total_purchases_cents: sum('total_purchases_cents'),
    total_visits: sum('total_visits'),
  });
}
