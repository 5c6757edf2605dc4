import { withLocalDb } from '@/db';
import { ApiError } from '@/lib/api/api-error';
import { serverOrDevice } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import { firstCount, SKU_COUNT_KEYS, UNIT_COUNT_KEYS } from '@/lib/organisation/warehouse-stock';
import { filledText } from '@/lib/values/server-row';
import { listMerchantWarehouses, type StoreRef } from '@/services/catalog/business-api-service';
import { getWarehouses } from '@/services/stock/warehouses';

const IN_FLIGHT_KEYS = [
  'in_flight_count',
  'open_movement_count',
  'movement_count',
  'open_transfer_count',
  'transfer_count',
  'open_consignment_count',
  'consignment_count',
  'reservation_count',
] as const;

export interface LibraryWarehouse {
  id: string;
  name: string;
  merchant_id: string | null;
  code?: string;
  scope_tag?: string;
  address_line1?: string;
  is_default: boolean;
  is_sellable: boolean;
  /** Absent where nobody says: it counts as enabled. */
  is_active?: boolean;
  assigned_stores?: readonly StoreRef[];
  sku_count?: number;
  unit_count?: number;
  /** Transfers, deliveries and reservations that are still open. */
  in_flight_count?: number;
  linked_seller_count?: number;
  created_at: string;
}

interface WarehouseRecord {
  id: string;
  name: string;
  merchant_id?: string | null;
  is_default?: unknown;
  is_sellable?: unknown;
  is_active?: unknown;
  assigned_stores?: readonly StoreRef[];
}

/** From the server's record, the till's list, or this device's row. */
export function normalizeLibraryWarehouse(record: WarehouseRecord): LibraryWarehouse {
  const text = (key: string) => filledText(Reflect.get(record, key)) ?? undefined;
  return {
    id: record.id,
    name: record.name,
    merchant_id: record.merchant_id ?? null,
    code: text('code'),
    scope_tag: text('scope_tag'),
    address_line1: text('address_line1'),
    is_default: Boolean(record.is_default),
    is_sellable: Boolean(record.is_sellable),
    is_active: typeof record.is_active === 'boolean' ? record.is_active : undefined,
    assigned_stores: record.assigned_stores,
    sku_count: firstCount(record, [...SKU_COUNT_KEYS, 'stock_sku_count']),
    unit_count: firstCount(record, [...UNIT_COUNT_KEYS, 'stock_unit_count']),
    in_flight_count: firstCount(record, IN_FLIGHT_KEYS),
    linked_seller_count: firstCount(record, ['linked_seller_count']),
    created_at: text('created_at') ?? nowIso(),
  };
}

/** What only the server knows stays from the last time that it answered. */
const KEPT = ['is_active', 'sku_count', 'unit_count', 'in_flight_count', 'linked_seller_count'] as const;

export function mergeLibraryWarehouses(
  shown: readonly LibraryWarehouse[],
  loaded: readonly LibraryWarehouse[],
): LibraryWarehouse[] {
  const before = new Map(shown.map((warehouse) => [warehouse.id, warehouse]));
  return loaded.map((warehouse) => {
    const known = before.get(warehouse.id);
    const kept = KEPT.flatMap((key) => (warehouse[key] === undefined && known ? [[key, known[key]] as const] : []));
    return { ...warehouse, ...Object.fromEntries(kept) };
  });
}

const flagOf = (value: unknown) =>
  value === 0 || value === false ? false : value === 1 || value === true || undefined;

async function readOnDevice(merchantId: string): Promise<WarehouseRecord[]> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<WarehouseRecord>(
      `SELECT id, merchant_id, code, name, is_sellable, is_default, is_active, created_at FROM inventory_locations
       WHERE merchant_id = ? AND location_type = 'warehouse' AND deleted_at IS NULL ORDER BY is_default DESC, name`,
      [merchantId],
    ),
  );
  return rows.map((row) => ({ ...row, is_active: flagOf(row.is_active) }));
}

export interface WarehouseLibrary {
  warehouses: LibraryWarehouse[];
  /** The server didn't answer: these are those that the open outlet or this device knows of. */
  isPartial: boolean;
}

/**
 * Fails when nobody knows any: an organisation whose list can't be read isn't one without warehouses. `later` gets the
 * whole list when it comes after this device's.
 */
export function loadWarehouseLibrary(
  merchantId: string,
  later?: (library: WarehouseLibrary) => void,
): Promise<WarehouseLibrary> {
  const libraryOf = (found: readonly WarehouseRecord[], isPartial: boolean): WarehouseLibrary => ({
    warehouses: found.map(normalizeLibraryWarehouse),
    isPartial,
  });
  const readKnown = async (failure: unknown) => {
    // A server that is silent about one list is so about the other.
    const listed = failure instanceof ApiError && failure.statusCode ? await listOfOutlet(merchantId) : [];
    const found = listed.length > 0 ? listed : await readOnDevice(merchantId);
    return found.length > 0 ? libraryOf(found, true) : null;
  };
  const whole = listMerchantWarehouses(merchantId).then((warehouses) => libraryOf(warehouses, false));
  return serverOrDevice(whole, readKnown, later);
}

const listOfOutlet = async (merchantId: string) => {
  const warehouses = await getWarehouses({ suppressPermissionDenied: true }).catch(() => []);
  return warehouses.filter((warehouse) => !warehouse.merchant_id || warehouse.merchant_id === merchantId);
};
