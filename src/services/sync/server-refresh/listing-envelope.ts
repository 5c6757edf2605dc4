/*
 * Checks the server's listing answer and writes it to the outlet's listings and unit overrides.
 * `applyListings` and `applySellOptions` take it piece by piece and note in a shared
 * `EnvelopeApply` which rows to keep; `finalizeCatalogEnvelope` then runs once, after the last
 * piece, and clears the rest. Each step reads the outbox afresh, so that a change still on its way
 * to the server isn't overwritten by the older answer.
 */
import type { LocalDb } from '@/db';
import { setCatalogListingMode } from '@/db/catalog-listings';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { sqlOutboxStillSending } from '@/db/outbox-sql';
import type { SyncQueueRow } from '@/db/schema/rows';
import { writeRows } from '@/db/write-rows';
import { isRecord } from '@/lib/values/guards';
import { filledText, readRecord, type ServerRow } from '@/lib/values/server-row';
import { existingIds, readUnsentRows } from '@/services/local-write/unsent-work';

/** All that an outlet lists, and all that it changes about its products' units, at one moment of the server. */
export interface ListingEnvelope {
  listings: readonly ServerRow[];
  sellOptions: readonly ServerRow[];
  asOf: string;
}

/** Null for anything less: what an envelope doesn't name is taken off the shelves. */
export function readCompleteEnvelope(answer: unknown): ListingEnvelope | null {
  if (!isRecord(answer) || answer.complete !== true) return null;
  // One list may be absent and then counts as empty, but an answer with neither is refused.
  if (!('listings' in answer || 'sell_options' in answer)) return null;
  const asOf = filledText(answer.as_of);
  const [listings, sellOptions] = [answer.listings ?? [], answer.sell_options ?? []];
  if (!asOf || !Array.isArray(listings) || !Array.isArray(sellOptions)) return null;
  return { listings: listings.filter(isRecord), sellOptions: sellOptions.filter(isRecord), asOf };
}

/** What the pieces of one envelope have done so far. */
export interface EnvelopeApply {
  readonly storeId: string;
  /**
   * Stands in as `updated_at` for records that bring none, and for listings that the final sweep
   * switches off.
   */
  readonly asOf: string;
  /** Rows written, switched off or removed. */
  applied: number;
  readonly keptProductIds: Set<string>;
  readonly keptOptionKeys: Set<string>;
  readonly missingProductIds: string[];
}

const LISTINGS = mapRows('store_products');
const SELL_OPTIONS = mapRows('store_product_sell_options', { skipOnUpdate: ['id'] });

/**
 * A record without the flag, or with null, counts as on; only false and 0 switch it off.
 */
const isOn = ({ is_active }: ServerRow) => is_active !== false && is_active !== 0;
const flagOrNull = (value: unknown) => (value == null ? null : Number(Boolean(value)));
/**
 * The tab must match `char(9)` in the final DELETE, which compares these same keys. If the two
 * differed, overrides that were just written would be removed.
 */
const optionKey = (row: ServerRow) => `${row.product_id}\t${row.uom_id}`;

/** What listings and unit overrides have in common. */
const outletRow = ({ storeId, asOf }: EnvelopeApply, record: ServerRow): ServerRow => ({
  ...record,
  store_id: storeId,
  is_active: Number(isOn(record)),
  marketplace_enabled: flagOrNull(record.marketplace_enabled),
  version: record.version ?? 1,
  updated_at: record.updated_at ?? asOf,
});

export async function applyListings(db: LocalDb, apply: EnvelopeApply, records: readonly ServerRow[]): Promise<void> {
  // The product's id may stand in either field. A record with neither is passed over and keeps
  // nothing.
  const named = records.flatMap((record) => {
    const productId = filledText(record.product_id) ?? filledText(record.id);
    return productId ? [{ productId, record }] : [];
  });
  const { productIds: unsent } = await readUnsentCatalogWork(db, apply.storeId);
  const productIds = named.map(({ productId }) => productId);
  const known = await existingIds(db, 'products', productIds);
  for (const { productId, record } of named) {
    const isMissing = !unsent.has(productId) && !known.has(productId);
    if (isMissing) apply.missingProductIds.push(productId);
    // A product that is known or has unsent work is kept even when its record is off, as its row
    // is dealt with here or left to the outbox. A missing one is kept only if on; if off, the
    // final sweep may switch off a listing row left without its product.
    if (!isMissing || isOn(record)) apply.keptProductIds.add(productId);
  }

  const free = named.filter(({ productId }) => known.has(productId) && !unsent.has(productId));
  await applyProductStates(db, free);
  // `product_id` is set after the spread because the record may have named the product only by
  // `id`.
  const rows = free.map(({ productId, record }) => ({ ...outletRow(apply, record), product_id: productId }));
  await applyMappedRows(db, LISTINGS, rows, apply.asOf);
  apply.applied += rows.length;
}

interface Listing {
  productId: string;
  record: ServerRow;
}

/** All outlets of the device share a product's row, so an unsent change of it holds wherever it was made. */
async function applyProductStates(db: LocalDb, listings: readonly Listing[]): Promise<void> {
  // A record that doesn't carry the field says nothing about the product itself, so the product's
  // own flag stays as it is.
  const telling = listings.filter(({ record }) => 'product_is_active' in record);
  const { ids: unsent } = await readUnsentRows(db, 'products');
  await writeRows(
    db,
    'UPDATE products SET is_active = ? WHERE id = ?',
    telling.filter(({ productId }) => !unsent.has(productId)),
    ({ productId, record }) => [flagOrNull(record.product_is_active), productId],
  );
}

export async function applySellOptions(db: LocalDb, apply: EnvelopeApply, records: readonly ServerRow[]) {
  const idsOf = (column: string) => records.flatMap((record) => filledText(record[column]) ?? []);
  const products: ReadonlySet<unknown> = await existingIds(db, 'products', idsOf('product_id'));
  const units: ReadonlySet<unknown> = await existingIds(db, 'global_units', idsOf('uom_id'));
  const { optionKeys: unsent } = await readUnsentCatalogWork(db, apply.storeId);
  // An override whose product or unit this device lacks is neither written nor kept, so the final
  // sweep can remove an old row of it.
  const usable = records.filter((record) => products.has(record.product_id) && units.has(record.uom_id));
  // Noted before unsent overrides are filtered out below: those aren't overwritten, but they are
  // still named by the server.
  for (const record of usable) apply.keptOptionKeys.add(optionKey(record));

  const rows = usable
    .filter((record) => !unsent.has(optionKey(record)))
    .map((record) => ({ ...outletRow(apply, record), pos_enabled: flagOrNull(record.pos_enabled) }));
  await applyMappedRows(db, SELL_OPTIONS, rows, apply.asOf);
  apply.applied += rows.length;
}

/** Of what the envelope didn't name, listings are switched off and unit overrides removed. */
export async function finalizeCatalogEnvelope(db: LocalDb, apply: EnvelopeApply): Promise<void> {
  const { storeId, asOf, keptProductIds, keptOptionKeys } = apply;
  const { productIds: unsent } = await readUnsentCatalogWork(db, storeId);
  // Rows that are already off are left out, so they keep their `updated_at` and don't swell the
  // count.
  const switchedOff = await db.runAsync(
    `UPDATE store_products SET is_active = 0, updated_at = ?
     WHERE store_id = ? AND is_active = 1 AND product_id NOT IN (SELECT value FROM json_each(?))`,
    [asOf, storeId, JSON.stringify([...keptProductIds, ...unsent])],
  );
  // Any unsent catalogue change of a product spares all its overrides: with one waiting for p1 and
  // u1, the row of p1 and u2 stays too, even if the envelope doesn't name it.
  const removed = await db.runAsync(
    `DELETE FROM store_product_sell_options
     WHERE store_id = ? AND product_id NOT IN (SELECT value FROM json_each(?))
       AND product_id || char(9) || uom_id NOT IN (SELECT value FROM json_each(?))`,
    [storeId, JSON.stringify([...unsent]), JSON.stringify([...keptOptionKeys])],
  );
  apply.applied += switchedOff.changes + removed.changes;
  await setCatalogListingMode(db, storeId);
}

type CatalogChange = Pick<SyncQueueRow, 'entity_type' | 'entity_id' | 'payload'>;

/** What changes on their way to the server are about. Each piece asks anew: a person may write between two of them. */
async function readUnsentCatalogWork(db: LocalDb, storeId: string) {
  const changes = await db.getAllAsync<CatalogChange>(
    `SELECT entity_type, entity_id, payload FROM sync_queue
     WHERE entity_type IN ('products', 'store_products', 'store_product_sell_options') AND ${sqlOutboxStillSending()}`,
  );
  // The outlet is sorted out here and not in the query, because it may stand in the payload or
  // only in the entity's id.
  const subjects = changes.flatMap((change) => subjectOf(change, storeId) ?? []);
  return {
    productIds: new Set(subjects.map((subject) => subject.product_id)),
    optionKeys: new Set(subjects.filter((subject) => subject.uom_id).map(optionKey)),
  };
}

/** Listings travel as "<outlet>:<product>", unit overrides as "<outlet>:<product>:<unit>". Null for another outlet's. */
function subjectOf({ entity_type: type, entity_id: entityId, payload: text }: CatalogChange, storeId: string) {
  const payload = readRecord(text) ?? {};
  // An id without a colon gives no parts, or a bare product id would pass for an outlet.
  // "s1:p1:u1" gives outlet s1, product p1 and unit u1.
  const [idOutlet, idProduct, idUnit] = entityId.includes(':') ? entityId.split(':') : [];
  const namedOutlet = payload.store_id ?? payload.storeId;
  const isProduct = type === 'products';
  // For a product, the payload's outlet decides and the id's is only a fallback. For the other two
  // types, a match in either place is enough.
  const outlets = isProduct ? [namedOutlet ?? idOutlet] : [namedOutlet, idOutlet];
  const productId = filledText(payload.product_id ?? payload.productId) ?? (isProduct ? entityId : idProduct);
  if (!outlets.includes(storeId) || !productId) return null;
  // Stays undefined for products and listings, so these add to the product ids but never to the
  // option keys.
  const unitId = type === 'store_product_sell_options' ? (filledText(payload.uom_id) ?? idUnit) : undefined;
  return { product_id: productId, uom_id: unitId };
}
