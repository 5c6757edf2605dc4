/*
 * Adds up the body sizes of what the browser's Cache Storage keeps under one cache name; a browser
 * without that API, or any failure on the way, ends in the same not-measurable result instead of
 * an error.
 */
import { CDN_CACHE_NAME } from '@/lib/catalog/cdn-cache';

interface CacheSize {
  bytes: number | null;
  entries: number;
  measurable: boolean;
}

const NOT_MEASURABLE: CacheSize = { bytes: null, entries: 0, measurable: false };

/** What the browser keeps of the image server's answers. */
export async function measureCdnCacheFromWindow(): Promise<CacheSize> {
  try {
    return typeof caches === 'undefined' ? NOT_MEASURABLE : await measureCdnCache(caches);
  } catch {
    return NOT_MEASURABLE;
  }
}

async function measureCdnCache(storage: CacheStorage): Promise<CacheSize> {
  // Opening would make it.
  if (!(await storage.has(CDN_CACHE_NAME))) return { bytes: 0, entries: 0, measurable: true };
  const cache = await storage.open(CDN_CACHE_NAME);
  const keys = await cache.keys();
  // Null means that no size is known yet. Bodies of 10, unreadable and 5 give 15, all unreadable
  // gives null, and an empty cache gives 0.
  let bytes = keys.length === 0 ? 0 : null;
  for (const key of keys) {
    const size = await bodySize(await cache.match(key));
    if (size !== null) bytes = (bytes ?? 0) + size;
  }
  return { bytes, entries: keys.length, measurable: bytes !== null };
}

async function bodySize(response: Response | undefined): Promise<number | null> {
  // An opaque answer hides its body from scripts, so its blob would count as 0 bytes.
  if (!response || response.type === 'opaque') return null;
  return response.blob().then(
    ({ size }) => size,
    () => null,
  );
}
