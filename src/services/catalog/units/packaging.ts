import { PRODUCTS_A_SLICE, readSlice } from '@/db/read-slices';
import { chunkList } from '@/db/sql-helpers';
import {
  type LooseUnit,
  looseUnitOf,
  type PackagingUnit,
  stackRowsToPackagingUnits,
  type UnitStackRow,
} from '@/lib/quantities';

/**
 * The packs in which these products are counted, for a whole catalogue at once. Thousands of products are packed in a few
 * dozen ways, and each way is read once: row by row this took as long as the catalogue itself.
 */
export async function getPackagingByProductLocal(
  productIds: readonly string[],
): Promise<Map<string, readonly PackagingUnit[]>> {
  const byProduct = new Map<string, readonly PackagingUnit[]>();
  // In the order of the index, so that a slice keeps to its own pages.
  for (const slice of chunkList([...productIds].sort(), PRODUCTS_A_SLICE)) {
    for (const way of await readWays(slice)) {
      const rows: UnitStackRow[] = JSON.parse(way.stack);
      const ids: string[] = JSON.parse(way.products);
      const units = stackRowsToPackagingUnits(rows);
      for (const id of ids) byProduct.set(id, units);
    }
  }
  return byProduct;
}

/** For a long list of figures: the units of only those that may have to be told in parts. */
export function getUnitsOfParts(
  figures: Iterable<readonly [productId: string, quantity: number | null]>,
): Promise<Map<string, readonly PackagingUnit[]>> {
  const ids = [...figures].flatMap(([id, quantity]) => (Number.isInteger(quantity ?? 0) ? [] : id));
  return getPackagingByProductLocal([...new Set(ids)]);
}

/** Never fails: without its units, a product is counted as it is stocked. */
export const getPackagingToCountIn = (productIds: readonly string[]) =>
  getPackagingByProductLocal(productIds).catch((error) => {
    console.warn('[Units] Could not read in what products are counted', error);
    return new Map<string, readonly PackagingUnit[]>();
  });

/** Of those whose stock unit is broken down. */
export async function getLooseUnitsLocal(productIds: readonly string[]): Promise<Map<string, LooseUnit>> {
  const packs = await getPackagingToCountIn(productIds);
  return new Map(
    [...packs].flatMap(([id, units]) => {
      const loose = looseUnitOf(units);
      return loose ? [[id, loose] as const] : [];
    }),
  );
}

const readWays = (productIds: readonly string[]) =>
  readSlice((db) =>
    db.getAllAsync<{ stack: string; products: string }>(
      `SELECT stack, json_group_array(product_id) AS products FROM (
         SELECT pus.product_id, json_group_array(json_object('uom_id', pus.uom_id, 'conversion_factor', pus.conversion_factor,
           'display_name', pus.display_name, 'uom_name', gu.name, 'uom_abbr', gu.abbreviation,
           'allow_buying', json(IIF(pus.allow_buying = 1, 'true', 'false')),
           'is_fractional', json(IIF(pus.is_fractional = 1, 'true', 'false')))) AS stack
         FROM product_uom_stacks pus JOIN global_units gu ON gu.id = pus.uom_id
         WHERE pus.product_id IN (SELECT value FROM json_each(?)) AND pus.deleted_at IS NULL GROUP BY pus.product_id
       ) GROUP BY stack`,
      [JSON.stringify(productIds)],
    ),
  );
