/*
 * Describes whose stock is shown as a tagged union, and derives from it the options to pick from,
 * a key for comparing, a label and the way an adjustment or transfer goes. An option is a scope
 * with a label added, so both can be compared by the same key. A single van and a warehouse share
 * the kind "warehouse" and differ only by their location id.
 */
import type { TransferEnds } from '../inventory-paths';
/** Whose stock the inventory grid shows. One van is picked like a warehouse; "field_stock" is all vans together. */
export type InventoryScope =
  { kind: 'all' } | { kind: 'floor' } | { kind: 'field_stock' } | { kind: 'warehouse'; locationId: string };

export type InventoryLocationOption = InventoryScope & { label: string; tag?: string };

interface NamedPlace {
  id: string;
  name: string;
  scope_tag?: string | null;
}

const KIND_LABELS = { all: 'All', floor: 'Floor', field_stock: 'Van Inventory' } as const;

const kindOption = (kind: keyof typeof KIND_LABELS): InventoryLocationOption => ({ kind, label: KIND_LABELS[kind] });

const placeOption = ({ id, name, scope_tag }: NamedPlace): InventoryLocationOption => ({
  kind: 'warehouse',
  locationId: id,
  label: name,
  tag: scope_tag || undefined,
});

/**
 * The order is all, floor, the vans together, each van, then the warehouses. Without vans the
 * entry for all of them is left out too.
 */
export function locationOptionsFromPlaces(places: {
  warehouses: readonly NamedPlace[];
  fieldStock?: readonly NamedPlace[];
}): InventoryLocationOption[] {
  const { warehouses, fieldStock = [] } = places;
  const vans = fieldStock.length > 0 ? [kindOption('field_stock'), ...fieldStock.map(placeOption)] : [];
  return [kindOption('all'), kindOption('floor'), ...vans, ...warehouses.map(placeOption)];
}

/**
 * Builds a new object so that the label and tag don't travel along with the scope.
 */
export const locationOptionValue = (option: InventoryLocationOption): InventoryScope =>
  option.kind === 'warehouse' ? { kind: 'warehouse', locationId: option.locationId } : { kind: option.kind };

/**
 * The prefix keeps a location whose id happened to be "floor" apart from the floor itself.
 */
export const inventoryScopeKey = (scope: InventoryScope): string =>
  scope.kind === 'warehouse' ? `warehouse:${scope.locationId}` : scope.kind;

export const inventoryScopesEqual = (a: InventoryScope, b: InventoryScope): boolean =>
  inventoryScopeKey(a) === inventoryScopeKey(b);

/** A place that the person may no longer see gives way to all of them. */
export function normalizeInventoryScope(
  scope: InventoryScope,
  accessibleWarehouseIds: readonly string[],
  fieldStockIds: readonly string[] = [],
): InventoryScope {
  if (scope.kind === 'field_stock' && fieldStockIds.length === 0) return { kind: 'all' };
  if (scope.kind !== 'warehouse') return scope;
  // Van ids are searched as well, because a single van is picked as a "warehouse". The kinds "all"
  // and "floor" have passed unchecked by now.
  return [...accessibleWarehouseIds, ...fieldStockIds].includes(scope.locationId) ? scope : { kind: 'all' };
}

/**
 * A location that isn't among the options is labelled "All", which is also where
 * normalizeInventoryScope sends a place out of reach.
 */
export function locationScopeLabel(scope: InventoryScope, options: readonly InventoryLocationOption[]): string {
  if (scope.kind !== 'warehouse') return KIND_LABELS[scope.kind];
  return options.find((option) => inventoryScopesEqual(option, scope))?.label ?? KIND_LABELS.all;
}

export type InventoryAdjustIntent =
  | { kind: 'warehouse-online'; productId: string; locationId: string }
  | { kind: 'floor-outbox'; productId: string; href: string };

/** Only the floor's stock is changed without the server. */
export function resolveInventoryAdjustIntent(scope: InventoryScope, productId: string): InventoryAdjustIntent {
  // Needs a single location. The other kinds, "all" and "field_stock" among them, lead to the
  // floor's form.
  if (scope.kind === 'warehouse') return { kind: 'warehouse-online', productId, locationId: scope.locationId };
  return { kind: 'floor-outbox', productId, href: `/inventory-adjust?productId=${encodeURIComponent(productId)}` };
}

/** Goods leave the place that one looks at. */
export const transferEndsOf = (scope: InventoryScope): TransferEnds =>
  scope.kind === 'warehouse' ? { fromPlaceId: scope.locationId } : {};
