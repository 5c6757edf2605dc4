/*
 * Makes and checks salted SHA-256 hashes of passcodes. createPasscodeHash draws a new 16-byte salt
 * each time, and isPasscodeOf repeats the digest with the stored salt. Both depend on the same
 * "salt:passcode" layout, so changing it would stop stored hashes from matching.
 */
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { randomBytes } from '@/platform/random';

export interface PasscodeHash {
  passcode_hash: string;
  passcode_salt: string;
  algorithm: 'sha256';
  version: number;
}

const digest = (salt: string, passcode: string) => bytesToHex(sha256(utf8ToBytes(`${salt}:${passcode}`)));

export const normalizeHex = (hex: string): string => hex.trim().toLowerCase();

export function createPasscodeHash(passcode: string): PasscodeHash {
  const salt = bytesToHex(randomBytes(16));
  return { passcode_hash: digest(salt, passcode), passcode_salt: salt, algorithm: 'sha256', version: 1 };
}

export function isPasscodeOf(record: { passcode_hash: string; passcode_salt: string }, passcode: string): boolean {
  // Only the stored hash is normalised. The salt is hashed as text, so its letter case counts.
  return normalizeHex(record.passcode_hash) === digest(record.passcode_salt, passcode);
}
