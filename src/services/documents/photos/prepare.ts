/*
 * Shrinks a photo until it fits a size cap, in two ways that treat trouble differently. One
 * encodes at once, tries fallback steps while the result is too large, and returns the original if
 * that fits after a failure. The other leaves a fitting photo untouched and walks a plan of steps,
 * passing over those that fail. Both first turn the address into a plain file and encode from that
 * file each time.
 */
import {
  type CompressionStep,
  DEFAULT_TARGET_MAX_FILE_SIZE_KB,
  FALLBACK_STEPS,
  ImageTooLargeError,
  MERCHANDISING_UPLOAD_MAX_KB,
  merchandisingCompressionPlan,
} from '@/lib/catalog/photo-compression';
import { photoFiles } from '@/platform/files/photo-files';

export interface PreparedImage {
  uri: string;
  /** In bytes; null when the system doesn't say. */
  size: number | null;
}

export const getImageSizeBytes = async (uri: string): Promise<number | null> => (uri ? photoFiles.size(uri) : null);

export async function ensureFileUri(uri: string): Promise<string> {
  if (!uri) throw new Error('Empty image URI received');
  return photoFiles.asPlainFile(uri);
}

const measured = async (uri: string): Promise<PreparedImage> => ({ uri, size: await getImageSizeBytes(uri) });
const encoded = async (uri: string, step: CompressionStep) => measured(await photoFiles.saveAsJpeg(uri, step));
const kilobytes = ({ size }: PreparedImage) => Math.round((size ?? 0) / 1024);
/**
 * An unknown size counts as fitting, since nothing shows it is too large. With a cap of 60 the
 * limit is 61440 bytes, and exactly that many still fit.
 */
const fits = ({ size }: PreparedImage, maxKB: number) => size === null || size <= maxKB * 1024;
/** A browser's address can hold the whole picture. */
const logged = (uri: string) => uri.slice(0, 120);

export async function optimiseImageAsset(
  uri: string,
  options: { maxDimension?: number; initialQuality?: number; targetSizeKB?: number; source?: string } = {},
): Promise<PreparedImage> {
  const { maxDimension = 1200, initialQuality = 0.6, targetSizeKB = DEFAULT_TARGET_MAX_FILE_SIZE_KB, source } = options;
  // This stands outside the try, so an empty address rejects at once instead of reaching the
  // fallback.
  const plain = await ensureFileUri(uri);
  try {
    let result = await encoded(plain, { width: maxDimension, quality: initialQuality });
    // Once a result fits, the condition passes over the remaining steps. Each step starts from the
    // plain file, not from the last result, so encoding losses don't add up.
    for (const step of FALLBACK_STEPS) if (!fits(result, targetSizeKB)) result = await encoded(plain, step);
    // Thrown inside the try on purpose of the flow below: the catch still gives the original its
    // chance.
    if (!fits(result, targetSizeKB)) throw new ImageTooLargeError(targetSizeKB, kilobytes(result));
    const about = { source, from: logged(plain), to: logged(result.uri), size: result.size, sizeKB: kilobytes(result) };
    console.info('[image-helpers][optimiseImageAsset] Optimized asset', { ...about, withinTarget: true });
    return result;
  } catch (error) {
    console.warn('[image-helpers][optimiseImageAsset] Optimization failed, using original asset', { source, error });
    const original = await measured(plain);
    if (fits(original, targetSizeKB)) return original;
    throw new ImageTooLargeError(targetSizeKB, kilobytes(original));
  }
}

/** The first step of the plan that fits, which keeps the most detail. A photo that fits already stays as it is. */
export async function compressImageUnderCap(
  uri: string,
  options: { maxSizeKB?: number; plan?: readonly CompressionStep[]; source?: string } = {},
): Promise<PreparedImage> {
  const { maxSizeKB = MERCHANDISING_UPLOAD_MAX_KB, plan = merchandisingCompressionPlan(), source } = options;
  const original = await measured(await ensureFileUri(uri));
  // An unknown size is not enough here, unlike for an encoded result: such an original goes
  // through the plan.
  if (original.size !== null && fits(original, maxSizeKB)) return original;
  for (const step of plan) {
    try {
      const result = await encoded(original.uri, step);
      // Too large is not an error, so the next step is tried without a warning.
      if (!fits(result, maxSizeKB)) continue;
      const about = { source, from: logged(original.uri), to: logged(result.uri), ...step };
      const sizes = { originalKB: kilobytes(original), sizeKB: kilobytes(result) };
      console.info('[image-helpers][compressImageUnderCap] Fitted under cap', { ...about, ...sizes });
      return result;
    } catch (error) {
      console.warn('[image-helpers][compressImageUnderCap] Step failed, trying next', { source, step, error });
    }
  }
  throw new Error('Could not prepare that photo for upload. Try another photo.');
}
