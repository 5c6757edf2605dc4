import { withLocalDb } from '@/db';
import { pendingLocalImagePath } from '@/lib/catalog/product-images';
import { DEFAULT_LOW_STOCK_THRESHOLD } from '@/lib/stock/low-stock';
import type { StockloomProduct, StockloomUom } from '@/lib/stock/workspace';
import { buildInventoryListFilterClause } from '../inventory-list';

type Text = string | null;
type Figure = number | null;
type StackRow = [
  uomId: string,
  label: Text,
  factor: Figure,
  costCents: Figure,
  isFractional: Figure,
  order: Figure,
  inWarehouse: Figure,
  name: Text,
  isBought: Figure,
  isUsualBuy: Figure,
];
type ProductRow = [
  id: string,
  name: Text,
  sku: Text,
  barcode: Text,
  costCents: Figure,
  priceCents: Figure,
  threshold: Figure,
  baseUomId: Text,
  baseLabel: Text,
  imageUrl: Text,
  imageThumbnailUrl: Text,
  imagePath: Text,
  stack: StackRow[],
];

/**
 * Every active product of the outlet with its units, by name. Each comes as one JSON text: handing over the columns of
 * 20,000 products and their packs one by one takes longer than finding them. They are sorted afterwards: along the
 * index of names the same pages would be fetched again and again. For only the `first` few that index is the short way.
 */
export async function readProducts(storeId: string, first?: number): Promise<StockloomProduct[]> {
  const { clause, bindParams } = buildInventoryListFilterClause({ storeId });
  const order = first ? `p.name, p.id LIMIT ${first}` : '+p.name, p.id';
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ product: string }>(
      `SELECT json_array(p.id, p.name, p.sku, p.barcode, p.cost_cents, p.price_cents, p.low_stock_threshold, p.base_uom_id,
         COALESCE(base.abbreviation, base.name), p.image_url, p.image_thumbnail_url, p.image_path,
         (SELECT json_group_array(json_array(pus.uom_id, COALESCE(pus.display_name, gu.abbreviation, gu.name),
            pus.conversion_factor, pus.buy_cost_cents, pus.is_fractional, pus.display_order, pus.warehouse_enabled,
            COALESCE(pus.display_name, gu.name, gu.abbreviation), pus.allow_buying, pus.is_default_buy))
          FROM product_uom_stacks pus JOIN global_units gu ON gu.id = pus.uom_id
          WHERE pus.product_id = p.id AND pus.deleted_at IS NULL)) AS product
       FROM products p LEFT JOIN global_units base ON base.id = p.base_uom_id
       WHERE ${clause} ORDER BY ${order}`,
      bindParams,
    ),
  );
  return rows.map((row) => productOf(JSON.parse(row.product)));
}

export type ProductPicture = Pick<StockloomProduct, 'imageUrl' | 'imageThumbnailUrl' | 'imagePath'>;

export const readProductPicture = (productId: string): Promise<ProductPicture | null> =>
  withLocalDb((db) =>
    db.getFirstAsync<ProductPicture>(
      'SELECT image_url AS imageUrl, image_thumbnail_url AS imageThumbnailUrl, image_path AS imagePath FROM products WHERE id = ?',
      [productId],
    ),
  );

function productOf(row: ProductRow): StockloomProduct {
  const [id, name, sku, barcode, cost, price, threshold, baseId, baseLabel, imageUrl, imageThumbnailUrl, path, stack] =
    row;
  const base = baseId
    ? { id: baseId, label: labelOf(baseLabel), factor: 1, isFractional: false, buyCostGhs: costOf(cost) }
    : null;
  const [first = { id: 'unit', label: 'Unit', factor: 1 }, ...packs] = unitsOf(base, stack);
  return {
    id,
    name: name ?? '',
    sku: sku ?? '',
    barcode: barcode ?? '',
    unitCostGhs: (cost ?? 0) / 100,
    unitPriceGhs: (price ?? 0) / 100,
    reorderFloor: threshold ?? DEFAULT_LOW_STOCK_THRESHOLD,
    uoms: [first, ...packs],
    imageUrl,
    imageThumbnailUrl,
    imagePath: pendingLocalImagePath(path),
  };
}

function unitsOf(base: StockloomUom | null, stack: StackRow[]): StockloomUom[] {
  const units = base ? [base] : [];
  stack.sort((a, b) => (a[5] ?? 0) - (b[5] ?? 0) || (a[2] ?? 0) - (b[2] ?? 0));
  for (const [id, label, factor, cost, fractional, , inWarehouse, name, isBought, isUsual] of stack) {
    const listed = units.find((unit) => unit.id === id);
    const bought = isBought !== 0 && { buying: { name: name ?? 'Unit', isUsual: isUsual === 1, costCents: cost } };
    if (listed) {
      Object.assign(listed, bought);
      listed.buyCostGhs = costOf(cost) ?? listed.buyCostGhs;
      listed.isFractional ||= fractional === 1;
      if (inWarehouse === 0) listed.inWarehouse = false;
    } else {
      units.push({
        id,
        label: labelOf(label),
        factor: factor || 1,
        isFractional: fractional === 1,
        buyCostGhs: costOf(cost),
        ...(inWarehouse === 0 && { inWarehouse: false }),
        ...bought,
      });
    }
  }
  const costOfOne = units.find((unit) => unit.factor === 1)?.buyCostGhs;
  if (costOfOne) for (const unit of units) unit.buyCostGhs ??= Math.round(costOfOne * unit.factor * 100) / 100;
  return units;
}

function labelOf(stored: Text): string {
  const label = stored?.trim();
  return !label || label.toLowerCase() === 'pcs' ? 'Unit' : label;
}

const costOf = (cents: Figure): number | null => (cents !== null && cents > 0 ? Math.round(cents) / 100 : null);
