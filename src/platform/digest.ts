import { sha256 as hash } from '@noble/hashes/sha2.js';

/** So much takes a few milliseconds here; more goes to the browser, which doesn't hold up the screen with it. */
const MOST_BYTES_HERE = 200_000;

/** SHA-256. Pages served over plain HTTP have no digest of their own, so there it is always computed here. */
export async function sha256(bytes: Uint8Array): Promise<Uint8Array> {
  const subtle = bytes.length > MOST_BYTES_HERE ? globalThis.crypto?.subtle : undefined;
  return subtle ? new Uint8Array(await subtle.digest('SHA-256', new Uint8Array(bytes))) : hash(bytes);
}
