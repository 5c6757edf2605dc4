/*
 * Orders places by kind and keeps selections of them. A selection is a list of ids; labels and
 * single toggles go through `selectedStockLocations`, which sorts it and drops ids that match no
 * place.
 */
import type { PlaceKind, StockloomPlace } from './snapshot';

const PLACE_ORDER: readonly PlaceKind[] = ['floor', 'warehouse', 'agent_bag'];

type Places = readonly StockloomPlace[];
type Ids = readonly string[];

/**
 * Keeps the given order within a kind. A place whose type isn't in `PLACE_ORDER` is left out.
 */
export const orderedStockLocations = <Place extends { locationType: string }>(places: readonly Place[]): Place[] =>
  PLACE_ORDER.flatMap((kind) => places.filter((place) => place.locationType === kind));

export const filterWarehouseIdsForOutlet = (ids: Ids, allowedIds: Ids): string[] =>
  ids.filter((id) => allowedIds.includes(id));

/**
 * `isSuggestedStockName` recognises this ending, curly apostrophe included, so the two must change
 * together.
 */
export const suggestedRepStockName = (repName?: string | null): string =>
  repName?.trim() ? `${repName.trim()}’s Van Inventory` : 'Van Inventory';

/** Nobody typed it, so it follows whoever has the van. */
export const isSuggestedStockName = (name: string | null | undefined): boolean =>
  !name?.trim() || /(^|’s )Van Inventory$/.test(name.trim());

export const placeById = (places: Places, id: string | null | undefined): StockloomPlace | undefined =>
  places.find((place) => place.id === id);

export const selectedStockLocations = (places: Places, selectedIds: Ids): StockloomPlace[] =>
  orderedStockLocations(places).filter((place) => selectedIds.includes(place.id));

export function placeSelectionLabel(places: Places, selectedIds: Ids): string {
  const selected = selectedStockLocations(places, selectedIds);
  // Comes before the comparison of lengths, as without any places both are 0 and would read "All
  // warehouses".
  if (selected.length === 0) return 'None';
  if (selected.length === places.length) return 'All warehouses';
  return selected.length > 2 ? `${selected.length} warehouses` : selected.map(({ name }) => name).join(', ');
}

export function togglePlaceSelection(places: Places, selectedIds: Ids, placeId: string): string[] {
  const toggled = selectedIds.includes(placeId)
    ? selectedIds.filter((id) => id !== placeId)
    : [...selectedIds, placeId];
  // Rebuilt from the places, so the result doesn't depend on the order of the clicks.
  return selectedStockLocations(places, toggled).map(({ id }) => id);
}

/**
 * An empty list of places doesn't count as fully selected.
 */
export const areAllPlacesSelected = (places: Places, selectedIds: Ids): boolean =>
  places.length > 0 && places.every(({ id }) => selectedIds.includes(id));

export const toggleAllPlaceSelection = (places: Places, selectedIds: Ids): string[] =>
  areAllPlacesSelected(places, selectedIds) ? [] : orderedStockLocations(places).map(({ id }) => id);
