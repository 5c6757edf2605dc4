/*
 * Turns stock quantities into pack breakdowns and labels for a set of products. The units come
 * from the caller's map when it covers each product asked for, and otherwise from one local read
 * of all the ids. The returned functions share that one source and look up their product in it at
 * each call.
 */
import { useLocalData } from '@/components/data';
import {
  decomposeStock,
  formatMovementQuantityLabel,
  formatStockLong,
  formatStockShort,
  type PackagingUnit,
  stackRowsToPackagingUnits,
} from '@/lib/quantities/packaging';
import { getProductUomStacksLocal } from '@/services/catalog/units/unit-stacks';

type UnitsByProduct = ReadonlyMap<string, readonly PackagingUnit[]>;
type UnitId = string | null | undefined;

const UNIT_TABLES = ['product_uom_stacks', 'global_units', 'products'];

/** Quantities in the products' packs. Nothing is read when `unitsByProduct` has them all. */
export function usePackagingStacks(
  productIds: readonly string[],
  unitsByProduct?: UnitsByProduct,
  { refreshOnCatalogChange = false } = {},
) {
  // Empty and repeated ids go, and sorting makes the key below independent of their order: ['b',
  // 'a', 'b'] and ['a', 'b'] both end in 'a,b'.
  const ids = [...new Set(productIds.filter(Boolean))].sort();
  // An empty list counts as given, even without a map.
  const isGiven = ids.every((id) => unitsByProduct?.has(id));
  const key = isGiven ? null : `${refreshOnCatalogChange}:${ids}`;
  const read = useLocalData(key, refreshOnCatalogChange ? UNIT_TABLES : [], () => readUnits(ids));
  // One missing product sets the caller's map aside for all of them.
  const units = isGiven ? unitsByProduct : read.data;
  // A product without units, or one still being read, gets an empty list.
  const getUnits = (productId: string) => units?.get(productId) ?? [];
  return {
    loaded: isGiven || read.status !== 'loading',
    getUnits,
    breakdown: (id: string, qty: number, baseUomId?: UnitId) => decomposeStock(qty, getUnits(id), baseUomId),
    shortLabel: (id: string, qty: number, baseUomId?: UnitId) => formatStockShort(qty, getUnits(id), baseUomId),
    longLabel: (id: string, qty: number, baseUomId?: UnitId) => formatStockLong(qty, getUnits(id), baseUomId),
    movementLabel: (id: string, qty: number, baseUomId?: UnitId, options?: { signed?: boolean }) =>
      formatMovementQuantityLabel(qty, getUnits(id), baseUomId, options),
  };
}

async function readUnits(ids: readonly string[]): Promise<UnitsByProduct> {
  const stacks = await getProductUomStacksLocal(ids);
  return new Map([...stacks].map(([id, rows]) => [id, stackRowsToPackagingUnits(rows)]));
}
