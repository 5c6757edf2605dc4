import { CryptoDigestAlgorithm, digest } from 'expo-crypto';

/** SHA-256 in native code: in the device's JavaScript a few hundred kilobytes would hold up the first screen. */
export async function sha256(bytes: Uint8Array): Promise<Uint8Array> {
  return new Uint8Array(await digest(CryptoDigestAlgorithm.SHA256, new Uint8Array(bytes)));
}
