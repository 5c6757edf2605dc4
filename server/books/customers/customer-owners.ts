/*
 * Moves a customer from one owner to another and keeps the covers that stand in for an owner. A
 * cover is open for as long as it has no `ends_at`. Handing over logs the change, closes the open
 * covers with the same function that ends a single one, and writes the new owner on the customer
 * last.
 */
import { randomUUID } from 'node:crypto';
import type { Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';

export const COVERS = 'customer_service_covers';
export const OWNER_HISTORY = 'customer_owner_history';

export const openCovers = (store: Store, customer: Row): Row[] =>
  store.ofOutlet(COVERS, String(customer.store_id)).filter((row) => row.customer_id === customer.id && !row.ends_at);

/**
 * One instant goes into both fields, so the row leaves `openCovers` and counts as deleted from the
 * same moment.
 */
export function endCover(write: Writer, store: Store, cover: Row): Row {
  const at = store.now().toISOString();
  return write.put(COVERS, { id: cover.id, ends_at: at, deleted_at: at });
}

interface Step {
  ownerId: string | null;
  reason: string | null;
  by: string;
}

/** A cover stands in for one owner, and ends with them. */
export function handOver(write: Writer, store: Store, customer: Row, { ownerId, reason, by }: Step): Row {
  const { id, store_id, primary_owner_id = null } = customer;
  const step = { from_owner: primary_owner_id, to_owner: ownerId, reason, created_by: by };
  // Handing over to the owner the customer already has adds no history row, yet it still ends the
  // open covers.
  const isNews = ownerId !== primary_owner_id;
  if (isNews) write.put(OWNER_HISTORY, { id: randomUUID(), store_id, customer_id: id, ...step });
  for (const cover of openCovers(store, customer)) endCover(write, store, cover);
  // No till edits the owner. A new version would hold up what a till that was offline has to say of the customer.
  return write.derive('customers', { id, primary_owner_id: ownerId });
}

interface Cover {
  id?: string;
  repId: string;
  reason: string | null;
  by: string;
}

/**
 * Leaves covers that are open already as they are; to replace one, end it first.
 */
export function openCover(write: Writer, store: Store, customer: Row, cover: Cover): Row {
  return write.put(COVERS, {
    id: cover.id ?? randomUUID(),
    store_id: customer.store_id,
    customer_id: customer.id,
    rep_user_id: cover.repId,
    starts_at: store.now().toISOString(),
    ends_at: null,
    reason: cover.reason,
    created_by: cover.by,
    deleted_at: null,
  });
}
