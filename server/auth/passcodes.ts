import { createHash, randomBytes, scryptSync, timingSafeEqual } from 'node:crypto';

export const newSalt = () => randomBytes(16).toString('hex');

/** The form in which devices check a passcode offline, so the server has to keep it like that too. */
export function hashPasscode(salt: string, passcode: string): string {
  return createHash('sha256').update(`${salt}:${passcode}`).digest('hex');
}

export function hashPassword(salt: string, password: string): string {
  return scryptSync(password, salt, 32, { N: 4096 }).toString('hex');
}

export function sameText(a: string, b: string): boolean {
  const left = Buffer.from(a);
  const right = Buffer.from(b);
  return left.length === right.length && timingSafeEqual(left, right);
}
