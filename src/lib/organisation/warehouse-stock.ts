import { formatGroupedQuantity } from '@/lib/quantities/base';

// What stands against closing a warehouse, and the figures it is told by.

export const LAST_ENABLED_WAREHOUSE_REASON = 'At least one warehouse must stay enabled.';
export const LAST_REMAINING_WAREHOUSE_REASON = 'At least one warehouse must remain.';

/** Servers name one count differently: the first that holds a number, also 0, is taken. */
export function firstCount(record: object, keys: readonly string[]): number | undefined {
  for (const key of keys) {
    const value: unknown = Object.hasOwn(record, key) ? Reflect.get(record, key) : null;
    if (value === null || value === undefined || String(value).trim() === '') continue;
    const count = Number(value);
    if (Number.isFinite(count)) return count;
  }
  return undefined;
}

export const SKU_COUNT_KEYS = ['sku_count', 'on_hand_sku_count', 'skuCount'] as const;
export const UNIT_COUNT_KEYS = ['unit_count', 'on_hand_unit_count', 'unitCount'] as const;

const amount = (count: number, one: string, many: string) =>
  `${formatGroupedQuantity(count)} ${count === 1 ? one : many}`;

export function whatDisablingStops(warehouse: object): string {
  // Whoever means to clear it has to do that first.
  const held = firstCount(warehouse, SKU_COUNT_KEYS) ? ' The goods in it can’t be moved or counted until then.' : '';
  return `It stays in this library. Receiving, transfers in, and new outlet links skip it until you enable it again.${held}`;
}

/** Null when it is empty, nothing is on its way, and nobody sells from it. */
export function warehouseStockDeleteReason(warehouse: object): string | null {
  const count = (...keys: string[]) => firstCount(warehouse, keys) ?? 0;
  const skus = count(...SKU_COUNT_KEYS);
  const units = count(...UNIT_COUNT_KEYS);
  const movements = [
    count('open_transfer_count'),
    count('open_consignment_count'),
    count('reservation_count', 'in_flight_count', 'open_movement_count'),
  ];
  const isMoving = movements.some((open) => open > 0);
  const hasSellers = count('linked_seller_count') > 0;
  if (skus <= 0 && units <= 0 && !isMoving)
    return hasSellers ? 'Move sellers off this warehouse before deleting it.' : null;
  if (hasSellers) return 'Empty this warehouse and move sellers off it before deleting it.';
  const details = [
    skus > 0 && amount(skus, 'SKU', 'SKUs'),
    units > 0 && amount(units, 'unit on hand', 'units on hand'),
    isMoving && 'open movements',
  ].filter(Boolean);
  return `Empty this warehouse before deleting it (${details.join(', ')}).`;
}

interface Rules {
  toggleBlockReason?: string;
  deleteBlockReason?: string;
}

/** An organisation keeps one warehouse, and one that is enabled. Whoever is switched off can always be switched on. */
export function warehouseLibraryRules<Warehouse extends { id: string; is_active?: boolean }>(
  warehouses: readonly Warehouse[],
): Map<string, Rules> {
  const isEnabled = ({ is_active }: Warehouse) => is_active !== false;
  const isLastEnabled = warehouses.filter(isEnabled).length <= 1;
  return new Map(
    warehouses.map((warehouse) => {
      const reasons = [
        warehouses.length <= 1 && LAST_REMAINING_WAREHOUSE_REASON,
        warehouseStockDeleteReason(warehouse),
      ];
      return [
        warehouse.id,
        {
          toggleBlockReason: isLastEnabled && isEnabled(warehouse) ? LAST_ENABLED_WAREHOUSE_REASON : undefined,
          deleteBlockReason: reasons.filter(Boolean).join(' ') || undefined,
        },
      ];
    }),
  );
}
