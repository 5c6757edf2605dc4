import { setCatalogListingMode } from '@/db/catalog-listings';
import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import {
  BALANCES_STOCK_AUTHORITY,
  LEGACY_STOCK_AUTHORITY,
  readStockAuthority,
  resolveIncomingStockAuthority,
  type StockAuthority,
  writeStockAuthority,
} from '@/db/stock';
import { writeRows } from '@/db/write-rows';
import { nowIso } from '@/lib/dates/time';
import { filledText, readRecord, type ServerRow } from '@/lib/values/server-row';
import { readUnsentChanges } from '@/services/local-write/unsent-work';

// Server copies of catalogue rows. Each writer takes a list, runs inside the caller's transaction and gives the number
// of rows it wrote; rows without their key are left out.

interface WriteOptions {
  now?: string;
}

const PRODUCTS = mapRows('products', {
  aliases: {
    store_id: ['tenant_id'],
    tenant_id: ['store_id'],
    shelf_label_id: ['category_id'],
    taxonomy_leaf_id: ['subcategory_id'],
  },
  preserveIfNull: ['merchant_id', 'catalog_id'],
  skipOnUpdate: ['created_at', 'stock_quantity'],
  // Until it is renamed a sample stays one, also under a copy that doesn't say so.
  onUpdate: { is_demo: 'CASE WHEN excluded.name IS products.name THEN products.is_demo ELSE excluded.is_demo END' },
});

export async function applyProductRows(
  db: LocalDb,
  products: readonly ServerRow[],
  { now = nowIso() }: WriteOptions = {},
): Promise<number> {
  const rows = products.filter((product) => product.id);
  await applyMappedRows(db, PRODUCTS, rows, now);
  return rows.length;
}

export async function applyProductRow(db: LocalDb, product: ServerRow, options?: WriteOptions): Promise<boolean> {
  return (await applyProductRows(db, [product], options)) > 0;
}

const UOM_STACKS = mapRows('product_uom_stacks', { skipOnUpdate: ['created_at'] });

/** A product keeps one stack for each unit, the server's. */
export async function applyUomStackRows(
  db: LocalDb,
  stacks: readonly ServerRow[],
  { now = nowIso() }: WriteOptions = {},
): Promise<number> {
  const keyed = stacks.filter((stack) => stack.id);
  const newest = new Map(keyed.map((stack) => [unitKey(stack) ?? stack.id, stack]));
  const rows = [...newest.values()];
  const paired = rows.filter(unitKey);
  const known = await db.getAllAsync<{ id: string; product_id: string; uom_id: string }>(
    `SELECT id, product_id, uom_id FROM product_uom_stacks WHERE product_id IN (SELECT value FROM json_each(?))`,
    [JSON.stringify([...new Set(paired.map((stack) => stack.product_id))])],
  );
  const replaced = known.filter((stack) => (newest.get(unitKey(stack)) ?? stack).id !== stack.id);
  await writeRows(db, 'DELETE FROM product_uom_stacks WHERE id = ?', replaced, ({ id }) => [id]);
  await applyMappedRows(db, UOM_STACKS, rows, now);
  return keyed.length;
}

export async function applyUomStackRow(db: LocalDb, stack: ServerRow, options?: WriteOptions): Promise<boolean> {
  return (await applyUomStackRows(db, [stack], options)) > 0;
}

function unitKey(stack: ServerRow): string | null {
  return stack.product_id && stack.uom_id ? `${stack.product_id}:${stack.uom_id}` : null;
}

const PRICE_TIERS = mapRows('product_price_tiers', { skipOnUpdate: ['created_at'] });

export async function applyPriceTierRows(
  db: LocalDb,
  tiers: readonly ServerRow[],
  { now = nowIso() }: WriteOptions = {},
): Promise<number> {
  const rows = tiers.filter((tier) => tier.id);
  await applyMappedRows(db, PRICE_TIERS, rows, now);
  return rows.length;
}

export async function applyPriceTierRow(db: LocalDb, tier: ServerRow, options?: WriteOptions): Promise<boolean> {
  return (await applyPriceTierRows(db, [tier], options)) > 0;
}

const SELL_OPTIONS = mapRows('store_product_sell_options');

const isInactive = (row: ServerRow) => row.is_active === false || row.is_active === 0;

/** What an outlet changes about a product's units. A row marked inactive stays, and so hides the unit there. */
export async function applySellOptionRows(
  db: LocalDb,
  options: readonly ServerRow[],
  { now = nowIso() }: WriteOptions = {},
): Promise<number> {
  const rows = options.filter((row) => row.store_id && row.product_id && row.uom_id);
  await applyMappedRows(db, SELL_OPTIONS, rows, now);
  return rows.length;
}

export async function applySellOptionRow(
  db: LocalDb,
  row: ServerRow,
  operation = 'update',
  options?: WriteOptions,
): Promise<boolean> {
  if (operation !== 'delete' || isInactive(row)) return (await applySellOptionRows(db, [row], options)) > 0;
  if (!row.store_id || !row.product_id || !row.uom_id) return false;
  await db.runAsync('DELETE FROM store_product_sell_options WHERE store_id = ? AND product_id = ? AND uom_id = ?', [
    String(row.store_id),
    String(row.product_id),
    String(row.uom_id),
  ]);
  return true;
}

const LISTINGS = mapRows('store_products');

/** Lists products at outlets, or takes them off the list. What the outlet itself chose and hasn't sent yet stays. */
export async function applyStoreProductListings(
  db: LocalDb,
  listings: readonly ServerRow[],
  { now = nowIso() }: WriteOptions = {},
): Promise<number> {
  const keyed = listings.filter((listing) => listing.store_id && listing.product_id);
  if (keyed.length === 0) return 0;
  const chosen = await readUnsentListingChoices(db);
  const rows = keyed.map((listing) => ({
    ...listing,
    is_active: !isInactive(listing),
    ...chosen.get(`${listing.store_id}:${listing.product_id}`),
    marketplace_enabled: listing.marketplace_enabled == null ? null : Number(Boolean(listing.marketplace_enabled)),
    version: listing.version ?? 1,
  }));
  await applyMappedRows(db, LISTINGS, rows, now);
  for (const storeId of new Set(keyed.map((listing) => filledText(listing.store_id)))) {
    await setCatalogListingMode(db, storeId);
  }
  return keyed.length;
}

/** A server that deletes a listing only takes the product off the list. */
export async function applyStoreProductListingChange(
  db: LocalDb,
  listing: ServerRow,
  operation: string,
  { serverTimestamp }: { serverTimestamp?: string } = {},
): Promise<boolean> {
  const row = operation === 'delete' ? { ...listing, is_active: false } : listing;
  return (await applyStoreProductListings(db, [row], { now: serverTimestamp })) > 0;
}

/** What an outlet chose for its listings, by `<outlet>:<product>`. The newest choice holds. */
async function readUnsentListingChoices(db: LocalDb): Promise<Map<string, ServerRow>> {
  const choices = new Map<string, ServerRow>();
  for (const change of await readUnsentChanges(db, ['store_products'])) {
    // A change on its way to the server is answered with the server's listing; that one holds.
    if (change.sync_status === 'processing') continue;
    const { is_active, shelf_label_id } = readRecord(change.payload) ?? {};
    const isSaid = [true, false, 0, 1].some((flag) => flag === is_active);
    choices.set(change.entity_id, {
      ...choices.get(change.entity_id),
      ...(isSaid && { is_active: Boolean(is_active) }),
      ...(shelf_label_id !== undefined && { shelf_label_id }),
    });
  }
  return choices;
}

const STORE_SETTINGS = mapRows('store_settings', { skipOnUpdate: ['created_at'] });

/** Columns that the row lacks keep what is stored: several belong to this device alone, and some changes name only a few. */
export async function applyStoreSettingsRow(
  db: LocalDb,
  settings: ServerRow,
  { now = nowIso() }: WriteOptions = {},
): Promise<boolean> {
  const storeId = filledText(settings.store_id);
  if (!storeId) return false;
  const authority = await settleStockAuthority(db, storeId, settings.stock_authority);
  const stored = await db.getFirstAsync('SELECT * FROM store_settings WHERE store_id = ?', [storeId]);
  await applyMappedRows(db, STORE_SETTINGS, [{ ...stored, ...settings, stock_authority: authority }], now);
  await writeStockAuthority(db, storeId, authority);
  return true;
}

async function settleStockAuthority(db: LocalDb, storeId: string, incoming: unknown): Promise<StockAuthority> {
  if (incoming === BALANCES_STOCK_AUTHORITY || incoming === LEGACY_STOCK_AUTHORITY) return incoming;
  return resolveIncomingStockAuthority(await readStockAuthority(db, storeId), incoming);
}
