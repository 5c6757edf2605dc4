import type { StockloomPlace } from '@/lib/stock/workspace';

export const OPENING_TITLE = 'Opening Stock';
export const OPENING_HINT =
  'Starting qty once per Floor or warehouse. If that place already has stock, use Physical Count.';
export const ALL_OPENED_NOTE =
  'This product already has stock or a stock record on every Floor and warehouse. Use Physical Count to correct qty.';

export const openingPlaceLabel = (place: StockloomPlace | undefined): string =>
  place ? place.name + (place.isSellable ? ' · Sellable' : '') : 'Warehouse';

export const openingRemainingLabel = (places: readonly StockloomPlace[]): string =>
  places.map(({ name }) => name).join(' · ') || 'No Floor or warehouse left to open · use Physical Count';

export const openingAlreadyOnHandLabel = (entries: readonly string[]): string =>
  entries.length > 0 ? `${entries.join(' · ')} already on hand · Physical Count to correct` : '';
