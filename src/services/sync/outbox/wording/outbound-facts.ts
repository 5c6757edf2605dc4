/*
 * Gathers from the local database the names, phone number, receipt number, total and currency that
 * describe queued changes. Each change is first reduced to the ids of the customer, product and
 * sale it refers to. Sales are read before customers, because a sale's row can supply a customer
 * that the change itself doesn't mention. The ids are looked up together for all changes, and the
 * rows found are then joined back to the changes in memory, with null for whatever is unknown.
 */
import type { ReadDb, SqlValue } from '@/db';
import { queueRecordId } from '@/lib/sync/outbox/outbox-row';
import type { QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import type { LookedUpFacts } from './change-summary';
import { namesFromEarlierQueuePayloads } from './labels';

/** A queued change whose record is to be named to a person. */
export interface ListedChange {
  id: string;
  entityType: string;
  entityId: string;
  payload: QueuePayload | null;
}

export interface OutboundFacts extends LookedUpFacts {
  customerPhone: string | null;
  productName: string | null;
}

/** What the local tables know of the records behind these changes, by the changes' ids, in one look for all. */
export async function lookupOutboundFacts(
  db: ReadDb,
  changes: readonly ListedChange[],
): Promise<Map<string, OutboundFacts>> {
  const referenced = changes.map((change) => ({ change, refs: referencesOf(change) }));
  const sales = await readSales(db, idsOf(referenced.map(({ refs }) => refs.saleId)));
  // The customer named by the change wins; the customer_id on the sale's row fills in when there
  // is none. This reads `sales`, so it can't run before that query is done.
  const customerIdOf = ({ customerId, saleId }: References) =>
    customerId ?? filledText(sales.get(saleId ?? '')?.customer_id);
  const customers = await readCustomers(db, idsOf(referenced.map(({ refs }) => customerIdOf(refs))));
  const products = await readById(
    db,
    'SELECT id, name FROM products',
    idsOf(referenced.map(({ refs }) => refs.productId)),
  );

  const outletOf = ({ payload }: ListedChange) => filledText(payload?.store_id);
  const outlets = await readById(db, 'SELECT id, currency_code FROM stores', idsOf(changes.map(outletOf)));

  return new Map(
    referenced.map(({ change, refs }) => {
      const sale = sales.get(refs.saleId ?? '');
      const customer = customers.get(customerIdOf(refs) ?? '');
      const productName = filledText(products.get(refs.productId ?? '')?.name);
      // A customer change is named after the customer, any other after its product, so a sale
      // without a product id has a null name. A total of 0 is kept, while one that isn't a number
      // becomes null. A null currency on the sale falls back to that of the outlet in
      // payload.store_id.
      const facts: OutboundFacts = {
        name: change.entityType === 'customers' ? (customer?.name ?? null) : productName,
        customerName: customer?.name ?? null,
        customerPhone: customer?.phone ?? null,
        productName,
        receiptNumber: filledText(sale?.receipt_number),
        totalCents: typeof sale?.total_cents === 'number' ? sale.total_cents : null,
        currency: filledText(sale?.currency ?? outlets.get(outletOf(change) ?? '')?.currency_code),
      };
      return [change.id, facts];
    }),
  );
}

interface References {
  customerId: string | null;
  productId: string | null;
  saleId: string | null;
}

function referencesOf({ entityType, entityId, payload }: ListedChange): References {
  const recordId = queueRecordId(entityType, entityId);
  const sale = isRecord(payload?.transaction) ? payload.transaction : {};
  const isSale = entityType === 'transactions' || entityType === 'sales';
  // For these kinds the record's own id stands in when the payload has no product_id.
  const isProduct = entityType === 'products' || entityType === 'inventory';
  return {
    customerId:
      entityType === 'customers' ? recordId : (filledText(payload?.customer_id) ?? filledText(sale.customer_id)),
    productId: filledText(payload?.product_id) ?? (isProduct ? recordId : null),
    saleId: isSale ? recordId : (filledText(payload?.sale_id) ?? filledText(payload?.transaction_id)),
  };
}

const idsOf = (ids: readonly (string | null)[]): string[] => [...new Set(ids.filter((id) => id !== null))];

type FoundRow = Record<string, SqlValue> & { id: string };

async function readById(db: ReadDb, select: string, ids: readonly string[]): Promise<Map<string, FoundRow>> {
  if (ids.length === 0) return new Map();
  // `select` has to return id and end where a WHERE can follow. The ids travel as one JSON array
  // in a single bound parameter, so the statement stays the same however many there are.
  const rows = await db.getAllAsync<FoundRow>(`${select} WHERE id IN (SELECT value FROM json_each(?))`, [
    JSON.stringify(ids),
  ]);
  return new Map(rows.map((row) => [row.id, row]));
}

/**
 * Refers to the alias `sale`, so it works only in a query that defines one, as readSales does. Of
 * several receipts that aren't deleted, the one generated last gives the number.
 */
const RECEIPT_NUMBER_SQL = `(SELECT receipt_number FROM receipts WHERE transaction_id = sale.id AND deleted_at IS NULL
  ORDER BY generated_at DESC LIMIT 1) AS receipt_number`;

/** A sale may still stand only in the table that the till writes first. */
const readSales = (db: ReadDb, ids: readonly string[]) =>
  readById(
    db,
    `SELECT id, customer_id, total_cents, currency, ${RECEIPT_NUMBER_SQL} FROM (
       SELECT t.id, t.customer_id, t.total_cents, s.currency FROM transactions t LEFT JOIN sales s ON s.id = t.id
       UNION SELECT id, customer_id, total_cents, currency FROM sales WHERE id NOT IN (SELECT id FROM transactions)
     ) AS sale`,
    ids,
  );

async function readCustomers(
  db: ReadDb,
  ids: readonly string[],
): Promise<Map<string, { name: string | null; phone: string | null }>> {
  const found = await readById(db, 'SELECT id, name, phone FROM customers', ids);
  const missing = ids.filter((id) => !found.has(id));
  // Asked just for ids without a row. A customer whose row has no name is not looked up here and
  // keeps a null name.
  const queued = await namesFromEarlierQueuePayloads(db, 'customers', missing);
  const stored = [...found.values()].map(
    ({ id, name, phone }) => [id, { name: filledText(name), phone: filledText(phone) }] as const,
  );
  return new Map([...stored, ...queued]);
}
