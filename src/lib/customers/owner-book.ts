import { isSalesRepJob } from '@/lib/access/job-roles';
import { ApiError } from '@/lib/api/api-error';
import type { GateRole } from '@/lib/permissions/roles';
import { trimmedText, wordOf } from '@/lib/values/words';
import { DEFAULT_CUSTOMER_NAME } from './walk-in';

// A named customer is in one sales rep's book or in the outlet's pool. Other reps reach them only while they cover them.

type Text = string | null | undefined;

export interface OwnerBookScope {
  /** "book" is the viewer's own customers and those covered. Without a viewer every scope is the whole outlet. */
  ownerBook?: 'all' | 'mine' | 'covering' | 'covering_scopes' | 'unclaimed' | 'book';
  viewerUserId?: Text;
  /** Null for the pool; left out for any owner. */
  coveringOwnerId?: Text;
  coveringScopeKeys?: readonly string[];
}

export const CUSTOMER_COVER_BADGE = 'Covering';
export const CUSTOMER_UNCLAIMED_BADGE = 'Unclaimed';
export const CUSTOMER_COVER_REQUIRED = 'CUSTOMER_COVER_REQUIRED';
export const CUSTOMER_ALREADY_CLAIMED = 'CUSTOMER_ALREADY_CLAIMED';
export const RECOMMEND_DELETE_MIN_REASON = 5;

export function customerDueScopeFromSalesRepViewerId(viewerUserId: Text): OwnerBookScope | undefined {
  return viewerUserId?.trim() ? { ownerBook: 'book', viewerUserId: viewerUserId.trim() } : undefined;
}

export const customerDueListScopeForMembership = (viewerUserId: Text, role: Text): OwnerBookScope | undefined =>
  isSalesRepJob(role) ? customerDueScopeFromSalesRepViewerId(viewerUserId) : undefined;

interface OwnedCustomer {
  id?: string;
  name?: Text;
  is_default?: boolean | number | null;
  is_active?: boolean | number | null;
  deleted_at?: Text;
  primary_owner_id?: Text;
}

export function isUnclaimedCustomer(customer: OwnedCustomer | null | undefined): boolean {
  if (!customer || customer.is_default || customer.deleted_at || Number(customer.is_active ?? 1) === 0) return false;
  return customer.name?.trim() !== DEFAULT_CUSTOMER_NAME && !customer.primary_owner_id?.trim();
}

export function isCustomerInSalesRepBook(
  customer: OwnedCustomer,
  repId: Text,
  coveredIds: Iterable<string> = [],
): boolean {
  if (!repId?.trim() || customer.is_default) return false;
  return customer.primary_owner_id === repId.trim() || [...coveredIds].includes(customer.id?.trim() ?? '');
}

export function customerMissingDataLabels(customer: {
  phone?: Text;
  address?: Text;
  town?: Text;
  latitude?: number | null;
  longitude?: number | null;
}): string[] {
  const labels: string[] = [];
  if (!customer.phone?.trim()) labels.push('No phone');
  if (!customer.address?.trim() && !customer.town?.trim()) labels.push('No address');
  if (!Number.isFinite(customer.latitude) || !Number.isFinite(customer.longitude)) labels.push('No GPS');
  return labels;
}

/** A rep's new customer is the rep's own; anybody else may hand one to a rep, or leave them in the pool. */
export function assignCreateOwnership(adding: { actorUserId: Text; actorRole: Text; pickedOwnerId?: Text }) {
  const actor = trimmedText(adding.actorUserId);
  const owner = isSalesRepJob(adding.actorRole) ? actor : trimmedText(adding.pickedOwnerId);
  return { created_by: actor, primary_owner_id: owner };
}

export function ownerDisplayName(user: { first_name?: Text; last_name?: Text; username?: Text } | null): string {
  const fullName = [user?.first_name, user?.last_name].map(trimmedText).filter(Boolean).join(' ');
  return fullName || trimmedText(user?.username) || 'Sales Rep';
}

export const isOpenCoverRow = (cover: { ends_at?: unknown; deleted_at?: unknown } | null | undefined): boolean =>
  cover != null && !cover.ends_at && !cover.deleted_at;

export const isCustomerCoverRequiredError = (error: unknown): boolean =>
  error instanceof ApiError && [error.payload?.code, error.reason].includes(CUSTOMER_COVER_REQUIRED);

/** A sales rep recommends a delete instead. */
export const canHardDeleteCustomer = (role: GateRole): boolean =>
  ['owner', 'admin', 'manager', 'merchant_admin'].includes(wordOf(role));

export const recruitingSummaryLabel = (created: number, owned: number): string =>
  `${created} recruited · ${owned} owned`;
