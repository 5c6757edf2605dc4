import { isRecord } from '@/lib/values/guards';
import { CONTROL_CENTRE_HOME_HREF, type NoOutletLanding, STORE_SELECTION_HREF } from './routes';

// Where somebody goes after signing in, and where without an open outlet, by the outlets that they belong to.

/** Their home without an outlet is the merchant hub. */
export const MERCHANT_HOME_ROLES: readonly string[] = ['owner', 'admin'];
export const TILL_ROLES: readonly string[] = ['cashier', 'storekeeper'];

/** An outlet that the user belongs to. */
export interface StoreMembershipSummary {
  id: string;
  name: string;
  /** The job in the outlet. */
  role: string;
  orgRole: 'admin' | null;
  merchantId: string | null;
  storeCode: string | null;
  logoUrl: string | null;
  platformChannelId: string | null;
  platformChannelSource: string | null;
  target: unknown;
  currencyCode: string | null;
  countryCode: string | null;
  timezone: string | null;
}

export interface MerchantMembership {
  id: string;
  name: string;
  isOwner: boolean;
  memberRoleKey: string | null;
}

export type PostLoginDestination =
  | { type: 'auto-enter'; storeId: string }
  | { type: 'waiting-room'; merchantId: string }
  | { type: 'account-home' }
  | { type: 'merchant-picker' }
  | { type: 'outlet-picker' }
  | { type: 'merchant-home'; merchantId: string | null };

type Role = string | null | undefined;

export const isMerchantHomeRole = (role: Role): boolean => Boolean(role) && MERCHANT_HOME_ROLES.includes(role ?? '');
export const isTillRole = (role: Role): boolean => Boolean(role) && TILL_ROLES.includes(role ?? '');

/** Who administers the organisation lands as its administrator, whatever their job in the outlet. */
export function landingRoleForStore({ role, orgRole }: Pick<StoreMembershipSummary, 'role' | 'orgRole'>): string {
  return orgRole === 'admin' && role !== 'owner' ? 'admin' : role;
}

/** Whether somebody belongs in the Control Centre. The account's role says nothing: it is "owner" for all who once signed up. */
export function hasMerchantHomeStore(stores: readonly Pick<StoreMembershipSummary, 'role' | 'orgRole'>[]): boolean {
  return stores.some((store) => isMerchantHomeRole(landingRoleForStore(store)));
}

export function groupStoresByMerchant(
  stores: readonly StoreMembershipSummary[],
): Map<string | null, StoreMembershipSummary[]> {
  const groups = new Map<string | null, StoreMembershipSummary[]>();
  for (const store of stores) {
    const group = groups.get(store.merchantId);
    if (group) group.push(store);
    else groups.set(store.merchantId, [store]);
  }
  return groups;
}

export function resolvePostLoginDestination(
  stores: readonly StoreMembershipSummary[],
  _deviceAllowlist?: unknown,
  merchants: readonly MerchantMembership[] = [],
): PostLoginDestination {
  const [first] = stores;
  if (!first) {
    const employer = merchants.find(({ isOwner, memberRoleKey }) => !isOwner && !isMerchantHomeRole(memberRoleKey));
    return employer ? { type: 'waiting-room', merchantId: employer.id } : { type: 'account-home' };
  }
  const runsMerchant = hasMerchantHomeStore(stores);
  const merchantIds = new Set(stores.map(({ merchantId }) => merchantId).filter(Boolean));
  if (stores.length === 1 && !runsMerchant) return { type: 'auto-enter', storeId: first.id };
  if (!runsMerchant) return { type: 'outlet-picker' };
  if (merchantIds.size > 1) return { type: 'merchant-picker' };
  return { type: 'merchant-home', merchantId: [...merchantIds][0] ?? null };
}

/** Somebody whose role isn't known gets the hub: it is home to people without any outlet, too. */
export function resolveNoOutletLanding(role: Role): NoOutletLanding {
  return role && !isMerchantHomeRole(role) ? STORE_SELECTION_HREF : CONTROL_CENTRE_HOME_HREF;
}

const textOrNull = (value: unknown) => (typeof value === 'string' && value ? value : null);

/** Takes outlet records as the server or this device's cache has them, whichever way their keys are written. */
export function toStoreMembershipSummaries(records: readonly unknown[]): StoreMembershipSummary[] {
  return records.filter(isRecord).map((record) => ({
    id: String(record.id),
    name: textOrNull(record.name) ?? 'Outlet',
    role: textOrNull(record.role) ?? 'cashier',
    orgRole: record.orgRole === 'admin' || record.org_role === 'admin' ? 'admin' : null,
    merchantId: textOrNull(record.merchantId) ?? textOrNull(record.merchant_id),
    storeCode: textOrNull(record.storeCode) ?? textOrNull(record.store_code),
    logoUrl: textOrNull(record.logoUrl),
    platformChannelId: textOrNull(record.platformChannelId),
    platformChannelSource: textOrNull(record.platformChannelSource),
    target: record.target ?? null,
    currencyCode: textOrNull(record.currencyCode) ?? textOrNull(record.currency_code),
    countryCode: textOrNull(record.countryCode) ?? textOrNull(record.country_code),
    timezone: textOrNull(record.timezone),
  }));
}

export function pickDefaultMerchantId(
  stores: readonly StoreMembershipSummary[],
  preferredMerchantId?: string | null,
): string | null {
  const ids = stores.map(({ merchantId }) => merchantId);
  if (preferredMerchantId && ids.includes(preferredMerchantId)) return preferredMerchantId;
  return ids.find(Boolean) ?? null;
}

/**
 * Which organisation is meant: that of the address or of the open outlet. Without either it is the one last seen here if
 * the person runs it, else the first that they run: somebody may own a shop and work at another's.
 */
export function pickOrganisation(
  stores: readonly StoreMembershipSummary[],
  named: string | null | undefined,
  lastSeen: string | null,
): string | null {
  const run = stores.filter((store) => isMerchantHomeRole(landingRoleForStore(store)));
  const isNamed = Boolean(named) && stores.some(({ merchantId }) => merchantId === named);
  return isNamed
    ? pickDefaultMerchantId(stores, named)
    : pickDefaultMerchantId(run.length > 0 ? run : stores, lastSeen);
}
