import { useServerData } from '@/components/data';
import { choosesPlace, type SellsFromPlaces } from '@/lib/staff/job-form';
import { buildSellsFromChoices, type SellsFromWarehouse } from '@/lib/stock/sells-from';
import { listMerchantWarehouses, type MerchantWarehouse } from '@/services/catalog/business-api-service';
import { listLocalAgentBagLocations } from '@/services/stock/agent-bag-service';
import { getFloorLocationId } from '@/services/stock/places';

/** The floor of an outlet whose data isn't on this device. The server takes no place at all for the same. */
export const FLOOR_ELSEWHERE = 'floor';

const warehouseInput = (place: MerchantWarehouse): SellsFromWarehouse => ({
  id: place.id,
  name: place.name,
  isActive: place.is_active,
  isSellable: place.is_sellable,
  unitCount: place.unit_count,
  assignedStoreIds: (place.assigned_stores ?? []).map(({ id }) => id).filter(Boolean),
});

async function readVans(storeId: string): Promise<SellsFromPlaces> {
  const vans = await listLocalAgentBagLocations(storeId);
  const choices = vans.map(({ id, name }) => ({
    id,
    label: name || 'Van Inventory',
    kind: 'warehouse' as const,
    selectable: true as const,
    subtitle: 'Van',
  }));
  return { choices, floorId: null, warehouses: [] };
}

async function readPlaces(storeId: string, merchantId: string | null, roleKey: string): Promise<SellsFromPlaces> {
  if (roleKey === 'agent') return readVans(storeId);
  const [floor, listed] = await Promise.all([
    roleKey === 'manager' ? getFloorLocationId(storeId) : null,
    merchantId ? listMerchantWarehouses(merchantId) : [],
  ]);
  const floorId = roleKey === 'manager' ? (floor ?? FLOOR_ELSEWHERE) : null;
  const warehouses = listed.map(warehouseInput);
  const choices = buildSellsFromChoices({ roleKey, outletId: storeId, floor: { id: floorId }, warehouses });
  return { choices, floorId, warehouses };
}

/** The places that somebody in this job can sell from; nothing is read for a job without a choice. */
export const useSellsFromPlaces = (storeId: string, merchantId: string | null, roleKey: string) =>
  useServerData(choosesPlace(roleKey) ? `sells-from:${storeId}:${merchantId}:${roleKey}` : null, () =>
    readPlaces(storeId, merchantId, roleKey),
  );
