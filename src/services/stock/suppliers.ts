/*
 * Passes supplier data between this app and the server in the field names the app uses. Creating
 * one checks the merchant first, then sends the supplier through the merchant API and maps the
 * saved record back. Listing reads the suppliers of an outlet and hands the raw answer to a
 * normalizer, which takes it as unknown and drops unusable rows instead of failing.
 */
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { apiClient, ofOutlet } from '@/services/api';
import { createMerchantSupplier } from '@/services/catalog/business-api-service/suppliers';

export interface OutletSupplier {
  id: string;
  vendor_name: string;
  contact_email?: string;
  contact_name?: string;
  contact_phone?: string;
  address?: string;
  store_url?: string;
  created_at: string;
}

export interface NewSupplier {
  merchant_id?: string | null;
  vendor_name: string;
  contact_email?: string;
  contact_name?: string;
  contact_phone?: string;
  address?: string;
  description?: string;
  store_url?: string;
}

export async function createSupplier(input: NewSupplier): Promise<Omit<OutletSupplier, 'created_at'>> {
  const { merchant_id, vendor_name, contact_email, contact_name, contact_phone, address, description, store_url } =
    input;
  // The type lets merchant_id be missing or null, so this check stops such input, and an empty id,
  // before a request is made.
  if (!merchant_id) throw new Error('merchant_id is required to create a supplier');
  const supplier = { name: vendor_name, contact_email, address, description, contact_name, contact_phone };
  const saved = await createMerchantSupplier(merchant_id, supplier);
  return { id: saved.id, vendor_name: saved.name, contact_email: saved.contact_email ?? undefined, store_url };
}

interface SupplierRequest {
  /** Without it, the session's outlet, which another tab may have moved. */
  storeId?: string;
  suppressPermissionDenied?: boolean;
}

/** Those that an outlet may receive from. */
export const getSuppliers = async ({ storeId, ...options }: SupplierRequest = {}): Promise<OutletSupplier[]> =>
  normalizeOutletSupplierRows(await apiClient.get('/warehouse/suppliers', ofOutlet(storeId), options));

/** The suppliers of an answer that is a list or holds one in `data`; those without id or name are left out. */
export function normalizeOutletSupplierRows(answer: unknown): OutletSupplier[] {
  const list = isRecord(answer) ? answer.data : answer;
  // An answer that holds no list gives an empty result rather than an error.
  return (Array.isArray(list) ? list : []).filter(isRecord).flatMap((row) => {
    // `||` lets an empty vendor_name fall back to name. One of blanks alone doesn't fall back: it
    // trims to nothing, and the row is dropped below.
    const vendor_name = String(row.vendor_name || row.name || '').trim();
    if (!row.id || !vendor_name) return [];
    return {
      id: String(row.id),
      vendor_name,
      contact_email: filledText(row.contact_email) ?? undefined,
      contact_name: filledText(row.contact_name) ?? undefined,
      contact_phone: filledText(row.contact_phone) ?? undefined,
      address: filledText(row.address) ?? undefined,
      store_url: filledText(row.store_url) ?? undefined,
      created_at: filledText(row.created_at) ?? '',
    };
  });
}
