import { bytesToHex } from '@noble/hashes/utils.js';
import { randomBytes } from '@/platform/random';

const ID_BYTES = 16;

/** Drawn for many ids at once: a sale takes dozens, and asking for random bytes costs more than all else about an id. */
let drawn: Uint8Array = new Uint8Array();
let used = 0;

/** A random version-4 UUID. Works on plain-HTTP pages too, where the browser's own `randomUUID` is missing. */
export function newId(): string {
  if (used === drawn.length) {
    drawn = randomBytes(64 * ID_BYTES);
    used = 0;
  }
  const bytes = drawn.subarray(used, used + ID_BYTES);
  used += ID_BYTES;
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40;
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80;
  const hex = bytesToHex(bytes);
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-${hex.slice(12, 16)}-${hex.slice(16, 20)}-${hex.slice(20)}`;
}
