import { withDbTransaction } from '@/db/db-queue';
import { createPasscodeHash } from '@/lib/access/passcode-hash';
import { clearPasscodeLocksFor, type PasscodeLockIdentity } from '@/lib/access/passcode-lockout';
import { STORAGE_KEYS, secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { authService } from '@/services/access/auth';
import { clearWeakPasscodeHint } from '@/stores/weak-passcode-hint-store';

export interface PasscodeChange {
  /** One of the two proves who is asking. */
  currentPasscode?: string;
  currentPassword?: string;
  newPasscode: string;
}

/** The server decides; once it accepted the new passcode, the device's own record follows. */
export async function changePasscodeAndSyncLocal(change: PasscodeChange): Promise<void> {
  await authService.updatePasscode(change);
  await keepNewPasscode(change.newPasscode);
}

export interface PasscodeReset {
  phone: string;
  /** Proves that a code sent to this phone was typed. */
  verificationToken: string;
  newPasscode: string;
}

/** `user` is who is signed in on this device, if it is theirs: the new passcode opens the till without a network too. */
export async function resetForgottenPasscode(reset: PasscodeReset, user?: PasscodeLockIdentity): Promise<void> {
  await authService.resetPasscode(reset);
  await clearPasscodeLocksFor({ phone: reset.phone, ...user });
  if (user) await keepNewPasscode(reset.newPasscode);
}

async function keepNewPasscode(newPasscode: string): Promise<void> {
  clearWeakPasscodeHint();
  try {
    await secureStorage.removeItem(STORAGE_KEYS.PASSCODE_CHANGE_DUE);
    const userId = await secureStorage.getUserId();
    if (!userId) return;
    const hash = createPasscodeHash(newPasscode);
    const now = nowIso();
    await withDbTransaction(
      (db) =>
        db.runAsync(
          `UPDATE user_passcodes SET passcode_hash = ?, passcode_salt = ?, algorithm = ?,
             version = COALESCE(version, 0) + 1, requires_rotation = 0, last_rotated_at = ?, updated_at = ?, updated_by = ?
           WHERE user_id = ?`,
          [hash.passcode_hash, hash.passcode_salt, hash.algorithm, now, now, userId, userId],
        ),
      `changePasscode:${userId}`,
    );
  } catch (error) {
    console.error('[passcodeService] Local passcode copy not updated after change', error);
  }
}
