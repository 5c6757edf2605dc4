/** The ways in which fetching a package fails. The texts reach the person as they are. */

export const CORRUPT_APK_USER_MESSAGE = 'The update file was incomplete or corrupted. Tap Update to download it again.';
export const DOWNLOAD_CANCELLED = 'Download cancelled';
export const NO_APK_AVAILABLE = 'No APK available for this channel';
/** For a person, where `isPackageMissing`. */
export const NOT_THERE_YET = 'This version can’t be downloaded yet. Contact support, and try again later.';

export interface Failure {
  success: false;
  error: string;
}

export const failure = (error: string): Failure => ({ success: false, error });

const textOf = (error: unknown) => (error instanceof Error ? error.message : String(error ?? ''));

/** The line broke; nothing is wrong with the package or its address. */
export function isTransientDownloadInterruption(error: unknown): boolean {
  return /cancel|abort|socket|network|timed out|timeout|closed|connection|interrupt|paus|unavailable/i.test(
    textOf(error),
  );
}

/** One of the download's own failures, after which another try is all that it takes. */
export function isResumableUpdateError(error?: string | null): boolean {
  return /already in progress|cancelled|interrupt|paused|no file returned|incomplete|corrupt/i.test(error ?? '');
}

/** The status with which the server refused a transfer; null for any other failure. */
export function refusalStatus(error: unknown): number | null {
  const status = /\bHTTP (\d{3})\b/.exec(textOf(error))?.[1];
  return status ? Number(status) : null;
}

/** No further try will bring this package. */
export function isPackageMissing(error: string): boolean {
  return error === NO_APK_AVAILABLE || [404, 410].includes(refusalStatus(error) ?? 0);
}
