import { runFetchWithAbortTimeout } from '@/lib/async/abort';
import { isRemoteImageAddress } from '@/lib/catalog/product-images';
import { type ImageFolder, imageFolder } from '@/platform/files/image-folder';
import { readFile } from '@/services/api/read-file';
import { urlCacheFileName } from './cache-files';
import { type DownloadPriority, enqueueImageDownload, isImageVisible } from './download-queue';
import { scheduleImageCacheTrim } from './folder-upkeep';

/** A download that hangs would hold its place in the queue for good. */
const DOWNLOAD_TIMEOUT_MS = 30_000;

const inFlight = new Map<string, Promise<string | null>>();

/** The file of a picture that is here already. Never downloads. */
export async function resolveCachedImageUri(address: string): Promise<string | null> {
  if (!imageFolder || !isRemoteImageAddress(address)) return null;
  try {
    return await imageFolder.find(await urlCacheFileName(address.trim()));
  } catch (error) {
    console.warn('[productImageService] resolveCachedImageUri failed:', error);
    return null;
  }
}

/** The picture's file, downloaded when it isn't here. Null when it can't be had. */
export async function ensureCachedImage(
  remote: string,
  { priority }: { priority?: DownloadPriority } = {},
): Promise<string | null> {
  const folder = imageFolder;
  if (!folder || !isRemoteImageAddress(remote)) return null;
  const address = remote.trim();
  const known = (await resolveCachedImageUri(address)) ?? inFlight.get(address);
  if (known) return known;
  const download = enqueueImageDownload(address, priority ?? (isImageVisible(address) ? 'visible' : 'prefetch'), () =>
    downloadRemoteImageToCache(folder, address),
  ).finally(() => inFlight.delete(address));
  inFlight.set(address, download);
  return download;
}

async function downloadRemoteImageToCache(folder: ImageFolder, address: string): Promise<string | null> {
  try {
    const content = await fetchPicture(address);
    if (!content?.length) return null;
    const path = await folder.write(await urlCacheFileName(address), content);
    scheduleImageCacheTrim();
    return path;
  } catch (error) {
    console.warn('[productImageService] ensureCachedImage failed:', error);
    return null;
  }
}

function fetchPicture(address: string): Promise<Uint8Array | null> {
  return runFetchWithAbortTimeout(DOWNLOAD_TIMEOUT_MS, null, 'The picture took too long.', async (signal) => {
    const response = await fetch(address, { signal });
    if (response.status !== 200) {
      console.warn('[productImageService] CDN cache download non-200:', response.status, address);
      return null;
    }
    // Kept as the picture, a network's own sign-in page would never be replaced by it.
    if (/text\/html/i.test(response.headers.get('content-type') ?? '')) throw new Error(`${address} is a web page.`);
    return readFile(response, signal);
  });
}

/** The file for an image view on the device: its own photo, else the thumbnail, else the full picture. */
export async function resolveNativeProductImageUri(sources: {
  localPath?: string | null;
  thumbnailUrl?: string | null;
  imageUrl?: string | null;
}): Promise<string | null> {
  if (sources.localPath) return sources.localPath;
  for (const address of new Set([sources.thumbnailUrl, sources.imageUrl])) {
    const path = address ? await ensureCachedImage(address, { priority: 'visible' }) : null;
    if (path) return path;
  }
  return null;
}
