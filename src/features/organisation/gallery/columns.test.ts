/*
 * Checks how a stored column count is read back in both layouts: nothing stored or no number gives
 * the default, 10 is cut to 3 when narrow, 0 is raised to the minimum.
 */
import { expect, it } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import { GALLERY_COLUMNS_STORAGE_KEY, loadGalleryColumns } from './columns';

it.each([
  [null, 10, 2],
  ['10', 10, 3],
  ['0', 2, 1],
  ['', 2, 1],
  ['many', 10, 2],
])('with %j kept, the grid has %i columns on a wide window and %i on a narrow one', async (kept, wide, narrow) => {
  if (kept === null) await keyValueStore.removeItem(GALLERY_COLUMNS_STORAGE_KEY);
  else await keyValueStore.setItem(GALLERY_COLUMNS_STORAGE_KEY, kept);
  expect([await loadGalleryColumns(true), await loadGalleryColumns(false)]).toEqual([wide, narrow]);
});
