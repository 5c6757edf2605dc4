import { bytesToHex } from '@noble/hashes/utils.js';
import { randomBytes } from '@/platform/random';

/** A random version-4 UUID. Works on plain-HTTP pages too, where the browser's own `randomUUID` is missing. */
export function newId(): string {
  const bytes = randomBytes(16);
  bytes[6] = ((bytes[6] ?? 0) & 0x0f) | 0x40;
  bytes[8] = ((bytes[8] ?? 0) & 0x3f) | 0x80;
  const hex = bytesToHex(bytes);
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-${hex.slice(12, 16)}-${hex.slice(16, 20)}-${hex.slice(20)}`;
}
