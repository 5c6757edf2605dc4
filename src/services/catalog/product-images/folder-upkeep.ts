import { withLocalDb } from '@/db';
import { letProcessEnd } from '@/platform/app/let-process-end';
import { type ImageFile, imageFolder } from '@/platform/files/image-folder';
import { isUrlCacheFile } from './cache-files';

const MB = 1024 * 1024;
const FOLDER_LIMIT_BYTES = 100 * MB;
/** A trim goes well below the limit, or each further download would need another. */
const TRIM_FLOOR_BYTES = 80 * MB;
/** Pictures come in bursts: one trim serves them all. */
const TRIM_DELAY_MS = 30_000;

const listFiles = async () => (await imageFolder?.list()) ?? [];
const bytesOf = (files: readonly ImageFile[]) => files.reduce((total, { size }) => total + size, 0);

/** In bytes; null when it can't be measured. */
export const measureImageFolder = (): Promise<number | null> => listFiles().then(bytesOf, () => null);

/** A file that a product names is a photo taken here, and may exist nowhere else. */
async function withoutProductPhotos(files: readonly ImageFile[]): Promise<ImageFile[]> {
  const named = await withLocalDb((db) =>
    db.getAllAsync<{ image_path: string }>('SELECT image_path FROM product_images WHERE image_path IS NOT NULL'),
  );
  const paths = new Set(named.map((row) => row.image_path));
  return files.filter(({ path }) => !paths.has(path));
}

/** Deletes photos that no product names any more, and tells how many. */
export async function cleanupOrphanedFiles(): Promise<number> {
  try {
    const orphans = await withoutProductPhotos((await listFiles()).filter(({ name }) => !isUrlCacheFile(name)));
    for (const { name } of orphans) await imageFolder?.remove(name);
    console.info(`[productImageService] Cleaned up ${orphans.length} orphaned files`);
    return orphans.length;
  } catch (error) {
    console.warn('[productImageService] Failed to cleanup orphaned files:', error);
    return 0;
  }
}

/** Deletes the oldest files of a folder that has outgrown the limit, and tells how many. */
export async function runImageCacheLru(limitBytes: number): Promise<number> {
  try {
    const files = await listFiles();
    let total = bytesOf(files);
    if (total <= limitBytes) return 0;
    const oldestFirst = (await withoutProductPhotos(files)).sort((a, b) => a.modifiedAtMs - b.modifiedAtMs);
    let count = 0;
    for (const { name, size } of oldestFirst) {
      if (total <= Math.min(limitBytes, TRIM_FLOOR_BYTES)) break;
      await imageFolder?.remove(name);
      total -= size;
      count += 1;
    }
    console.info(`[productImageService] LRU trimmed ${count} files; ~${Math.round(total / MB)} MB remain`);
    return count;
  } catch (error) {
    console.warn('[productImageService] Failed to enforce image cache LRU:', error);
    return 0;
  }
}

export const enforceImageCacheLru = (): Promise<number> => runImageCacheLru(FOLDER_LIMIT_BYTES);

let isTrimScheduled = false;

export function scheduleImageCacheTrim(): void {
  if (isTrimScheduled) return;
  isTrimScheduled = true;
  const trim = () => {
    isTrimScheduled = false;
    void enforceImageCacheLru();
  };
  letProcessEnd(setTimeout(trim, TRIM_DELAY_MS));
}
