import { phoneKey } from '../../auth/phone';
import type { Row } from '../../data/rows';
import type { Store } from '../../data/store';
import { type Books, type Entity, type Operation, Refused } from '../operation';
import { columnsOf, currentRow, requireRealId } from '../rules';

/** The server adds these up itself. */
const WORKED_OUT = [
  'credit_balance_cents',
  'total_purchases_cents',
  'total_visits',
  'last_purchase_at',
  'institution_name',
  'department_name',
  'kind',
];
/** These belong to the customer's profile, which the merchant's outlets share. */
const OF_THE_PROFILE = ['credit_limit_cents', 'payment_terms_days', 'business_type'];

/** The customer behind an id, also when that one was found to be somebody the outlet knows already. */
export function customerIdOf(id: unknown, store: Store): string {
  const merged = store.get('customer_merges', String(id));
  return String(merged?.winner_id ?? id);
}

/** A till goes on naming the customer that it made until it has heard of the merge. */
export function withKnownCustomer(columns: Row, store: Store): Row {
  return columns.customer_id ? { ...columns, customer_id: customerIdOf(columns.customer_id, store) } : columns;
}

const customers: Entity = {
  // A cashier who sells on account changes the customer's record too.
  permission: () => ['customers:update', 'customers:create', 'sales:create'],
  apply(operation, books) {
    const { payload, outlet } = operation;
    requireRealId(operation.entityId);
    const id = customerIdOf(operation.entityId, books.store);
    const before = currentRow({ table: 'customers', key: id }, operation, books);
    const removes = operation.kind === 'delete' || Boolean(payload.deleted_at) || payload.is_active === 0;
    if (before?.is_default && removes) {
      throw new Refused('DEFAULT_CUSTOMER', 'The walk-in customer cannot be removed.', { row: before });
    }
    const twin = before ? undefined : findTwin(payload, outlet.id, books.store);
    if (twin) return merge(id, twin, outlet.id, books);
    if (before) refuseTakenPhone(before, payload, books.store);

    const row = books.write.put('customers', {
      ...(!before && {
        is_active: true,
        is_default: false,
        credit_balance_cents: 0,
        total_purchases_cents: 0,
        total_visits: 0,
      }),
      ...columnsOf(payload, [...WORKED_OUT, ...OF_THE_PROFILE]),
      ...(operation.kind === 'delete' && { deleted_at: operation.queuedAt, is_active: false }),
      id,
      store_id: outlet.id,
    });
    saveProfile(row, operation, books);
    return { row };
  },
};

const kindOf = (row: Row) => (row.party_type === 'business' || row.kind === 'business' ? 'business' : 'person');

/** Two devices that were offline may both have made the walk-in customer, or a customer with one phone number. */
function findTwin(payload: Row, storeId: string, store: Store): Row | undefined {
  return store
    .ofOutlet('customers', storeId)
    .find((row) => !row.deleted_at && ((payload.is_default && row.is_default) || sharesPhone(row, payload)));
}

const sharesPhone = (a: Row, b: Row) =>
  phoneKey(a.phone).length === 9 && phoneKey(a.phone) === phoneKey(b.phone) && kindOf(a) === kindOf(b);

function merge(id: string, winner: Row, storeId: string, { write, store }: Books) {
  write.put('customer_merges', { id, winner_id: winner.id });
  // From a long queue money goes out first: their sales may be here before them.
  for (const table of ['transactions', 'sales', 'orders']) {
    for (const row of store.ofOutlet(table, storeId)) {
      if (row.customer_id === id) write.derive(table, { id: row.id, customer_id: winner.id });
    }
  }
  return { code: 'CUSTOMER_MERGED', winner_id: winner.id, row: winner };
}

function refuseTakenPhone(before: Row, payload: Row, store: Store): void {
  if (payload.phone === undefined || phoneKey(payload.phone) === phoneKey(before.phone)) return;
  const next = { ...before, ...payload };
  const other = store
    .ofOutlet('customers', String(before.store_id))
    .find((row) => row.id !== before.id && !row.deleted_at && sharesPhone(row, next));
  if (other) throw new Refused('PHONE_CONFLICT', 'A customer with this phone number already exists.', { row: before });
}

function saveProfile(customer: Row, { payload, outlet }: Operation, { write }: Books): void {
  const given = OF_THE_PROFILE.filter((column) => payload[column] !== undefined);
  if (typeof customer.profile_id !== 'string' || given.length === 0) return;
  write.put('customer_profiles', {
    id: customer.profile_id,
    merchant_id: outlet.merchant_id,
    kind: kindOf(customer),
    display_name: customer.name,
    ...Object.fromEntries(given.map((column) => [column, payload[column]])),
  });
}

export const CUSTOMERS: Record<string, Entity> = { customers };
