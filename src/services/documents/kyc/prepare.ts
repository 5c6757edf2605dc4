/*
 * Brings an identity paper under a size cap before it is uploaded, and defines the error that
 * carries a code along with its message. A PDF is passed through or refused. A photo within the
 * cap is passed through, and any other is compressed to JPEG.
 */
import { ImageTooLargeError } from '@/lib/catalog/photo-compression';
import { getImageSizeBytes, optimiseImageAsset } from '../photos';

export const KYC_MAX_FILE_SIZE_KB = 1024;

export type KycErrorCode =
  | 'BUSINESS_ID_MISSING'
  | 'FILE_URI_MISSING'
  | 'IMAGE_TOO_LARGE'
  | 'FILE_TOO_LARGE'
  | 'KYC_AUTH_FAILED'
  | 'IDENTITY_AUTH_FAILED';

/** Its message is fit to show as it stands. */
export class KycUploadError extends Error {
  override name = 'KycUploadError';

  constructor(
    message: string,
    readonly code: KycErrorCode,
    readonly statusCode?: number,
  ) {
    super(message);
  }
}

export interface KycFileOptions {
  fileName?: string | null;
  mimeType?: string | null;
  maxSizeKB?: number;
}

export interface KycFile {
  uri: string;
  fileName: string;
  mimeType: string | null;
}

/**
 * 500 gives 500KB, 1024 gives 1MB and 1536 gives 1.5MB.
 */
const sizeLabel = (kb: number) => (kb < 1024 ? `${kb}KB` : `${(kb / 1024).toFixed(kb % 1024 === 0 ? 0 : 1)}MB`);

/** A file within the cap. Photos are made smaller; a PDF has to fit as it is. */
export async function prepareKycFileForUpload(
  uri: string,
  docType: string,
  options: KycFileOptions = {},
): Promise<KycFile> {
  const { mimeType, maxSizeKB = KYC_MAX_FILE_SIZE_KB } = options;
  const madeUpStem = `${docType}-${Date.now()}`;
  // An ending is taken from the address only if it stands at the very end; otherwise the name gets
  // jpg.
  const fileName = options.fileName || `${madeUpStem}.${/\.([a-z0-9]+)$/i.exec(uri)?.[1] ?? 'jpg'}`;
  const size = await getImageSizeBytes(uri);

  if (mimeType === 'application/pdf' || /\.pdf($|\?)/i.test(options.fileName || uri)) {
    if (size !== null && Math.round(size / 1024) > maxSizeKB) {
      const message = `This file is too large. Maximum allowed is ${sizeLabel(maxSizeKB)}. Please try a different file.`;
      throw new KycUploadError(message, 'FILE_TOO_LARGE');
    }
    return { uri, fileName, mimeType: mimeType || 'application/pdf' };
  }
  // A photo of unknown size goes on to be compressed, whereas a PDF of unknown size is let through
  // above.
  if (size !== null && size <= maxSizeKB * 1024) return { uri, fileName, mimeType: mimeType || null };
  // Compressing changes the format, so scan.png becomes scan.jpg. A name that is nothing but an
  // ending, such as .png, falls back to the made-up stem.
  const stem = fileName.replace(/\.[^.]*$/, '') || madeUpStem;
  return { uri: await compress(uri, maxSizeKB), fileName: `${stem}.jpg`, mimeType: 'image/jpeg' };
}

async function compress(uri: string, targetSizeKB: number): Promise<string> {
  try {
    const plan = { source: 'gallery', targetSizeKB, maxDimension: 1600, initialQuality: 0.72 };
    return (await optimiseImageAsset(uri, plan)).uri;
  } catch (error) {
    // Only a photo that can't be made small enough gets the message below; other failures go on
    // unchanged.
    if (!(error instanceof ImageTooLargeError)) throw error;
    const message = `We couldn't compress this image under ${sizeLabel(targetSizeKB)}. Please try a different photo.`;
    throw new KycUploadError(message, 'IMAGE_TOO_LARGE');
  }
}
