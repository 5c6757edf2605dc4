import { md5, sha1 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { newId } from '@/lib/ids';

const SYNC_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;
const LOCAL_PLACEHOLDER_ID = /^local-[0-9]+-[0-9a-f]+$/i;

export const LOCAL_PLACEHOLDER_UUID_NAMESPACE = 'vesk:local-placeholder-id:v1';

export function sha1Hex(text: string): string {
  return bytesToHex(sha1(utf8ToBytes(text)));
}

export function md5Hex(text: string): string {
  return bytesToHex(md5(utf8ToBytes(text)));
}

export function isSyncUuid(value: unknown): value is string {
  return typeof value === 'string' && SYNC_UUID.test(value);
}

/** A new record id. It always succeeds: a till without a working secure generator must still be able to sell. */
export function newSyncUuid(makeId: () => unknown = newId): string {
  try {
    const id = makeId();
    if (isSyncUuid(id)) return id;
  } catch {
    // Fall through to the ordinary generator.
  }
  return 'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (place) => {
    const digit = Math.floor(Math.random() * 16);
    return (place === 'x' ? digit : (digit & 3) | 8).toString(16);
  });
}

/** Ids that older versions gave to money records before the device could make UUIDs. */
export function isLocalPlaceholderId(value: unknown): value is string {
  return typeof value === 'string' && LOCAL_PLACEHOLDER_ID.test(value);
}

/** The UUID that replaces a placeholder id: the same on every device and at every heal. */
export function uuidForLocalPlaceholder(placeholderId: string): string {
  return uuidFromDigest(sha1Hex(`${LOCAL_PLACEHOLDER_UUID_NAMESPACE}\0${placeholderId}`), 5);
}

/** The first 32 digits of a digest in the form of a UUID of that version. */
export function uuidFromDigest(digest: string, version: 4 | 5): string {
  const variant = ((Number.parseInt(digest.charAt(16), 16) & 3) | 8).toString(16);
  return [
    digest.slice(0, 8),
    digest.slice(8, 12),
    version + digest.slice(13, 16),
    variant + digest.slice(17, 20),
    digest.slice(20, 32),
  ].join('-');
}
