// How a browser keeps the answers of the image server. The service worker is built with this file: it imports nothing.

export const CDN_CACHE_NAME = 'vesk-pos-cdn-v1';
export const CDN_CACHE_MAX_ENTRIES = 400;

export const isImageKitHost = (host: string): boolean => host.toLowerCase().includes('imagekit');

export function isImageKitUrl(address: string): boolean {
  try {
    return isImageKitHost(new URL(address).hostname);
  } catch {
    return isImageKitHost(address);
  }
}

/**
 * An opaque answer may be an error, and counts for megabytes of the quota. A page is a network's own sign-in. Identity
 * papers say that nobody may keep them.
 */
export function shouldCacheCdnResponse({ status, type, headers }: Pick<Response, 'status' | 'type' | 'headers'>) {
  const isPage = (headers.get('content-type') ?? '').toLowerCase().includes('text/html');
  const isPrivate = (headers.get('cache-control') ?? '').toLowerCase().includes('no-store');
  return status === 200 && (type === 'cors' || type === 'basic') && !isPage && !isPrivate;
}

/** A cache lists its oldest entries first. */
export function cdnKeysToEvict<Key>(keys: readonly Key[], max = CDN_CACHE_MAX_ENTRIES): Key[] {
  return keys.slice(0, Math.max(0, keys.length - max));
}
