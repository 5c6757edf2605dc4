import { randomUUID } from 'node:crypto';
import type { MemberRow, Row } from '../data/rows';
import type { Store, Writer } from '../data/store';
import { accessColumns, hasNoJob } from './roles';

// People whom the organisation has hired itself. They may work at several of its outlets, or at none yet.

export const hiredBy = (store: Store, merchantId: string | undefined, userId: string): Row | undefined =>
  store
    .all('merchant_members')
    .find((row) => row.merchant_id === merchantId && row.user_id === userId && row.is_active && !row.deleted_at);

const jobsWith = (store: Store, merchantId: string | undefined, userId: string): MemberRow[] =>
  store
    .having('store_members', 'user_id', userId)
    .filter((row) => store.get('stores', row.store_id)?.merchant_id === merchantId);

/**
 * Anybody can put a phone number on their team. Its holder belongs to a merchant only once they came onto the team of an
 * outlet themselves, unless the merchant made their account.
 */
export const isStrangerTo = (store: Store, merchantId: string | undefined, userId: string): boolean =>
  jobsWith(store, merchantId, userId).length === 0 && !hiredBy(store, merchantId, userId)?.is_own_account;

/** Who had an account before chooses their own passcode: it opens every outlet of theirs. */
export const hasMadeAccount = (store: Store, merchantId: string | undefined, userId: string): boolean =>
  jobsWith(store, merchantId, userId).some((row) => !row.passcode_withheld) ||
  Boolean(hiredBy(store, merchantId, userId)?.is_own_account);

export const isHiredAdmin = (store: Store, merchantId: string, userId: string): boolean =>
  hiredBy(store, merchantId, userId)?.role_key === 'admin' && !isStrangerTo(store, merchantId, userId);

/** For somebody who comes onto an outlet's team: an administrator stays one there, whatever the job. */
export const orgRoleAt = (store: Store, storeId: string, userId: string): 'admin' | null =>
  isHiredAdmin(store, String(store.get('stores', storeId)?.merchant_id), userId) ? 'admin' : null;

interface Person {
  merchantId: string;
  userId: string;
  by: string;
}

/** On the organisation's own list, with no outlet yet. */
export const hire = (write: Writer, { merchantId, userId, by }: Person, isOwnAccount: boolean): Row =>
  write.put('merchant_members', {
    id: randomUUID(),
    merchant_id: merchantId,
    user_id: userId,
    role_key: 'team_member',
    is_active: true,
    invited_by: by,
    is_own_account: isOwnAccount,
  });

/**
 * Makes somebody an administrator of the organisation, or takes it back, at every outlet where they work. Where they do
 * nothing but administer, their access goes and comes with that.
 */
export function setAdmin(write: Writer, store: Store, person: Person, isAdmin: boolean): void {
  const { merchantId, userId } = person;
  const hired = hiredBy(store, merchantId, userId);
  // Whom an outlet hired is on the organisation's own list for as long as they administer it, and never waits for an outlet.
  const only_administers = hired ? hired.only_administers === true : true;
  write.put('merchant_members', {
    id: (hired ?? hire(write, person, false)).id,
    role_key: isAdmin ? 'admin' : 'team_member',
    only_administers,
    is_active: isAdmin || !only_administers,
  });
  for (const member of jobsWith(store, merchantId, userId)) {
    const role_version = Number(member.role_version ?? 0) + 1;
    const isChanged = hasNoJob(member) && member.status === (isAdmin ? 'revoked' : 'active');
    write.put('store_members', {
      id: member.id,
      org_role: isAdmin ? 'admin' : null,
      role_version,
      ...(isChanged && accessColumns(isAdmin ? 'active' : 'revoked', store.now().toISOString())),
    });
  }
}

/** Whoever was taken off the last team of theirs no longer waits for an outlet. An administrator works without one. */
export function endHire(write: Writer, store: Store, merchantId: string, userId: string): void {
  const hired = hiredBy(store, merchantId, userId);
  const works = jobsWith(store, merchantId, userId).some((row) => row.status !== 'revoked');
  if (hired && hired.role_key !== 'admin' && !works) write.put('merchant_members', { id: hired.id, is_active: false });
}
