/**
 * Whether a downloaded file is a whole package, told from its two ends. A package is a ZIP archive; who made it is the
 * installer's question, which checks the signature.
 */

export const MIN_APK_BYTES = 1_048_576;
export const APK_HEAD_BYTES = 16;

/** The record that ends an archive ("end of central directory"): its fixed part, and where its fields stand. */
const EOCD = { bytes: 22, directorySize: 12, directoryOffset: 16, commentLength: 20 };
/** That record with the longest comment that can follow it. */
export const ZIP_EOCD_SEARCH_MAX = EOCD.bytes + 65_535;

const LOCAL_FILE_SIGNATURE = [0x50, 0x4b, 0x03, 0x04];
const EOCD_SIGNATURE = [0x50, 0x4b, 0x05, 0x06];
const BYTE_ORDER_MARK = [0xef, 0xbb, 0xbf];

export interface DownloadedApk {
  size: number;
  /** What the transfer announced. */
  expectedSize?: number;
  head: Uint8Array;
  tail: Uint8Array;
}

type ApkFlaw = 'too_small' | 'size_mismatch' | 'html' | 'not_zip' | 'missing_eocd' | 'bad_central_dir';
export type ApkVerdict = { ok: true } | { ok: false; reason: ApkFlaw };

export function assessDownloadedApk({ size, expectedSize = 0, head, tail }: DownloadedApk): ApkVerdict {
  const reject = (reason: ApkFlaw): ApkVerdict => ({ ok: false, reason });
  const expected = Number.isFinite(expectedSize) ? Math.trunc(expectedSize) : 0;
  if (!Number.isFinite(size) || size < MIN_APK_BYTES) return reject('too_small');
  if (expected >= MIN_APK_BYTES && size !== expected) return reject('size_mismatch');
  if (looksLikeHtmlOrJson(head)) return reject('html');
  if (!bytesStartWith(head, LOCAL_FILE_SIGNATURE)) return reject('not_zip');

  const record = findZipEocdOffset(tail);
  if (record < 0) return reject('missing_eocd');
  const fields = viewOf(tail);
  const directoryEnd =
    fields.getUint32(record + EOCD.directoryOffset, true) + fields.getUint32(record + EOCD.directorySize, true);
  return size - tail.length + record < directoryEnd ? reject('bad_central_dir') : { ok: true };
}

/** An error page, or a captive portal's, saved in the package's place. */
function looksLikeHtmlOrJson(head: Uint8Array): boolean {
  const text = bytesStartWith(head, BYTE_ORDER_MARK) ? head.subarray(BYTE_ORDER_MARK.length) : head;
  return /^[ \t\n\r]*[<{[]/.test(String.fromCharCode(...text));
}

/** The signature may stand anywhere by chance: only a record that ends where the file ends counts. -1 without one. */
function findZipEocdOffset(tail: Uint8Array): number {
  const fields = viewOf(tail);
  for (let at = tail.length - EOCD.bytes; at >= 0; at--) {
    const end = at + EOCD.bytes + fields.getUint16(at + EOCD.commentLength, true);
    if (end === tail.length && bytesStartWith(tail.subarray(at), EOCD_SIGNATURE)) return at;
  }
  return -1;
}

const bytesStartWith = (bytes: Uint8Array, prefix: readonly number[]) => prefix.every((byte, at) => bytes[at] === byte);

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
