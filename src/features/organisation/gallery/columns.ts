import { keyValueStore } from '@/platform/storage/key-value';

export const GALLERY_COLUMNS_STORAGE_KEY = 'product-media-gallery-columns';

const RANGES = {
  wide: { min: 2, max: 12, default: 10 },
  narrow: { min: 1, max: 3, default: 2 },
};

export const galleryColumnRange = (wide: boolean) => RANGES[wide ? 'wide' : 'narrow'];

export function clampGalleryColumns(columns: number, wide: boolean): number {
  const range = galleryColumnRange(wide);
  return Number.isFinite(columns) ? Math.min(range.max, Math.max(range.min, Math.round(columns))) : range.default;
}

/** One choice for both layouts, each of which holds it within what it has room for. */
export async function loadGalleryColumns(wide: boolean): Promise<number> {
  const stored = await keyValueStore.getItem(GALLERY_COLUMNS_STORAGE_KEY).catch(() => null);
  return stored === null ? galleryColumnRange(wide).default : clampGalleryColumns(Number(stored), wide);
}

export async function saveGalleryColumns(columns: number): Promise<void> {
  await keyValueStore.setItem(GALLERY_COLUMNS_STORAGE_KEY, String(columns)).catch(() => {
    // The next visit begins with the usual number.
  });
}
