import { bytesToHex } from '@noble/hashes/utils.js';
import { sha256 } from '@/platform/digest';

/** Tells a downloaded picture from a photo that was taken here. */
const PREFIX = 'url-';

/** Made of the address alone, so that the file is found again after a restart. */
export async function urlCacheFileName(address: string): Promise<string> {
  return `${PREFIX}${bytesToHex(await sha256(new TextEncoder().encode(address)))}.img`;
}

export const isUrlCacheFile = (name: string): boolean => name.startsWith(PREFIX);
