/*
 * Turns reps, customers and filter keys into the chips, labels and search text of a list of
 * customers by owner. A filter has two forms, a string key and a tagged object: the chip builder
 * and `managerRepBookFilterKey` write keys, `parseManagerRepBookFilter` reads them, and shared
 * constants keep both sides in step. Chips and cover lines shorten names through `firstNameOf`.
 */
import { ownerDisplayName } from '@/lib/customers/owner-book';

// A manager's view of whose book each customer is in. Reps are named short: by their first names.

type Text = string | null | undefined;

export const MANAGER_REP_BOOK_POOL_KEY = 'pool';
export const MANAGER_REP_BOOK_ALL_KEY = 'all';
export const STORE_POOL_LABEL = 'Store pool';
/**
 * The prefix keeps owners apart from the fixed keys: a user with the id "pool" becomes
 * "owner:pool".
 */
const OWNER_KEY = 'owner:';

export type ManagerRepBookFilter = { kind: 'all' } | { kind: 'pool' } | { kind: 'owner'; ownerUserId: string };

export interface ManagerRepBookChip {
  /** As `managerRepBookFilterKey` has it. */
  key: string;
  kind: ManagerRepBookFilter['kind'];
  label: string;
  ownerUserId?: string;
}

/**
 * A blank name splits into one empty piece, so `||` is needed for the fallback; `??` would let the
 * empty text through.
 */
export const firstNameOf = (name: Text): string => name?.trim().split(/\s+/)[0] || 'Sales Rep';

export const ownerChipLabel = (name: Text, onLeave: boolean): string =>
  `${firstNameOf(name)}${onLeave ? ' (leave)' : ''}`;

/**
 * Null, not empty text, so that `??` in `mobileOwnerCoverSubtitle` goes on to the owner.
 */
export const coveringLine = (name: Text): string | null => (name?.trim() ? `Cover: ${firstNameOf(name)}` : null);

export const territoryLabel = (town: Text, address: Text): string | null => town?.trim() || address?.trim() || null;

interface SearchedCustomer {
  name?: Text;
  phone?: Text;
  town?: Text;
  address?: Text;
  institution_name?: Text;
}

export const managerRepBookSearchHaystack = (customer: SearchedCustomer): string =>
  [customer.name, customer.phone, customer.town, customer.address, customer.institution_name]
    .map((text) => text?.trim().toLowerCase())
    .filter(Boolean)
    .join(' ');

/**
 * A blank query matches every customer, since any text includes the empty one.
 */
export const matchesManagerRepBookSearch = (customer: SearchedCustomer, query: string): boolean =>
  managerRepBookSearchHaystack(customer).includes(query.trim().toLowerCase());

export function buildManagerRepBookChips(asked: {
  reps: readonly { userId: string; displayName: string }[];
  leaveOwnerIds?: ReadonlySet<string>;
  includePool: boolean;
}): ManagerRepBookChip[] {
  const { reps, leaveOwnerIds, includePool } = asked;
  // Sorts a copy, because `sort` works in place and the list is the caller's. The full name
  // decides, so reps who share a first name stand by surname.
  const owners = [...reps]
    .sort((a, b) => a.displayName.localeCompare(b.displayName))
    .map(({ userId, displayName }): ManagerRepBookChip => {
      const label = ownerChipLabel(displayName, leaveOwnerIds?.has(userId) ?? false);
      return { key: `${OWNER_KEY}${userId}`, kind: 'owner', label, ownerUserId: userId };
    });
  return [
    { key: MANAGER_REP_BOOK_ALL_KEY, kind: 'all', label: 'All' },
    ...owners,
    ...(includePool
      ? [{ key: MANAGER_REP_BOOK_POOL_KEY, kind: 'pool', label: STORE_POOL_LABEL } satisfies ManagerRepBookChip]
      : []),
  ];
}

/**
 * Never fails: "owner: e " gives the id "e", while "owner:" without an id, or an unknown key,
 * gives all.
 */
export function parseManagerRepBookFilter(key: Text): ManagerRepBookFilter {
  const text = key?.trim() ?? '';
  if (text === MANAGER_REP_BOOK_POOL_KEY) return { kind: 'pool' };
  const ownerUserId = text.startsWith(OWNER_KEY) ? text.slice(OWNER_KEY.length).trim() : '';
  return ownerUserId ? { kind: 'owner', ownerUserId } : { kind: 'all' };
}

export function managerRepBookFilterKey(filter: ManagerRepBookFilter): string {
  if (filter.kind === 'owner') return `${OWNER_KEY}${filter.ownerUserId}`;
  return filter.kind === 'pool' ? MANAGER_REP_BOOK_POOL_KEY : MANAGER_REP_BOOK_ALL_KEY;
}

export const ownerDisplayOrPool = (ownerUserId: Text, user: Parameters<typeof ownerDisplayName>[0]): string =>
  ownerUserId ? ownerDisplayName(user) : STORE_POOL_LABEL;

export function mobileOwnerCoverSubtitle(row: {
  phone?: Text;
  ownerName?: Text;
  coverRepName?: Text;
  area?: Text;
}): string {
  const who = coveringLine(row.coverRepName) ?? firstNameOf(row.ownerName?.trim() || STORE_POOL_LABEL);
  return [row.phone?.trim(), who, row.area?.trim()].filter(Boolean).join(' · ');
}

/**
 * Null for zero, negative and non-finite counts.
 */
export const ordersCountLabel = (count: number): string | null =>
  Number.isFinite(count) && count > 0 ? `${count} ${count === 1 ? 'order' : 'orders'}` : null;
