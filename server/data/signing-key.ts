import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export const SIGNING_KEY = 'signing.key';

export const newSigningKey = () => randomBytes(32);

/** The key that signs the server's tokens: made once, and readable by the owner of the data folder only. */
export function signingKey(folder: string): Buffer {
  const path = join(folder, SIGNING_KEY);
  if (existsSync(path)) {
    const key = Buffer.from(readFileSync(path, 'utf8').trim(), 'hex');
    if (key.length === 32) return key;
  }
  const key = newSigningKey();
  mkdirSync(folder, { recursive: true });
  writeFileSync(path, `${key.toString('hex')}\n`, { mode: 0o600 });
  return key;
}
