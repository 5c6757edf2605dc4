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
  if (!user || !isPasscodeOf(services, user, given)) {
    services.attempts.failed(subject);
    throw wrong('Wrong phone number or passcode.');
  }
  services.attempts.succeeded(subject);
  return user;
}

export function checkPassword(services: Services, user: UserRow | undefined, given: string, named = ''): UserRow {
  const subject = `password:${user?.id ?? named}`;
  services.attempts.check(subject);
  if (!user || !isPasswordOf(services, user, given)) {
    services.attempts.failed(subject);
    throw wrong('Wrong email, phone number or password.');
  }
  services.attempts.succeeded(subject);
  return user;
}

/** Counts no guesses: only for whoever has proved or guessed before. */
export function isPasscodeOf({ store }: Services, user: UserRow, given: string): boolean {
  const record = store.get('user_passcodes', user.id);
  return record !== undefined && sameText(hashPasscode(record.passcode_salt, given), record.passcode_hash);
}

export function isPasswordOf({ store }: Services, user: UserRow, given: string): boolean {
  const secret = store.get('user_secrets', user.id);
  return secret !== undefined && sameText(hashPassword(secret.password_salt, given), secret.password_hash);
}

/**
 * Whether the new secret stands already. Who sends a change again after a lost answer can only prove it with what it has
 * replaced. That must count as a wrong guess before the new one is looked at, or this would be a way to guess.
 */
export function isAlreadySet(prove: () => void, isNewOne: () => boolean): boolean {
  try {
    prove();
    return false;
  } catch (error) {
    const isRefused = error instanceof HttpError && [401, 403].includes(error.status);
    if (isRefused && isNewOne()) return true;
    throw error;
  }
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
