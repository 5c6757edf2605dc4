// A list that a merchant picked comes in any encoding, and often isn't a CSV file at all.

const MAX_IMPORT_BYTES = 5 * 1024 * 1024;

const EMPTY = 'The file is empty.';
const XLSX = 'Excel workbooks (.xlsx) are not supported. In Excel or Sheets choose File → Download/Save As → CSV.';
export const WEB_PAGE_MESSAGE = 'This looks like a web page, not a CSV. In Excel choose File → Save As → CSV.';

/**
 * Each signature is compared with the first bytes of the file; the noun names the list in the
 * advice.
 */
const wrongKinds = (noun: string): [signature: number[], message: string][] => [
  [[80, 75, 3, 4], XLSX],
  [[80, 75, 5, 6], XLSX],
  [[208, 207, 17, 224], 'Excel workbooks (.xls) are not supported. In Excel choose File → Save As → CSV.'],
  [[137, 80, 78, 71], `That looks like a photo. Export the ${noun} as a CSV file.`],
  [[255, 216, 255], `That looks like a photo. Export the ${noun} as a CSV file.`],
  [[37, 80, 68, 70], `That looks like a PDF. Export the ${noun} as a CSV file.`],
];

/**
 * Beyond the end a byte is undefined and equals nothing, so a file shorter than the signature
 * doesn't match.
 */
const startsWith = (bytes: Uint8Array, signature: readonly number[], at = 0) =>
  signature.every((byte, place) => bytes[at + place] === byte);

/**
 * Doesn't throw on invalid bytes but puts U+FFFD in their place, which the fallback for mixed
 * files relies on.
 */
const utf8 = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

export function decodeBulkImportBytes(bytes: Uint8Array, listNoun = 'product list'): string {
  if (bytes.length === 0) throw new Error(EMPTY);
  if (bytes.length > MAX_IMPORT_BYTES)
    throw new Error('File is too large. Split it into smaller CSV files (under 5 MB).');
  // Comes before the guesses about encoding, since a binary file may hold enough zeros to pass for
  // UTF-16.
  const wrong = wrongKinds(listNoun).find(([signature]) => startsWith(bytes, signature));
  if (wrong) throw new Error(wrong[1]);

  if (startsWith(bytes, [239, 187, 191])) return utf8(bytes.subarray(3));
  // A byte order mark outranks the guess: bytes that begin with 254, 255 are read as big-endian
  // even if their zeros suggest the opposite.
  if (startsWith(bytes, [255, 254]) || looksLikeUtf16(bytes, true))
    return decodeUtf16(bytes, !startsWith(bytes, [254, 255]));
  if (startsWith(bytes, [254, 255]) || looksLikeUtf16(bytes, false)) return decodeUtf16(bytes, false);
  const text = utf8(bytes);
  // One invalid byte sends the file through line by line, so that lines in valid UTF-8 aren't
  // spoilt by lines in another encoding.
  return text.includes('\uFFFD') ? linesOf(bytes).map(decodeMixedLine).join('\n') : text;
}

/**
 * Looks at every second byte from `first`. For 65, 0, 66, 0 the share is 1 from place 1 and 0 from
 * place 0, which suggests little-endian.
 */
function zeroShare(bytes: Uint8Array, first: number): number {
  let zeros = 0;
  for (let at = first; at < bytes.length; at += 2) if (bytes[at] === 0) zeros += 1;
  return zeros / Math.ceil((bytes.length - first) / 2);
}

const looksLikeUtf16 = (bytes: Uint8Array, littleEndian: boolean) =>
  bytes.length >= 4 && zeroShare(bytes, littleEndian ? 1 : 0) > 0.3 && zeroShare(bytes, littleEndian ? 0 : 1) < 0.15;

/**
 * Each unit becomes an argument of one call, and engines limit how many a call may take.
 */
const UNITS_AT_ONCE = 4096;

export function decodeUtf16(bytes: Uint8Array, littleEndian: boolean): string {
  // The offset matters because `bytes` may be a view into a larger buffer.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  // Halving rounds down, so an odd last byte is dropped: seven bytes give three units.
  const units = new Uint16Array(bytes.length >> 1).map((_, at) => view.getUint16(at * 2, littleEndian));
  const slices: string[] = [];
  for (let at = units[0] === 0xfeff ? 1 : 0; at < units.length; at += UNITS_AT_ONCE) {
    slices.push(String.fromCharCode(...units.subarray(at, at + UNITS_AT_ONCE)));
  }
  return slices.join('');
}

/**
 * Byte 10 can't be part of a longer UTF-8 character, so the cut is harmless before decoding. A
 * final break yields an empty last line, and joining restores the break.
 */
function linesOf(bytes: Uint8Array): Uint8Array[] {
  const lines: Uint8Array[] = [];
  let start = 0;
  for (let end = bytes.indexOf(10); end >= 0; end = bytes.indexOf(10, start)) {
    lines.push(bytes.subarray(start, end));
    start = end + 1;
  }
  return [...lines, bytes.subarray(start)];
}

/** The bytes 128 to 159; every other byte is its own code point. The device's decoder knows only UTF-8. */
const WINDOWS_1252 = '€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008DŽ\u008F\u0090‘’“”•–—˜™š›œ\u009DžŸ';

function decodeMixedLine(line: Uint8Array): string {
  const text = utf8(line);
  // Counts the U+FFFD characters that the file itself contains. If the decoded text has no more
  // than these, nothing in the line was invalid.
  const written = line.filter((_, at) => startsWith(line, [239, 191, 189], at)).length;
  const isValid = text.split('\uFFFD').length - 1 === written;
  // A character beyond ASCII that decoded well shows the line to be damaged UTF-8, so it keeps its
  // U+FFFD instead of being read anew.
  if (isValid || /[\u0080-\uFFFC]/.test(text)) return text;
  // Byte 128 takes entry 0, "€". Byte 233 would be entry 105, past the 32 in the table, and so
  // becomes its own code point, "é".
  return Array.from(line, (byte) => WINDOWS_1252[byte - 128] ?? String.fromCharCode(byte)).join('');
}

export function prepareBulkCsv(text: string | null | undefined): { rawLines: string[]; error?: string } {
  if (!text?.trim()) return { rawLines: [], error: EMPTY };
  // Curly quotes become straight ones, since only those can enclose a cell.
  const plain = text
    .replace(/^\uFEFF/, '')
    .replace(/[“”„]/g, '"')
    .replace(/[‘’]/g, "'");
  if (/^\s*<(html|!doctype html|table|meta)/i.test(plain)) return { rawLines: [], error: WEB_PAGE_MESSAGE };
  // A copied chat begins with "[17/06/2025, 06:42]".
  if (/^\s*(?:\{|\[(?!\d))/.test(plain))
    return { rawLines: [], error: 'This looks like JSON, not a product CSV. Use the CSV template.' };
  // Blank lines stay, so an index plus 1 is the line's number in the text.
  return { rawLines: plain.split(/\r\n|\r|\n/) };
}
