// The place whose stock a member's sales take.

export const SHOP_FLOOR_CHOICE_LABEL = 'Shop floor';
export const SHOP_FLOOR_SUBTITLE = 'Floor';
export const STOREKEEPER_NO_WAREHOUSE_COPY = 'No warehouse is assigned to this outlet.';
export const SHARED_WAREHOUSE_SELL_REASON = 'Linked to more than one outlet, so selling stays off.';
export const PICK_WAREHOUSE_SELL_REASON = 'Pick a warehouse first.';
export const SELLING_FROM_SHOP_FLOOR = 'Selling from Shop floor';

type Id = string | null | undefined;

export interface SellsFromWarehouse {
  id: string;
  name: string;
  isActive?: boolean | null;
  isSellable?: boolean | null;
  unitCount?: number | null;
  assignedStoreIds: readonly string[];
}

export interface SellsFromChoice {
  id: string;
  label: string;
  kind: 'floor' | 'warehouse';
  selectable: true;
  subtitle: string;
}

/**
 * Only an explicit false makes a warehouse inactive; a missing or null isActive counts as active.
 * Without an outlet the list is empty.
 */
export const outletAssignedWarehouses = (
  warehouses: readonly SellsFromWarehouse[],
  outletId: Id,
): SellsFromWarehouse[] =>
  outletId
    ? warehouses.filter((place) => place.id && place.isActive !== false && place.assignedStoreIds.includes(outletId))
    : [];

/** A storekeeper may sell only from a warehouse that serves one outlet alone. */
export const storekeeperSellSwitchEnabled = (chosen?: SellsFromWarehouse | null): boolean =>
  chosen?.assignedStoreIds.length === 1;

/**
 * Null means that the switch may be used. The missing choice is tested first, since
 * storekeeperSellSwitchEnabled answers false for that as well.
 */
export function storekeeperSellSwitchReason(chosen?: SellsFromWarehouse | null): string | null {
  if (!chosen) return PICK_WAREHOUSE_SELL_REASON;
  return storekeeperSellSwitchEnabled(chosen) ? null : SHARED_WAREHOUSE_SELL_REASON;
}

export function warehouseChoiceSubtitle(warehouse: SellsFromWarehouse): string {
  // An unknown count becomes NaN, which the finite test below turns into no count at all, whereas
  // a real 0 still shows "0 units". Rounding comes before the plural is chosen, so 0.6 reads "1
  // unit".
  const count = Math.round(warehouse.unitCount ?? Number.NaN);
  const held = Number.isFinite(count) ? `${count} ${count === 1 ? 'unit' : 'units'} · ` : '';
  // Comes before the selling state, because a shared warehouse stays closed to a storekeeper
  // whatever isSellable says.
  if (!storekeeperSellSwitchEnabled(warehouse)) return `${held}Shared`;
  // Unlike isActive, this must be exactly true: a missing value reads "Selling off".
  return `${held}${warehouse.isSellable === true ? 'Can sell' : 'Selling off'}`;
}

/** Only managers and storekeepers have a choice. */
export function buildSellsFromChoices(job: {
  roleKey: string;
  outletId: Id;
  floor?: { id?: Id } | null;
  warehouses: readonly SellsFromWarehouse[];
}): SellsFromChoice[] {
  if (job.roleKey !== 'manager' && job.roleKey !== 'storekeeper') return [];
  const warehouses = outletAssignedWarehouses(job.warehouses, job.outletId).map(
    (place): SellsFromChoice => ({
      id: place.id,
      label: place.name,
      kind: 'warehouse',
      selectable: true,
      subtitle: warehouseChoiceSubtitle(place),
    }),
  );
  // A storekeeper never gets the floor. A manager gets it first in the list, provided that it has
  // an ID.
  const floorId = job.roleKey === 'manager' ? job.floor?.id : null;
  if (!floorId) return warehouses;
  return [
    { id: floorId, label: SHOP_FLOOR_CHOICE_LABEL, kind: 'floor', selectable: true, subtitle: SHOP_FLOOR_SUBTITLE },
    ...warehouses,
  ];
}

export function sellsFromDraftChanged(draft: {
  roleKey: string;
  locationId?: Id;
  initialLocationId?: Id;
  canSell: boolean;
  initialCanSell: boolean;
}): boolean {
  // Null, undefined and an empty string all mean no location, so going from one to another is no
  // change.
  if ((draft.locationId || null) !== (draft.initialLocationId || null)) return true;
  // The selling switch matters for storekeepers only; for other roles a difference in it is
  // ignored.
  return draft.roleKey === 'storekeeper' && draft.canSell !== draft.initialCanSell;
}

/**
 * Roles that sell from the shop floor as long as no location is set. The element type is unknown
 * so that `includes` accepts a null or undefined role.
 */
const ON_THE_FLOOR_BY_DEFAULT: readonly unknown[] = ['cashier', 'supervisor', 'owner', 'manager'];

export function storefrontSellingFromLabel(member: {
  role?: Id;
  locationId?: Id;
  locationType?: Id;
  locationName?: Id;
}): string | null {
  const { role, locationId, locationType } = member;
  // Must precede the floor test: a storekeeper without a location gets no label, even if the type
  // says floor.
  if (role === 'team_member' || (role === 'storekeeper' && !locationId)) return null;
  if (locationType === 'floor') return SELLING_FROM_SHOP_FLOOR;
  if (locationType !== 'warehouse' && locationType !== 'agent_bag') {
    // A location of some other type, such as "isolation", gives no label even to a manager. The
    // default by role applies only where there is no location ID.
    return !locationId && ON_THE_FLOOR_BY_DEFAULT.includes(role) ? SELLING_FROM_SHOP_FLOOR : null;
  }
  // A blank name gives null rather than a sentence that breaks off after "from".
  const name = member.locationName?.trim();
  return name ? `Selling from ${name}` : null;
}
