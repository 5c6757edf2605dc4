import { appendImageKitGridThumbTransform } from '@/lib/catalog/product-images';
import type { MerchandisingPhotoTile } from './activity-reports';
import { isoDateOf, shiftIsoDate } from './goal-inputs';

// The words and filters of the shelf photos that reps took.

export const SHELF_PHOTOS_EMPTY_COPY = 'No shelf photos here';
export const SHELF_PHOTOS_EMPTY_HINT = 'Photos that Sales Reps take while merchandising show here.';
export const SHELF_PHOTOS_SALES_REP_LABEL = 'Sales Rep';
export const SHELF_PHOTOS_STOP_LABEL = 'Stop';

const STOP_DAYS = 90;

/** The days of which a stop's page shows photos, and the gallery behind it too. */
export function stopPhotoDays() {
  const end = isoDateOf();
  return { start: shiftIsoDate(end, -STOP_DAYS), end };
}

/** As large as a tile: the photo itself may have 400 KB. */
export const smallPhotoUrl = ({ photoUrl }: Pick<MerchandisingPhotoTile, 'photoUrl'>): string =>
  appendImageKitGridThumbTransform(photoUrl) ?? photoUrl;

export interface ShelfPhotoFilterOption {
  id: string;
  label: string;
}

/** Each rep or stop once, named as in their first photo. */
export function uniqueShelfPhotoFilterOptions(
  tiles: readonly MerchandisingPhotoTile[],
  key: 'agentId' | 'customerId',
): ShelfPhotoFilterOption[] {
  const options = new Map<string, string>();
  for (const tile of tiles) {
    const id = tile[key];
    if (!id || options.has(id)) continue;
    const name = (key === 'agentId' ? tile.agentName : tile.customerName).trim();
    options.set(id, name || (key === 'agentId' ? 'Sales Rep' : 'Stop'));
  }
  return [...options].map(([id, label]) => ({ id, label }));
}

export const shelfPhotosGridColumns = (windowWidth: number): number => (windowWidth < 600 ? 2 : 3);

export const shelfPhotosTileKey = ({ photoId, activityId, photoIndex }: MerchandisingPhotoTile): string =>
  photoId || `${activityId}:${photoIndex}`;

export const shelfPhotosCaption = ({ customerName }: MerchandisingPhotoTile): string => customerName || 'Stop';

/** The day first: on a phone the line is cut. */
export const shelfPhotosMetaLine = ({ agentName, recordedAt, businessDate }: MerchandisingPhotoTile): string =>
  [recordedAt || businessDate, agentName.trim() || 'Sales Rep'].filter(Boolean).join(' · ');
