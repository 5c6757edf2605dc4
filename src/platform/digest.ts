import { sha256 as hash } from '@noble/hashes/sha2.js';

/** SHA-256. Pages served over plain HTTP have no digest of their own, so it is computed here. */
export async function sha256(bytes: Uint8Array): Promise<Uint8Array> {
  return hash(bytes);
}
