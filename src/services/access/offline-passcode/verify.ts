/*
 * Decides from the device's own tables whether a passcode opens it, for whom and in which outlet.
 * A request passes the lockout first; then findPeople picks whom it can mean, the hash narrows
 * them down, and chooseMembership settles on one outlet or throws. The error codes steer what
 * follows: 'invalid' counts toward a lock, 'ambiguous' carries the choices, and 'not-found' covers
 * unknown details as well as refused access.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { withUnbrickRetryBudget } from '@/db/faults/unbrick-local-sqlite';
import {
  mapRowToResult,
  OfflinePasscodeError,
  type OfflinePasscodeRequest,
  type OfflinePasscodeResult,
  type OfflineSignInRow,
  toChoice,
} from '@/lib/access/offline-passcode';
import { isPasscodeOf } from '@/lib/access/passcode-hash';
import {
  clearPasscodeLock,
  getPasscodeLockRemainingMs,
  passcodeLockKey,
  passcodeLockMessage,
  recordPasscodeFailure,
} from '@/lib/access/passcode-lockout';
import { isRepeatedDigitPasscode } from '@/lib/access/passcode-rules';
import { normalizePhoneDigits, phonesMatch } from '@/lib/countries/phone';
import { nowIso } from '@/lib/dates/time';
import { loadOfflineLoginPhonesByUserId } from './login-phones';

/** Checks a passcode against this device's own records, slowing down whoever guesses. */
export async function verifyOfflinePasscode(request: OfflinePasscodeRequest): Promise<OfflinePasscodeResult> {
  if (!request.passcode) throw new OfflinePasscodeError('Passcode missing', 'not-found');
  const scope = request.lockScope ?? 'sign-in';
  // The scope is part of the key, so wrong tries at an approval don't hold up a sign-in.
  const lockKey = passcodeLockKey(scope, request);
  const lockedForMs = await getPasscodeLockRemainingMs(lockKey);
  // Thrown before the passcode is looked at, so the right one is refused too while the wait lasts.
  if (lockedForMs > 0) throw lockedError(lockedForMs);

  let result: OfflinePasscodeResult;
  try {
    // Failures are counted outside this wrapper. However often it runs the check, one wrong
    // passcode counts once.
    result = await withUnbrickRetryBudget('passcode-unlock', () =>
      withLocalDb((db) => verifyOfflinePasscodeFromLocalDb(db, request)),
    );
  } catch (error) {
    // Unknown details, refused access or an open choice are no wrong guess, so they pass on
    // uncounted.
    if (error instanceof OfflinePasscodeError && error.code === 'invalid') {
      const waitMs = await recordPasscodeFailure(lockKey);
      // The failure that starts a wait is reported as locked; those before it stay 'invalid'.
      if (waitMs > 0) throw lockedError(waitMs);
    }
    throw error;
  }
  // Reached only with a full result. An 'ambiguous' request had the right passcode, but the count
  // stays until an outlet is chosen.
  await clearPasscodeLock(lockKey);
  // A passcode such as 777777 changes the answer of a sign-in, not the stored row.
  return scope === 'sign-in' && isRepeatedDigitPasscode(request.passcode) ? needingRotation(result) : result;
}

const lockedError = (waitMs: number) =>
  new OfflinePasscodeError(passcodeLockMessage(waitMs), 'locked', undefined, waitMs);

/**
 * Sets the flag in both places, so that they agree. A null member, from a sign-in without an
 * outlet, stays null.
 */
const needingRotation = ({ member, passcode, ...rest }: OfflinePasscodeResult): OfflinePasscodeResult => ({
  ...rest,
  member: member && { ...member, requires_rotation: true },
  passcode: { ...passcode, requires_rotation: true },
});

/**
 * A passcode with its owner's details. Name, phone and flag are null when `users` has no row for
 * them.
 */
interface Person {
  user_id: string;
  username: string | null;
  phone: string | null;
  is_active: number | null;
  passcode_hash: string;
  passcode_salt: string;
}

type Membership = OfflineSignInRow & { status: string | null; is_active: number | null };

const UNKNOWN_HERE = {
  'sign-in': 'No passcode for these details is saved on this device. Connect to the internet and sign in once.',
  // The server keeps the passcode of who leads another organisation from the devices of this one.
  approval: 'Not known on this device yet. Sign in here once, then it counts.',
};

async function verifyOfflinePasscodeFromLocalDb(
  db: ReadDb,
  request: OfflinePasscodeRequest,
): Promise<OfflinePasscodeResult> {
  const people = await findPeople(db, request);
  if (people.length === 0) throw new OfflinePasscodeError(UNKNOWN_HERE[request.lockScope ?? 'sign-in'], 'not-found');
  // More than one person can be left here, when people share both number and passcode.
  const matching = people.filter((person) => isPasscodeOf(person, request.passcode));
  if (matching.length === 0) throw new OfflinePasscodeError('Incorrect passcode.', 'invalid');
  // Only 0 shuts an account off; null counts as active. This comes after the hash check, so a
  // wrong passcode for a closed account is still 'invalid' and counts.
  const active = matching.filter((person) => person.is_active !== 0);
  if (active.length === 0) throw noAccessError();

  const memberships = await loadMemberships(
    db,
    active.map((person) => person.user_id),
  );
  return chooseMembership(memberships, request);
}

/** Whom the server can have meant when it refused this sign-in. The passcode tells apart those who share a number. */
export async function findUserIdsOfSignIn(request: OfflinePasscodeRequest): Promise<string[]> {
  const people = await withLocalDb((db) => findPeople(db, request));
  // A lone candidate is returned without a check of the passcode. Among several only those whose
  // hash matches stay, which can be nobody.
  const meant = people.length > 1 ? people.filter((person) => isPasscodeOf(person, request.passcode)) : people;
  return meant.map((person) => person.user_id);
}

const noAccessError = () =>
  new OfflinePasscodeError('This account has no access on this device right now. Ask the store owner.', 'not-found');

/** Everybody with a passcode on this device whom the request can mean. Phones may be shared. */
async function findPeople(db: ReadDb, request: OfflinePasscodeRequest): Promise<Person[]> {
  // Rows without hash or salt, or with another algorithm, can't be checked here and are left out.
  // A null or empty algorithm counts as sha256.
  const people = await db.getAllAsync<Person>(
    `SELECT p.user_id, u.username, u.phone, u.is_active, p.passcode_hash, p.passcode_salt
     FROM user_passcodes p LEFT JOIN users u ON u.id = p.user_id
     WHERE p.passcode_hash IS NOT NULL AND p.passcode_salt IS NOT NULL
       AND LOWER(TRIM(COALESCE(NULLIF(p.algorithm, ''), 'sha256'))) = 'sha256'`,
  );
  // A membership id settles who is meant: name and number are ignored, and an unknown id finds
  // nobody.
  if (request.memberId) {
    const member = await db.getFirstAsync<{ user_id: string }>('SELECT user_id FROM store_members WHERE id = ?', [
      request.memberId,
    ]);
    return people.filter((person) => person.user_id === member?.user_id);
  }

  const username = request.username?.trim().toLowerCase();
  const named = people.filter((person) => username && person.username?.trim().toLowerCase() === username);
  const digits = normalizePhoneDigits(request.phone);
  // Without a number the name alone decides. With neither, the list is empty.
  if (!digits) return named;

  const loginPhones = await loadOfflineLoginPhonesByUserId(db);
  // Either number will do, the one in the person's row or the one they last signed in with.
  const called = people.filter(
    ({ user_id, phone }) => phonesMatch(phone, digits) || phonesMatch(loginPhones.get(user_id), digits),
  );
  // A number that nobody here has doesn't end the search, since the name can still find them.
  if (called.length === 0) return named;
  // On a shared number the name says who is meant; a name that changed since leaves the number to decide.
  const both = called.filter((person) => named.includes(person));
  return both.length > 0 ? both : called;
}

/**
 * Starts from the passcodes, so somebody without a membership still gives one row, with null for
 * the outlet and membership fields. The owner is the outlet's own owner_id or, if that is empty,
 * an active member with the role 'owner'. The list gets one mark per user, such as "?, ?" for two,
 * and the sorting sets the order of the choices.
 */
function loadMemberships(db: ReadDb, userIds: string[]): Promise<Membership[]> {
  return db.getAllAsync<Membership>(
    `SELECT m.store_id, s.name AS store_name, s.currency_code, s.tax_rate, s.phone AS store_phone,
       s.address_line1, s.address_line2, s.city, s.state_province, s.postal_code, s.email AS store_email,
       s.country_code AS store_country_code,
       COALESCE(NULLIF(s.owner_id, ''), (
         SELECT o.user_id FROM store_members o
         WHERE o.store_id = m.store_id AND o.role = 'owner' AND COALESCE(o.is_active, 1) != 0 LIMIT 1
       )) AS derived_owner_id,
       s.is_active AS store_is_active, s.created_at AS store_created_at, s.updated_at AS store_updated_at,
       p.user_id, u.username, u.email, u.phone, u.first_name, u.last_name, u.role AS user_role, m.role, m.id AS member_id, m.permissions,
       p.requires_rotation, p.version AS passcode_version, p.last_rotated_at, p.algorithm, m.status, m.is_active
     FROM user_passcodes p
     LEFT JOIN users u ON u.id = p.user_id
     LEFT JOIN store_members m ON m.user_id = p.user_id
     LEFT JOIN stores s ON s.id = m.store_id
     WHERE p.user_id IN (${userIds.map(() => '?').join(', ')})
     ORDER BY s.name, m.created_at, m.id`,
    userIds,
  );
}

/** A member who was let back in may still carry the mark of the deletion, so only status and flag count. */
const isActive = ({ status, is_active }: Membership) => (status || 'active') === 'active' && is_active !== 0;

function chooseMembership(rows: Membership[], { memberId, storeId }: OfflinePasscodeRequest): OfflinePasscodeResult {
  const now = nowIso();
  const memberships = rows.filter((row) => row.member_id !== null);
  // A membership id outweighs an outlet id. With neither, all memberships are meant.
  const meant = memberships.filter((row) =>
    memberId ? row.member_id === memberId : !storeId || row.store_id === storeId,
  );
  const mayEnter = meant.filter(isActive);
  // Refuses when the membership asked for is here but inactive, or when somebody has memberships
  // and none is active. Somebody active in s-shop who asks for s-kiosk without belonging there is
  // not refused: `meant` is empty, one membership is active, and they go on to the end without an
  // outlet.
  if (mayEnter.length === 0 && (meant.length > 0 || (memberships.length > 0 && !memberships.some(isActive)))) {
    throw noAccessError();
  }

  // A membership can have two rows, its own and the one this device made up for an outlet's owner.
  const outlets = new Map(mayEnter.map((row) => [`${row.store_id}:${row.user_id}`, mapRowToResult(row, now)]));
  // Of two rows with the same outlet and person, the later replaces the earlier in its place, so
  // they make one choice. Two people in one outlet stay apart, as in s-shop:u-kofi and
  // s-shop:u-esi.
  const [result, ...others] = outlets.values();
  if (others.length > 0) {
    throw new OfflinePasscodeError('Choose an outlet to sign in to.', 'ambiguous', [...outlets.values()].map(toChoice));
  }
  if (result) return result;

  // Somebody who belongs to no outlet here, or not to the one asked for, gets in without one.
  const [person] = rows;
  if (!person) throw noAccessError();
  // The first row may belong to an outlet that wasn't asked for, so its outlet, membership and
  // role are blanked before it becomes the result.
  return mapRowToResult({ ...person, store_id: null, member_id: null, role: null }, now);
}
