/** Names that a merchant has before anybody gave it one. They count as no name. */
const PLACEHOLDER_NAMES = ['merchant', 'my business'];

/**
 * Ignores case and outer spaces, so " My Business " is a placeholder. Anything but a string gives
 * false, which doesn't make it a usable name.
 */
export function isPlaceholderMerchantName(name: unknown): boolean {
  return typeof name === 'string' && PLACEHOLDER_NAMES.includes(name.trim().toLowerCase());
}

/**
 * Returns the trimmed name; a blank one trims to "" and becomes null, so callers can chain
 * fallbacks with ??.
 */
export const usableMerchantName = (name: unknown): string | null =>
  (typeof name === 'string' && !isPlaceholderMerchantName(name) && name.trim()) || null;

export function merchantIdentityLabel(
  merchant: { name?: unknown; legal_name?: unknown } | null | undefined,
): string | null {
  // The legal name steps in when the name is missing, blank or a placeholder.
  return usableMerchantName(merchant?.name) ?? usableMerchantName(merchant?.legal_name);
}

/**
 * Gives undefined when the id isn't listed, and the first match if it occurs twice.
 */
export function pickListedMerchantForIdentity<Merchant extends { id?: unknown }>(
  merchantId: string,
  merchants: readonly Merchant[],
): Merchant | undefined {
  return merchants.find(({ id }) => id === merchantId);
}

/** An individual's own name is never shown to customers: the shop's stands in for it. */
export function customerFacingMerchantName(merchant: {
  entityType?: string | null;
  name?: string | null;
  legalName?: string | null;
  firstStoreName?: string | null;
  storeName?: string | null;
}): string | null {
  // A missing or blank entity type counts as an individual, so the name isn't returned on that
  // ground by mistake.
  const isIndividual = (merchant.entityType?.trim().toLowerCase() || 'individual') === 'individual';
  const name = usableMerchantName(merchant.name);
  const legalName = usableMerchantName(merchant.legalName);
  if (name && !isIndividual) return name;
  // Reached by individuals and by businesses without a usable name. A legal name equal to the name
  // is passed over: with both "Ama Mensah" and the first store named "Corner Shop", the result is
  // "Corner Shop".
  if (legalName && legalName !== name) return legalName;
  return usableMerchantName(merchant.firstStoreName) ?? usableMerchantName(merchant.storeName);
}

const KYC_STATUS_LABELS: Readonly<Record<string, string>> = {
  approved: 'Verified',
  pending: 'Under review',
  rejected: 'Rejected',
};

/**
 * Null, undefined and unknown statuses all read "Not started".
 */
export const kycStatusLabel = (status: string | null | undefined): string =>
  KYC_STATUS_LABELS[status ?? ''] ?? 'Not started';

/**
 * Only the exact text "business" gives "Business"; case isn't ignored here.
 */
export const entityTypeLabel = (entityType: string | null | undefined): string =>
  entityType === 'business' ? 'Business' : 'Individual';
