/*
 * Builds the outlet's product list, each product with its units, prices and picture, from three
 * local tables. Rows travel as JSON arrays inside a single result row and are unpacked by
 * position. A short list is read with two targeted queries; the full list reads all packs in
 * slices, then the products, and joins them in memory. `productOf` and `unitsOf` then turn the raw
 * rows into what the workspace shows.
 */
import { type SqlParams, type SqlValue, withLocalDb } from '@/db';
import { pendingLocalImagePath } from '@/lib/catalog/product-images';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import type { StockloomProduct, StockloomUom } from '@/lib/stock/workspace';
import { groupBy } from '@/lib/values/group-by';
import { buildInventoryListFilterClause } from '../inventory-list';

type Text = string | null;
type Figure = number | null;
/**
 * The order must match the `json_array` in `PACKS_SQL`: the fields are read by position, and a
 * swap of two figures would go unnoticed by the types.
 */
type PackRow = [
  productId: string,
  unitId: string,
  displayName: Text,
  factor: Figure,
  costCents: Figure,
  isFractional: Figure,
  order: Figure,
  inWarehouse: Figure,
  isBought: Figure,
  isUsualBuy: Figure,
];
/**
 * The same holds here for `PRODUCTS_SQL`.
 */
type ProductRow = [
  id: string,
  name: Text,
  sku: Text,
  barcode: Text,
  costCents: Figure,
  priceCents: Figure,
  threshold: Figure,
  baseUnitId: Text,
  imageUrl: Text,
  imageThumbnailUrl: Text,
  imagePath: Text,
];
interface Unit {
  id: string;
  name: Text;
  abbreviation: Text;
}

const PRODUCTS_SQL = `SELECT json_group_array(json_array(p.id, p.name, p.sku, p.barcode, p.cost_cents, p.price_cents,
  p.low_stock_threshold, p.base_uom_id, p.image_url, p.image_thumbnail_url, p.image_path)) AS rows FROM products p`;
/**
 * Ends in a condition, so callers can go on with `AND`.
 */
const PACKS_SQL = `SELECT json_group_array(json_array(product_id, uom_id, display_name, conversion_factor, buy_cost_cents,
  is_fractional, display_order, warehouse_enabled, allow_buying, is_default_buy)) AS rows
  FROM product_uom_stacks WHERE deleted_at IS NULL`;
/** Of one read. A sale that waits for the database gets its turn between two. */
const ROWS_A_SLICE = 2500;

/**
 * Every active product of the outlet with its units, by name; with `first` only so many. The units are put together here:
 * looking up the packs of 20,000 products one by one takes longer than reading them all.
 */
export async function readProducts(storeId: string, first?: number): Promise<StockloomProduct[]> {
  const { clause, bindParams } = buildInventoryListFilterClause({ storeId });
  const all = await withLocalDb((db) => db.getAllAsync<Unit>('SELECT id, name, abbreviation FROM global_units'));
  const units = new Map(all.map((unit) => [unit.id, unit]));
  if (first) {
    // The limit sits in a subquery because the outer query yields one aggregated row, which a
    // limit there wouldn't shorten. The id settles the order of equal names.
    const named = `SELECT p.id FROM products p WHERE ${clause} ORDER BY p.name, p.id LIMIT ${first}`;
    const rows = await readRows<ProductRow>(`${PRODUCTS_SQL} WHERE p.id IN (${named})`, bindParams);
    const ids = JSON.stringify(rows.map(([id]) => id));
    const packs = await readRows<PackRow>(`${PACKS_SQL} AND product_id IN (SELECT value FROM json_each(?))`, [ids]);
    const packsOf = groupBy(packs, ([productId]) => productId);
    // `IN` doesn't keep the order of the subquery, so the rows are sorted again.
    return rows.map((row) => productOf(row, packsOf.get(row[0]), units)).sort(byName);
  }
  const packsOf = new Map<string, PackRow[]>();
  // The packs must be complete before the first product is built, since `productOf` takes them
  // from the map at once. The SQL ends in `rowid` for `readInSlices` to add the range.
  await readInSlices<PackRow>('product_uom_stacks', `${PACKS_SQL} AND rowid`, [], (pack) => {
    const known = packsOf.get(pack[0]);
    if (known) known.push(pack);
    else packsOf.set(pack[0], [pack]);
  });
  const products: StockloomProduct[] = [];
  await readInSlices<ProductRow>('products', `${PRODUCTS_SQL} WHERE ${clause} AND p.rowid`, bindParams, (row) =>
    products.push(productOf(row, packsOf.get(row[0]), units)),
  );
  return products.sort(byName);
}

async function readRows<Row>(sql: string, binds: SqlParams): Promise<Row[]> {
  const read = await withLocalDb((db) => db.getFirstAsync<{ rows: string }>(sql, binds));
  return JSON.parse(read?.rows ?? '[]');
}

/** Two slices at a time: while the rows of one are taken in, the engine reads the other. */
async function readInSlices<Row>(table: string, sql: string, binds: SqlValue[], take: (row: Row) => void) {
  // An empty table gives null here, and then nothing is read.
  const last = await withLocalDb((db) => db.getFirstAsync<{ id: number }>(`SELECT MAX(rowid) AS id FROM ${table}`));
  let upTo = 0;
  const readOn = async () => {
    while (upTo < (last?.id ?? 0)) {
      // The range is claimed before the wait, so the two loops never read the same one. With a
      // last rowid of 6,000 they share 1–2,500, 2,501–5,000 and 5,001–7,500. Slices may finish out
      // of order, so callers can't rely on the order of rows.
      const after = upTo;
      upTo += ROWS_A_SLICE;
      // The range comes last in the SQL, so its binds follow the caller's.
      const rows = await readRows<Row>(`${sql} BETWEEN ? AND ?`, [...binds, after + 1, upTo]);
      rows.forEach(take);
    }
  };
  await Promise.all([readOn(), readOn()]);
}

function byName(a: StockloomProduct, b: StockloomProduct): number {
  const by = a.name === b.name ? 'id' : 'name';
  return a[by] < b[by] ? -1 : 1;
}

export type ProductPicture = Pick<StockloomProduct, 'imageUrl' | 'imageThumbnailUrl' | 'imagePath'>;

export const readProductPicture = (productId: string): Promise<ProductPicture | null> =>
  withLocalDb((db) =>
    db.getFirstAsync<ProductPicture>(
      'SELECT image_url AS imageUrl, image_thumbnail_url AS imageThumbnailUrl, image_path AS imagePath FROM products WHERE id = ?',
      [productId],
    ),
  );

function productOf(row: ProductRow, packs: PackRow[] = [], units: ReadonlyMap<string, Unit>): StockloomProduct {
  const [id, name, sku, barcode, cost, price, threshold, baseId, imageUrl, imageThumbnailUrl, path] = row;
  // A base unit that isn't among the known units keeps its id and gets the label 'Unit'.
  const { abbreviation, name: baseName } = units.get(baseId ?? '') ?? { abbreviation: null, name: null };
  const base = baseId
    ? { id: baseId, label: labelOf(abbreviation ?? baseName), factor: 1, isFractional: false, buyCostGhs: costOf(cost) }
    : null;
  // A product with neither a base unit nor usable packs gets a plain unit, so `uoms` is never
  // empty.
  const [first = { id: 'unit', label: 'Unit', factor: 1 }, ...others] = unitsOf(base, packs, units);
  return {
    id,
    name: name ?? '',
    sku: sku ?? '',
    barcode: barcode ?? '',
    unitCostGhs: (cost ?? 0) / 100,
    unitPriceGhs: (price ?? 0) / 100,
    reorderFloor: threshold ?? DEFAULT_LOW_STOCK_THRESHOLD,
    uoms: [first, ...others],
    imageUrl,
    imageThumbnailUrl,
    imagePath: pendingLocalImagePath(path),
  };
}

function unitsOf(base: StockloomUom | null, packs: PackRow[], known: ReadonlyMap<string, Unit>): StockloomUom[] {
  const units = base ? [base] : [];
  // Only the packs are sorted, by display order and then by factor, with null as 0; the base unit
  // stays in front.
  packs.sort((a, b) => (a[6] ?? 0) - (b[6] ?? 0) || (a[3] ?? 0) - (b[3] ?? 0));
  for (const [, id, displayName, factor, cost, fractional, , inWarehouse, isBought, isUsual] of packs) {
    const unit = known.get(id);
    // A pack whose unit isn't known is left out.
    if (!unit) continue;
    const listed = units.find((other) => other.id === id);
    const name = displayName ?? unit.name ?? unit.abbreviation ?? 'Unit';
    // Only an explicit 0 rules out buying; null allows it.
    const buying = isBought === 0 ? undefined : { name, isUsual: isUsual === 1, costCents: cost };
    // A pack of a unit that is already listed, such as the base unit, adds to that entry instead
    // of making a second one. Its label and factor stay, and a missing cost doesn't wipe out a
    // known one.
    if (listed) {
      listed.buying = buying ?? listed.buying;
      listed.buyCostGhs = costOf(cost) ?? listed.buyCostGhs;
      listed.isFractional ||= fractional === 1;
      if (inWarehouse === 0) listed.inWarehouse = false;
    } else {
      // A factor of null or 0 becomes 1.
      units.push({
        id: unit.id,
        label: labelOf(displayName ?? unit.abbreviation ?? unit.name),
        factor: factor || 1,
        isFractional: fractional === 1,
        buyCostGhs: costOf(cost),
        inWarehouse: inWarehouse !== 0,
        buying,
      });
    }
  }
  const costOfOne = units.find((unit) => unit.factor === 1)?.buyCostGhs;
  // Fills in only missing costs: at 0.35 for one, a pack of 12 without a cost gets 4.20, while a
  // pack with its own cost keeps it.
  if (costOfOne) for (const unit of units) unit.buyCostGhs ??= Math.round(costOfOne * unit.factor * 100) / 100;
  return units;
}

/**
 * Blank labels and 'pcs' in upper or lower case are shown as 'Unit'.
 */
function labelOf(stored: Text): string {
  const label = stored?.trim();
  return !label || label.toLowerCase() === 'pcs' ? 'Unit' : label;
}

/**
 * Zero and less count as no cost, which lets `unitsOf` derive one; 1250 cents become 12.5.
 */
const costOf = (cents: Figure): number | null => (cents !== null && cents > 0 ? Math.round(cents) / 100 : null);
