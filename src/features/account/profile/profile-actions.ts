/*
 * Checks and saves the changes a person makes to their name, PIN, email and password. The sign-in
 * savers take the sheet's raw text, run it through small readers that return a cleaned value or
 * throw, and only then call a service. Where the account itself changes, the auth store gets the
 * new user, so screens that read it follow without a reload. Errors are left for the calling form
 * to show.
 */
import type { AuthUser } from '@/lib/access/auth-user';
import { newPasscodeError } from '@/lib/access/passcode-rules';
import { isValidEmail, type PasswordIdentity, validatePassword } from '@/lib/access/password-rules';
import { ApiError } from '@/lib/api/api-error';
import { changesSince, hasChanges } from '@/lib/values/changes';
import { authService } from '@/services/access/auth';
import type { ProfileChanges } from '@/services/access/auth/profile';
import { changePasscodeAndSyncLocal } from '@/services/access/offline-passcode';
import { useAuthStore } from '@/stores/auth-store';

// Each of these fails with words for the person, and checks its fields before it asks the server.

export const EMPTY_FIELDS = {
  currentPin: '',
  newPin: '',
  repeatedPin: '',
  email: '',
  currentPassword: '',
  newPassword: '',
  repeatedPassword: '',
};
/**
 * The keys double as the input names in the sheet, and all values are plain strings, with '' for
 * untouched.
 */
export type SignInFields = typeof EMPTY_FIELDS;

export const identityOf = ({ first_name, last_name, phone }: AuthUser): PasswordIdentity => ({
  firstName: first_name ?? undefined,
  lastName: last_name ?? undefined,
  phone,
});

function emailOf({ email }: SignInFields): string {
  if (!isValidEmail(email.trim())) throw new Error('Enter a valid email address.');
  return email.trim().toLowerCase();
}

/**
 * The password rules come before the comparison, so a weak password is reported even when the
 * repeat differs too. The password is passed on untrimmed, since spaces may belong to it.
 */
function newPasswordOf({ newPassword, repeatedPassword }: SignInFields, user: AuthUser): string {
  const { ok, message } = validatePassword(newPassword, identityOf(user));
  if (!ok) throw new Error(message);
  if (newPassword !== repeatedPassword) throw new Error('passwords do not match');
  return newPassword;
}

/**
 * Either sign is enough: status 409 or the code. Other errors are thrown on unchanged, so their
 * own message survives.
 */
function explainTakenEmail(error: unknown): never {
  const isTaken = error instanceof ApiError && (error.statusCode === 409 || error.payload?.code === 'email_in_use');
  throw isTaken ? new Error('This email is already in use.') : error;
}

async function changeProfile(changes: ProfileChanges, currentPassword?: string): Promise<void> {
  const { user } = await authService.updateProfile(changes, currentPassword);
  // An answer without a user leaves the store as it was.
  if (user) useAuthStore.getState().setUser(user);
}

/** Both names, as typed. */
export type TypedName = Record<'firstName' | 'lastName', string>;

const nameOf = ({ firstName, lastName }: TypedName) => ({
  first_name: firstName.trim() || undefined,
  last_name: lastName.trim() || undefined,
});

export async function saveName(opened: TypedName, typed: TypedName): Promise<void> {
  // Both sides are trimmed alike, so a stray space after "Ama" is no change and causes no request.
  const changes = changesSince(nameOf(opened), nameOf(typed));
  if (hasChanges(changes)) await changeProfile(changes);
}

export async function savePin({ currentPin, currentPassword, newPin, repeatedPin }: SignInFields): Promise<void> {
  const problem = newPasscodeError(newPin) ?? (newPin === repeatedPin ? null : 'PINs do not match.');
  if (problem) throw new Error(problem);
  // One of the two proofs is enough. The empty one is sent as undefined rather than as an empty
  // string.
  if (!currentPin && !currentPassword) throw new Error('Enter your current PIN.');
  await changePasscodeAndSyncLocal({
    currentPasscode: currentPin || undefined,
    currentPassword: currentPassword || undefined,
    newPasscode: newPin,
  });
}

export async function addPassword(fields: SignInFields, user: AuthUser): Promise<void> {
  const email = emailOf(fields);
  const password = newPasswordOf(fields, user);
  await authService.setPassword({ email, password, passcode: fields.currentPin || undefined }).catch(explainTakenEmail);
  // Nothing of the server's answer is used here; the user is patched with the cleaned email, and
  // only after the request has succeeded.
  useAuthStore.getState().setUser({ ...user, email, has_password: true });
}

export async function changeEmail(fields: SignInFields): Promise<void> {
  const email = emailOf(fields);
  if (!fields.currentPassword) throw new Error('Enter your current password.');
  await changeProfile(changesSince({}, { email }), fields.currentPassword).catch(explainTakenEmail);
}

export async function changePassword(fields: SignInFields, user: AuthUser): Promise<void> {
  const newPassword = newPasswordOf(fields, user);
  if (!fields.currentPassword) throw new Error('Enter your current password.');
  await authService.updatePassword({ currentPassword: fields.currentPassword, newPassword });
}
