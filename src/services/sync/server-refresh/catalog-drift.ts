/*
 * Works out digests and counts of an outlet's catalogue from the local tables, so that they can be
 * held against the server's. `readMembership` is the base: it gives the sellable product ids with
 * their digest, from the cache or read anew, and both the drift check and the value figures start
 * from its snapshot. The value figures are stored back into that same cache entry. Long reads go
 * in slices with pauses between them, so that other work on the database gets its turn. The store
 * settings are digested apart from this, without the cache.
 */
import { bytesToHex } from '@noble/hashes/utils.js';
import type { ReadDb } from '@/db';
import { SELLABLE_LISTING_SQL } from '@/db/catalog-listings';
import { letOthersFirst } from '@/db/read-slices';
import { chunkList } from '@/db/sql-helpers';
import { breathe } from '@/lib/async/breathe';
import {
  type CatalogValue,
  canonicalizeMembershipIds,
  projectCatalogValueLines,
  projectStoreSettingsLine,
  STORE_SETTINGS_DIGEST_FIELDS,
} from '@/lib/sync/drift/catalog-digests';
import { groupBy } from '@/lib/values/group-by';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { sha256 } from '@/platform/digest';
import {
  type CatalogDigestSnapshot,
  type CatalogValueFigures,
  countCatalogChanges,
  getCachedCatalogDigestSnapshot,
  setCachedCatalogDigestSnapshot,
} from './digest-cache';

/** The longest that figures stand without being read again. Only so does a change that no event told of come out. */
export const CATALOG_DIGEST_THROTTLE_MS = 5 * 60_000;

/** A sale waits for one such read at most. */
const PRODUCTS_A_READ = 500;
/** So much text becomes bytes in a few milliseconds, also on a slow till. */
const LINES_AT_ONCE = 5000;

const digestOf = async (text: string) => bytesToHex(await sha256(new TextEncoder().encode(text)));

/** Of a large catalogue these are megabytes, and nobody at the till may wait for them. */
async function digestOfLines(lines: readonly string[]): Promise<string> {
  const parts: Uint8Array[] = [];
  for (const some of chunkList(lines, LINES_AT_ONCE)) {
    // The newline before each later part makes the bytes the same as those of all lines joined at
    // once. 12,000 lines give parts of 5000, 5000 and 2000, the last two starting with a newline.
    // Without it the digest would depend on `LINES_AT_ONCE`.
    parts.push(new TextEncoder().encode(`${parts.length > 0 ? '\n' : ''}${some.join('\n')}`));
    await breathe();
  }
  const bytes = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    bytes.set(part, at);
    at += part.length;
  }
  return bytesToHex(await sha256(bytes));
}

export const membershipIdDigest = (ids: readonly unknown[]): Promise<string> =>
  digestOf(canonicalizeMembershipIds(ids));

/** Whether the outlet sells the same products here as at the server, by their number and a digest of their ids. */
export async function detectServerCatalogDrift(db: ReadDb, storeId: string, counts?: ServerRow | null) {
  // Without counts both mismatch flags come out false, and only the local figures tell anything.
  const snapshot = await readMembership(db, storeId, counts);
  return {
    localSellableCount: snapshot.sellableIds.length,
    localDigest: snapshot.productsIdDigest,
    ...compareMembership(snapshot, counts),
  };
}

function compareMembership({ sellableIds, productsIdDigest }: CatalogDigestSnapshot, counts?: ServerRow | null) {
  // What the server leaves out is no mismatch. A count of 0 is an answer, though: against three
  // products here it differs.
  const serverDigest = filledText(counts?.products_id_digest);
  return {
    serverCountMismatch: counts?.products != null && counts.products !== sellableIds.length,
    serverDigestMismatch: serverDigest !== null && serverDigest !== productsIdDigest,
  };
}

/** What is remembered only ever says that all is well: a difference is confirmed on the tables. */
async function readMembership(db: ReadDb, storeId: string, counts?: ServerRow | null): Promise<CatalogDigestSnapshot> {
  const known = getCachedCatalogDigestSnapshot(db, storeId);
  // The absolute value also catches a clock that was set back: an hour backwards gives -60
  // minutes, which would otherwise pass as recent.
  const isRecent = known && Math.abs(Date.now() - known.computedAtMs) < CATALOG_DIGEST_THROTTLE_MS;
  if (isRecent && !Object.values(compareMembership(known, counts)).includes(true)) return known;

  // Taken before the tables are read. A change that falls between two slices then isn't counted as
  // part of this snapshot, though the slices may have missed it.
  const changes = countCatalogChanges();
  const sellableIds = await loadSellableProductIds(db, storeId);
  const productsIdDigest = await membershipIdDigest(sellableIds);
  // The value figures stay while the set of ids is the same. Another set drops them, and
  // `readCatalogValues` digests them again.
  const values = known?.productsIdDigest === productsIdDigest ? known.values : null;
  const snapshot = { changes, computedAtMs: Date.now(), sellableIds, productsIdDigest, values };
  setCachedCatalogDigestSnapshot(db, storeId, snapshot);
  return snapshot;
}

export async function loadSellableProductIds(db: ReadDb, storeId: string): Promise<string[]> {
  const ids: string[] = [];
  // Each read goes on after the last id of the one before, which works only because the order and
  // the comparison use the same column. 1200 products take reads of 500, 500 and 200; exactly 1000
  // take a third, empty one to find the end.
  for (;;) {
    await letOthersFirst();
    // In SQLite a `CROSS JOIN` fixes the order: the outlet's listings first, then each one's
    // product. The parameters bind by position, so the listing condition has to hold exactly one
    // placeholder, for the outlet, ahead of the id.
    const rows = await db.getAllAsync<{ id: string }>(
      `SELECT sp.product_id AS id FROM store_products sp CROSS JOIN products p ON p.id = sp.product_id
       WHERE ${SELLABLE_LISTING_SQL} AND sp.product_id > ? ORDER BY sp.product_id LIMIT ?`,
      [storeId, ids.at(-1) ?? '', PRODUCTS_A_READ],
    );
    ids.push(...rows.map(({ id }) => id));
    if (rows.length < PRODUCTS_A_READ) return ids;
    await breathe();
  }
}

/** What the outlet's products sell at. Read anew when the catalogue has changed here, or the server says something new. */
export async function readCatalogValues(db: ReadDb, storeId: string, counts: ServerRow): Promise<CatalogValueFigures> {
  const serverDigest = filledText(counts.catalog_value_digest);
  const snapshot = await readMembership(db, storeId, counts);
  const known = snapshot.values;
  // The server's last digest is remembered even where it differs from ours. If ours is B and the
  // server keeps saying A, the tables are read for the first A and not for the next; a new C has
  // them read again.
  if (known && [known.catalogValueDigest, known.lastServerCatalogValueDigest].includes(serverDigest)) return known;

  const values = {
    ...(await digestValues(db, storeId, snapshot.sellableIds)),
    lastServerCatalogValueDigest: serverDigest,
  };
  // The entry keeps the age and change count of its membership snapshot, so storing the values
  // doesn't make the ids look fresher than they are.
  setCachedCatalogDigestSnapshot(db, storeId, { ...snapshot, values });
  return values;
}

async function digestValues(db: ReadDb, storeId: string, sellableIds: readonly string[]) {
  const lines: string[] = [];
  const counts = { uomStacksCount: 0, priceTiersCount: 0, sellOptionsCount: 0 };
  for (const ids of chunkList(sellableIds, PRODUCTS_A_READ)) {
    await letOthersFirst();
    const products = await readValues(db, storeId, ids);
    lines.push(...projectCatalogValueLines(products));
    for (const { stacks, tiers, sellOptions } of products) {
      counts.uomStacksCount += stacks.length;
      counts.priceTiersCount += tiers.length;
      counts.sellOptionsCount += sellOptions.length;
    }
    await breathe();
  }
  // Sorted as a whole after the last slice, so neither the slices nor the reading order affect the
  // digest. The plain sort goes by character code and not by the device's language.
  return { ...counts, catalogValueDigest: await digestOfLines(lines.sort()) };
}

async function readValues(db: ReadDb, storeId: string, ids: readonly string[]): Promise<CatalogValue[]> {
  const byProduct = async (select: string, ...params: string[]) => {
    // Appends to the given statement, which therefore must end inside its `WHERE`. The ids travel
    // as one JSON text, so 500 of them take a single parameter. After `?1` the bare `?` is number
    // 2, which fits its place behind the outlet.
    const sql = `${select} AND product_id IN (SELECT value FROM json_each(?))`;
    return groupBy(await db.getAllAsync(sql, [...params, JSON.stringify(ids)]), (row) => row.product_id);
  };
  // A tier without an outlet counts for this one too, through the `COALESCE`. The unary plus keeps
  // SQLite from choosing an index on that column for the condition.
  const [sellOptions, tiers, stacks] = await Promise.all([
    byProduct(
      'SELECT product_id, uom_id, is_active, sell_price_cents FROM store_product_sell_options WHERE store_id = ?',
      storeId,
    ),
    byProduct(
      `SELECT product_id, id, uom_id, COALESCE(min_quantity, 0) AS min_quantity,
         COALESCE(unit_price_cents, 0) AS unit_price_cents, channel, store_id FROM product_price_tiers
       WHERE COALESCE(store_id, ?1) = ?1 AND +deleted_at IS NULL AND +price_book_id IS NULL`,
      storeId,
    ),
    byProduct(
      `SELECT product_id, id, uom_id, COALESCE(conversion_factor, 0) AS conversion_factor FROM product_uom_stacks
       WHERE +deleted_at IS NULL`,
    ),
  ]);
  // Every id asked for gets an entry, with empty lists where no rows were found. `is_active` is
  // fixed because the ids come from the sellable listings.
  return ids.map((id) => ({
    id,
    is_active: true,
    sellOptions: sellOptions.get(id) ?? [],
    tiers: tiers.get(id) ?? [],
    stacks: stacks.get(id) ?? [],
  }));
}

export function readDigestedSettings(db: ReadDb, storeId: string): Promise<ServerRow | null> {
  // The columns come from the shared list of digested fields, so a field added there is read here
  // as well and has to exist as a column. Null when the outlet has no settings row that isn't
  // deleted.
  return db.getFirstAsync(
    `SELECT ${STORE_SETTINGS_DIGEST_FIELDS.join(', ')} FROM store_settings WHERE store_id = ? AND deleted_at IS NULL`,
    [storeId],
  );
}

export const storeSettingsDigest = (settings: ServerRow | null): Promise<string> =>
  digestOf(projectStoreSettingsLine(settings));
