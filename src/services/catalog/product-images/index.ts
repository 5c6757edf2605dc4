// Product pictures on this device, so that a till shows them without a network. Nothing here fails for its caller: a
// missing picture is drawn as the product's initials. Adding and removing photos is in `images.ts` and
// `upload-queue.ts`, which the first screen doesn't load.

export { resolveNativeProductImageUri } from './cache';
export { measureCdnCacheFromWindow } from './cdn-cache-size';
export { registerVisibleImage } from './download-queue';
export { cleanupOrphanedFiles, enforceImageCacheLru, measureImageFolder } from './folder-upkeep';
export { prefetchStoreProductThumbnails } from './prefetch';
