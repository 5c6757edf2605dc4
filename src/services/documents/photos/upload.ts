import { secureStorage } from '@/lib/access/secure-storage';
import { DEFAULT_TARGET_MAX_FILE_SIZE_KB } from '@/lib/catalog/photo-compression';
import { isOnline } from '@/lib/network';
import { photoFiles } from '@/platform/files/photo-files';
import { ApiError, apiClient, ofOutlet } from '@/services/api';
import { ensureFileUri, getImageSizeBytes, optimiseImageAsset } from './prepare';

export interface UploadedImage {
  path: string;
  fileId: string;
  url: string;
  thumbnailUrl?: string;
}

/** A photo over a slow mobile connection. */
export const UPLOAD_TIMEOUT_MS = 120_000;

/** Brings the photo under the cap and hands it to the image host. Fails with `ImageTooLargeError` or an `ApiError`. */
export async function uploadProductImage(
  localUri: string,
  options: {
    fileName: string;
    tags?: readonly string[];
    folder?: string;
    maxSizeKB?: number;
    /** For whoever has no outlet open. */
    storeId?: string | null;
    signal?: AbortSignal;
  },
): Promise<UploadedImage> {
  const { fileName, tags = [], folder, maxSizeKB = DEFAULT_TARGET_MAX_FILE_SIZE_KB, storeId, signal } = options;
  // Signed in without the server, nobody has a session yet, and from strangers it takes nothing as long as a photo.
  // Where it still can't be reached a passcode brings none, and the call below says what is missing.
  if (!(await secureStorage.getAuthToken()) && (await isOnline()))
    throw new ApiError('Enter your passcode first: photos can be sent then.');
  const plain = await ensureFileUri(localUri);
  const isTooLarge = ((await getImageSizeBytes(plain)) ?? 0) > maxSizeKB * 1024;
  const uri = isTooLarge ? (await optimiseImageAsset(plain, { targetSizeKB: maxSizeKB, source: 'upload' })).uri : plain;
  const body = { file_name: fileName, tags, folder, data_base64: await photoFiles.base64(uri) };
  return apiClient.post<UploadedImage>('/uploads', body, ofOutlet(storeId), { timeoutMs: UPLOAD_TIMEOUT_MS, signal });
}
