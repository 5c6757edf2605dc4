import { useServerData } from '@/components/data';
import { choosesPlace, type SellsFromPlaces } from '@/lib/staff/job-form';
import { buildSellsFromChoices, type SellsFromWarehouse } from '@/lib/stock/sells-from';
import { listMerchantWarehouses, type MerchantWarehouse } from '@/services/catalog/business-api-service';
import { listLocalAgentBagLocations } from '@/services/stock/agent-bag-service';
import { getFloorLocationId, getLocalAgentBagLocationId } from '@/services/stock/places';

/** The floor of an outlet whose data isn't on this device. The server takes no place at all for the same. */
export const FLOOR_ELSEWHERE = 'floor';

interface Asked {
  storeId: string;
  merchantId: string | null;
  roleKey: string;
  /** Whose job it is. */
  userId: string;
}

const warehouseInput = (place: MerchantWarehouse): SellsFromWarehouse => ({
  id: place.id,
  name: place.name,
  isActive: place.is_active,
  isSellable: place.is_sellable,
  unitCount: place.unit_count,
  assignedStoreIds: (place.assigned_stores ?? []).map(({ id }) => id).filter(Boolean),
});

/** Only their own: a sale never takes the goods of a colleague's van. */
async function readVans(storeId: string, userId: string): Promise<SellsFromPlaces> {
  const [all, ownId] = await Promise.all([
    listLocalAgentBagLocations(storeId),
    getLocalAgentBagLocationId(storeId, userId),
  ]);
  const vans = all.filter(({ id }) => id === ownId);
  const choices = vans.map(({ id, name }) => ({
    id,
    label: name || 'Van Inventory',
    kind: 'warehouse' as const,
    selectable: true as const,
    subtitle: 'Van',
  }));
  return { choices, floorId: null, warehouses: [] };
}

async function readPlaces({ storeId, merchantId, roleKey, userId }: Asked): Promise<SellsFromPlaces> {
  if (roleKey === 'agent') return readVans(storeId, userId);
  const [floor, listed] = await Promise.all([
    roleKey === 'manager' ? getFloorLocationId(storeId) : null,
    merchantId ? listMerchantWarehouses(merchantId) : [],
  ]);
  const floorId = roleKey === 'manager' ? (floor ?? FLOOR_ELSEWHERE) : null;
  const warehouses = listed.map(warehouseInput);
  const choices = buildSellsFromChoices({ roleKey, outletId: storeId, floor: { id: floorId }, warehouses });
  return { choices, floorId, warehouses };
}

/** The places that this person can sell from in this job; nothing is read for a job without a choice. */
export const useSellsFromPlaces = (asked: Asked) => {
  const { storeId, merchantId, roleKey, userId } = asked;
  const key = `sells-from:${storeId}:${merchantId}:${roleKey}:${userId}`;
  return useServerData(choosesPlace(roleKey) ? key : null, () => readPlaces(asked));
};
