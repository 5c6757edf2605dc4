import type { UserRow } from '../data/rows';
import type { Writer } from '../data/store';
import { badRequest, HttpError } from '../http/errors';
import type { Input } from '../http/input';
import type { Services } from '../services';
import { hashPasscode, hashPassword, newSalt, sameText } from './passcodes';

const wrong = (error: string) => new HttpError(401, { error, code: 'invalid_credentials' });

/**
 * The person, once the passcode is theirs. `named` is how the caller names somebody who may not exist: guesses are
 * counted for nobodies too, or the answer would tell who has an account.
 */
export function checkPasscode(services: Services, user: UserRow | undefined, given: string, named = ''): UserRow {
  const subject = `passcode:${user?.id ?? named}`;
  services.attempts.check(subject);
  const record = user && services.store.get('user_passcodes', user.id);
  if (!user || !record || !sameText(hashPasscode(record.passcode_salt, given), record.passcode_hash)) {
    services.attempts.failed(subject);
    throw wrong('Wrong phone number or passcode.');
  }
  services.attempts.succeeded(subject);
  return user;
}

export function checkPassword(services: Services, user: UserRow | undefined, given: string, named = ''): UserRow {
  const subject = `password:${user?.id ?? named}`;
  services.attempts.check(subject);
  const secret = user && services.store.get('user_secrets', user.id);
  if (!user || !secret || !sameText(hashPassword(secret.password_salt, given), secret.password_hash)) {
    services.attempts.failed(subject);
    throw wrong('Wrong email, phone number or password.');
  }
  services.attempts.succeeded(subject);
  return user;
}

export function setPasscode(write: Writer, { now }: Services, userId: string, passcode: string, by: string) {
  // Passcodes are on no feed. By this row the devices where the person works hear that the team's list has a new one.
  write.derive('users', { id: userId });
  const salt = newSalt();
  return write.put('user_passcodes', {
    user_id: userId,
    passcode_hash: hashPasscode(salt, passcode),
    passcode_salt: salt,
    algorithm: 'sha256',
    requires_rotation: false,
    last_rotated_at: now().toISOString(),
    updated_by: by,
  });
}

/** A generated password stands in until its owner chooses one. */
export function setPassword(write: Writer, userId: string, password: string, isGenerated = false): void {
  const salt = newSalt();
  const hash = hashPassword(salt, password);
  write.put('user_secrets', { id: userId, password_salt: salt, password_hash: hash, is_generated: isGenerated });
}

export function hasGeneratedPassword({ store }: Services, userId: string, given: string): boolean {
  const secret = store.get('user_secrets', userId);
  if (!secret?.is_generated) return false;
  return sameText(String(secret.password_hash), hashPassword(String(secret.password_salt), given));
}

export function newPassword(body: Input, key: string): string {
  const password = body[key];
  const size = typeof password === 'string' ? Buffer.byteLength(password) : 0;
  if (typeof password !== 'string' || size < 7 || size > 72) throw badRequest('Please choose a different password.');
  return password;
}

export function hasOwnPassword({ store }: Pick<Services, 'store'>, userId: string): boolean {
  const secret = store.get('user_secrets', userId);
  return secret !== undefined && !secret.is_generated;
}
