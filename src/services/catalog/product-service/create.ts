/*
 * Creates a product on the device and queues it for the server, all within one `writeLocally`.
 * Identifiers and the record are prepared first; inside the write the codes are checked again, the
 * owners settled and the opening stock planned, and then the rows follow. The plan made by
 * `planOpeningStock` steers the later steps: what the floor row holds, which quantity the server
 * is sent, and whether `receiveOpeningStock` is called. With `skipSyncEnqueue` the rows are
 * written but neither the product nor its stacks are queued.
 */
import { BALANCES_STOCK_AUTHORITY, readStockAuthority } from '@/db/stock';
import {
  type CreateProductInput,
  type NewProduct,
  newProductRecord,
  newProductStacks,
  resolveCreateCatalogId,
} from '@/lib/catalog/new-product';
import { buildProductSyncPayload } from '@/lib/catalog/product-payload';
import { nowIso } from '@/lib/dates/time';
import { newId } from '@/lib/ids';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { type LocalWrite, writeLocally } from '@/services/local-write';
import { applyProductRow } from '../catalog-rows';
import { resolvePieceUnitId } from '../units/global-units';
import { readLiveStackIds, writeStackRow } from '../units/stack-rows';
import { readOutletOwners, resolveCreateIdentifiers } from './identifiers';
import { writeListing } from './listings';

/** Puts the product's opening quantity on its floor, as a movement that goes to the server. */
export type ReceiveOpeningStock = (write: LocalWrite, product: NewProduct) => Promise<unknown>;

const TABLES = ['products', 'store_products', 'product_uom_stacks', 'inventory'];

/** Stock stands a floor above and brings its step: screens call `createProduct` of `services/stock/new-product`. */
export async function createProductWith(
  input: CreateProductInput,
  receiveOpeningStock: ReceiveOpeningStock,
): Promise<NewProduct> {
  // Asked here, before any work, which is why the change below carries `assertPolicy: false`.
  await assertCanMutateOffline();
  const id = input.id?.trim() || newId();
  // The product's own id is excluded, so saving it a second time doesn't clash with its own codes.
  const scope = { ...input, excludeProductId: id };
  const codes = await resolveCreateIdentifiers(scope);
  const base_uom_id = input.baseUomId || (await resolvePieceUnitId());
  const record = newProductRecord(input, { id, ...codes, base_uom_id }, nowIso());

  const change = { reason: 'product-created', tables: TABLES, label: `createProduct:${id}`, assertPolicy: false };
  return writeLocally(change, async (write) => {
    // Another save may have taken a code since.
    await resolveCreateIdentifiers({ ...scope, ...codes }, write.db);
    const product = { ...record, ...(await settleOwners(write, input)) };
    // Has to run before `applyProductRow`: it knows a repeated save by the product's row, and
    // after that call every product would have one.
    const opening = await planOpeningStock(write, product, input);
    await applyProductRow(write.db, product);
    // With 12 pieces as a movement, the floor row starts at 0 and `receiveOpeningStock` brings the
    // 12. As a figure, the row gets 12 directly. On a repeated save it isn't touched, since the
    // replace would undo whatever has changed the stock since.
    if (opening !== 'done') await writeFloorRow(write, product, opening === 'movement' ? 0 : product.stock_quantity);
    await listAtOutlets(write, product, input);
    if (!input.skipSyncEnqueue) await queueProduct(write, product, input, opening);
    await writeStacks(write, product, input);
    // Last, when the product, its floor row and its queued create are all in place for the
    // movement to refer to.
    if (opening === 'movement') await receiveOpeningStock(write, product);
    return product;
  });
}

async function settleOwners({ db }: LocalWrite, input: CreateProductInput) {
  const outlet = await readOutletOwners(db, input.storeId);
  const catalog_id = resolveCreateCatalogId(input.catalogId, outlet?.catalog_id);
  // Thrown before the product's first row is written. A missing merchant, by contrast, is accepted
  // as null.
  if (!catalog_id) throw new Error('This product needs a catalog. Assign a catalog to the store, then save again.');
  return { merchant_id: input.merchantId || outlet?.merchant_id || null, catalog_id };
}

/** The opening quantity counts once: as a movement, as a figure of the product, or, for a repeated save, not again. */
type Opening = 'movement' | 'figure' | 'done';

async function planOpeningStock({ db }: LocalWrite, product: NewProduct, input: CreateProductInput): Promise<Opening> {
  if (await db.getFirstAsync('SELECT 1 FROM products WHERE id = ?', [product.id])) return 'done';
  // A movement goes to the server, so a product that isn't queued keeps its quantity as a figure;
  // so does one with nothing to receive.
  if (input.skipSyncEnqueue || !(product.stock_quantity > 0)) return 'figure';
  return (await readStockAuthority(db, product.store_id)) === BALANCES_STOCK_AUTHORITY ? 'movement' : 'figure';
}

async function writeFloorRow({ db }: LocalWrite, product: NewProduct, quantity: number): Promise<void> {
  await db.runAsync(
    `INSERT OR REPLACE INTO inventory (product_id, store_id, tenant_id, quantity, created_at, updated_at)
     VALUES (?1, ?2, ?2, ?3, ?4, ?4)`,
    [product.id, product.store_id, quantity, product.created_at],
  );
}

/** Not queued: the server lists the product by its record. */
async function listAtOutlets({ db }: LocalWrite, product: NewProduct, input: CreateProductInput): Promise<void> {
  // Only an explicit false leaves out the home outlet, and the filter below keeps it from coming
  // back through the other list. With home A and others A, B, B the listings are A and B, or just
  // B when `listAtStore` is false.
  const home = input.listAtStore === false ? [] : [product.store_id];
  const others = (input.alsoListAtStoreIds ?? []).filter((id) => id && id !== product.store_id);
  for (const store_id of new Set([...home, ...others])) {
    await writeListing(db, { store_id, product_id: product.id, is_active: true, updated_at: product.created_at });
  }
}

async function queueProduct(
  write: LocalWrite,
  product: NewProduct,
  input: CreateProductInput,
  opening: Opening,
): Promise<void> {
  // The zero must follow the built payload to override its quantity: if 12 went along with a
  // movement of 12, the server would count 24.
  const payload = {
    ...buildProductSyncPayload(product, { also_list_at_store_ids: input.alsoListAtStoreIds }),
    ...(opening !== 'figure' && { stock_quantity: 0 }),
    ...(input.listAtStore === false && { list_at_store: false }),
  };
  await write.enqueue({ entityType: 'products', entityId: product.id, operation: 'create', payload });
}

async function writeStacks(write: LocalWrite, product: NewProduct, input: CreateProductInput): Promise<void> {
  // Units that already have a row are skipped, so a repeated save adds no second one. The map also
  // grows within the loop, which catches a unit that the input names twice.
  const live = await readLiveStackIds(write.db, product.id);
  for (const stack of newProductStacks(input, product.base_uom_id)) {
    // A product has one row for each unit.
    if (live.has(stack.uom_id)) continue;
    const row = {
      ...stack,
      id: stack.id ?? newId(),
      product_id: product.id,
      created_at: product.created_at,
      updated_at: product.created_at,
    };
    live.set(row.uom_id, row.id);
    await writeStackRow(write.db, row);
    if (input.skipSyncEnqueue) continue;
    await write.enqueue({ entityType: 'product_uom_stacks', entityId: row.id, operation: 'create', payload: row });
  }
}
