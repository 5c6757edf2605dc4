import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { normalizePhoneDigits } from '@/lib/countries/phone';
import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';

/**
 * Passcodes are checked on the device itself, so wrong guesses are slowed down here: every third one in a row starts
 * a lock, each longer than the one before. Signing in and approving somebody else's action count separately.
 */
export const PASSCODE_LOCK_MAX_FAILURES = 3;
export const PASSCODE_LOCK_SCHEDULE_MS = [60_000, 300_000, 900_000, 3_600_000] as const;
/** Quiet time after which earlier failures are forgotten. */
export const PASSCODE_LOCK_DECAY_MS = 86_400_000;

const LONGEST_LOCK_MS = 3_600_000;
const PHONE_KEY_DIGITS = 9;

export type PasscodeLockScope = 'sign-in' | 'approval';

export interface PasscodeLockIdentity {
  memberId?: string | null;
  phone?: string | null;
  username?: string | null;
}

interface LockRecord {
  /** Since the last lock began. */
  failedCount: number;
  /** How many locks there were; chooses the length of the next. */
  lockLevel: number;
  lockedUntil: number | null;
  lastFailureAt: number | null;
}

export const emptyLockState: Readonly<LockRecord> = {
  failedCount: 0,
  lockLevel: 0,
  lockedUntil: null,
  lastFailureAt: null,
};

const inTurn = createKeyedQueue();

export function passcodeLockKey(
  scope: PasscodeLockScope,
  { memberId, phone, username }: PasscodeLockIdentity,
): string | null {
  const member = memberId?.trim();
  const digits = normalizePhoneDigits(phone).slice(-PHONE_KEY_DIGITS);
  const name = username?.trim().toLowerCase();
  const identity = (member && `member:${member}`) || (digits && `phone:${digits}`) || (name && `username:${name}`);
  return identity ? `passcode-lockout:v1:${scope}:${identity}` : null;
}

export function lockRemainingMs(record: Pick<LockRecord, 'lockedUntil'>, now: number): number {
  return record.lockedUntil === null ? 0 : Math.max(0, record.lockedUntil - now);
}

export function applyLockFailure(record: LockRecord | null, now: number): LockRecord {
  const isStale =
    record !== null &&
    record.lastFailureAt !== null &&
    now - record.lastFailureAt >= PASSCODE_LOCK_DECAY_MS &&
    lockRemainingMs(record, now) === 0;
  const history = record && !isStale ? record : emptyLockState;

  const failedCount = history.failedCount + 1;
  if (failedCount < PASSCODE_LOCK_MAX_FAILURES) return { ...history, failedCount, lastFailureAt: now };
  return {
    failedCount: 0,
    lockLevel: Math.min(history.lockLevel + 1, PASSCODE_LOCK_SCHEDULE_MS.length),
    lockedUntil: now + (PASSCODE_LOCK_SCHEDULE_MS[history.lockLevel] ?? LONGEST_LOCK_MS),
    lastFailureAt: now,
  };
}

async function readRecord(key: string, now: number): Promise<LockRecord | null> {
  const record = await parseRecord(keyValueStore.getItem(key));
  // Begun by a clock that was fast and has been set right since, a lock of a minute would last for days.
  return record && (record.lastFailureAt ?? 0) > now ? { ...record, lockedUntil: null } : record;
}

async function parseRecord(text: Promise<string | null>): Promise<LockRecord | null> {
  try {
    const stored: unknown = JSON.parse((await text) ?? 'null');
    if (!isRecord(stored)) return null;
    const time = (value: unknown) => (typeof value === 'number' ? value : null);
    return {
      failedCount: Number(stored.failedCount) || 0,
      lockLevel: Number(stored.lockLevel) || 0,
      lockedUntil: time(stored.lockedUntil),
      lastFailureAt: time(stored.lastFailureAt),
    };
  } catch {
    return null;
  }
}

export async function getPasscodeLockRemainingMs(key: string | null, now = Date.now()): Promise<number> {
  const record = key && (await readRecord(key, now));
  return record ? lockRemainingMs(record, now) : 0;
}

/** Counts a wrong passcode and tells how long the person is locked out now. */
export async function recordPasscodeFailure(key: string | null, now = Date.now()): Promise<number> {
  if (!key) return 0;
  return inTurn(key, async () => {
    const record = applyLockFailure(await readRecord(key, now), now);
    // Stored or not, the person hears of the lock that this failure started.
    await keyValueStore.setItem(key, JSON.stringify(record)).catch(() => {});
    return lockRemainingMs(record, now);
  });
}

export async function clearPasscodeLock(key: string | null): Promise<void> {
  if (!key) return;
  try {
    await inTurn(key, () => keyValueStore.removeItem(key));
  } catch {
    // The record then fades by itself.
  }
}

/** Forgets the failures under every identity the person may have been counted by. */
export async function clearPasscodeLocksFor({ memberId, phone, username }: PasscodeLockIdentity): Promise<void> {
  const identities = [{ memberId }, { phone }, { username }];
  const scopes: PasscodeLockScope[] = ['sign-in', 'approval'];
  const keys = scopes.flatMap((scope) => identities.map((identity) => passcodeLockKey(scope, identity)));
  await Promise.all(keys.map(clearPasscodeLock));
}

export function formatLockWait(ms: number): string {
  const minutes = Math.max(1, Math.ceil(ms / 60_000));
  return minutes === 1 ? '1 minute' : `${minutes} minutes`;
}

export function passcodeLockMessage(ms: number): string {
  return `Too many failed attempts. Please try again in ${formatLockWait(ms)}, or use Forgot passcode.`;
}
