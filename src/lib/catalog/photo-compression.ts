export const DEFAULT_TARGET_MAX_FILE_SIZE_KB = 400;
export const MERCHANDISING_UPLOAD_MAX_KB = 400;
export const CHEQUE_PHOTO_MAX_KB = 400;
export const MERCHANDISING_PHOTO_COMPRESS_NOTICE =
  'Photos may be compressed for upload. We keep them looking as sharp as we can.';

export interface CompressionStep {
  /** In pixels; without one the picture keeps its size. */
  width?: number;
  /** JPEG quality from 0 to 1. */
  quality: number;
}

const steps = (...pairs: [width: number | null, quality: number][]): readonly CompressionStep[] =>
  pairs.map(([width, quality]) => (width ? { width, quality } : { quality }));

/** A shelf's labels must stay readable: quality goes before size does. */
export const MERCHANDISING_COMPRESSION_LADDER = steps(
  [null, 0.88],
  [null, 0.8],
  [null, 0.74],
  [1600, 0.82],
  [1600, 0.74],
  [1280, 0.8],
  [1280, 0.72],
  [1024, 0.78],
  [1024, 0.68],
  [900, 0.74],
  [800, 0.72],
  [720, 0.68],
  [640, 0.64],
  [560, 0.58],
  [480, 0.54],
);

export const RESIZE_FIRST_COMPRESSION_LADDER = steps(
  [1600, 0.78],
  [1600, 0.68],
  [1400, 0.66],
  [1280, 0.62],
  [1152, 0.58],
  [1024, 0.54],
  [900, 0.5],
  [800, 0.48],
);
export const CHEQUE_COMPRESSION_LADDER = RESIZE_FIRST_COMPRESSION_LADDER;

export const FALLBACK_STEPS = steps([1000, 0.5], [800, 0.4], [700, 0.3], [600, 0.2]);

/** The ladder, and below it ever smaller steps down to the size of a tile. */
export function merchandisingCompressionPlan(): CompressionStep[] {
  const plan = [...MERCHANDISING_COMPRESSION_LADDER];
  for (let width = 440, percent = 52; width >= 240; width = Math.round(width * 0.85), percent -= 2) {
    plan.push({ width, quality: Math.max(48, percent) / 100 });
  }
  return plan;
}

export class ImageTooLargeError extends Error {
  override readonly name = 'ImageTooLargeError';

  constructor(
    readonly maxSizeKB: number,
    readonly actualSizeKB?: number,
  ) {
    super(`Image is too large${actualSizeKB ? ` (${actualSizeKB}KB)` : ''}. Maximum allowed is ${maxSizeKB}KB.`);
  }
}
