/*
 * Reads and changes what the server keeps of a merchant's business profile, its documents and its
 * KYC status. The functions build their address with `merchantPath` and hand back what `apiClient`
 * answers. Saving the profile is the one call with two steps: it reads the present state first,
 * passes it through `extractMerchantProfileState`, and only then sends it with the changes laid
 * over it.
 */
import { type Changes, laidOver } from '@/lib/values/changes';
import { type ApiRequestOptions, apiClient } from '@/services/api';
import { merchantPath } from './paths';

export interface BusinessProfile {
  name: string;
  entity_type?: string | null;
  legal_name?: string | null;
  tin?: string | null;
  kyc_status?: string | null;
}

export interface BusinessDocument {
  id: string;
  doc_type: string;
  status: string;
  original_filename: string | null;
  mime_type: string | null;
}

export interface BusinessDetail {
  merchant: BusinessProfile;
  documents?: BusinessDocument[] | null;
}

export const getBusinessDetail = (merchantId: string): Promise<BusinessDetail> =>
  apiClient.get(merchantPath(merchantId, 'business'));

type BusinessIdentity = Pick<BusinessProfile, 'entity_type' | 'legal_name' | 'tin'>;

/** The server takes the profile whole. */
export async function updateBusinessProfile(
  merchantId: string,
  changes: Changes<BusinessIdentity>,
): Promise<BusinessProfile> {
  // Read afresh for each save, so that fields the caller didn't change go back with their present
  // values. If this read fails, nothing is sent.
  const {
    entityType: entity_type,
    legalName: legal_name,
    tin,
  } = extractMerchantProfileState(await getBusinessDetail(merchantId));
  // Back to the server's own names, which `changes` uses too. The entity type has been through the
  // fallback by now: with null stored and only `tin` changed, "individual" is sent along.
  const now: BusinessIdentity = { entity_type, legal_name, tin };
  return apiClient.put(merchantPath(merchantId, 'business'), laidOver(now, changes));
}

export const getBusinessKycSummary = (
  merchantId: string,
  options?: Pick<ApiRequestOptions, 'suppressPermissionDenied'>,
): Promise<{ kyc_status: string }> => apiClient.get(merchantPath(merchantId, 'kyc'), undefined, options);

/** `file_key` is the path that the file's upload was answered with. */
export const registerBusinessDocument = (
  merchantId: string,
  document: { doc_type: string; file_key: string; original_filename?: string | null; mime_type?: string | null },
): Promise<{ document: BusinessDocument }> => apiClient.post(merchantPath(merchantId, 'documents'), document);

export const getBusinessDocumentUrl = (merchantId: string, documentId: string): Promise<{ url: string }> =>
  apiClient.get(merchantPath(merchantId, 'documents', documentId, 'url'));

export const deleteBusinessDocument = (merchantId: string, documentId: string): Promise<{ kyc_status: string }> =>
  apiClient.delete(merchantPath(merchantId, 'documents', documentId));

/**
 * Fills the gaps so that callers needn't handle absent fields. Anything but exactly "business"
 * counts as "individual", null included. A missing KYC status becomes "not_started", and missing
 * documents an empty list.
 */
export function extractMerchantProfileState({ merchant, documents }: BusinessDetail) {
  return {
    merchantName: merchant.name,
    businessName: merchant.name,
    entityType: merchant.entity_type === 'business' ? 'business' : 'individual',
    legalName: merchant.legal_name ?? null,
    tin: merchant.tin ?? null,
    kycStatus: merchant.kyc_status ?? 'not_started',
    documents: documents ?? [],
  } as const;
}
