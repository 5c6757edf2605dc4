/*
 * Finds the one outlet that a ledger row belongs to from up to four ids, and refuses when there is
 * none or when they differ. A refusal is returned and not thrown, with the four ids as they were
 * read, so callers must check ok before they use storeId.
 */
import type { ServerRow } from '@/lib/values/server-row';

type CreditScopeSource = 'store_id' | 'tenant_id' | 'context_store_id' | 'customer_store_id';

export interface CreditScopeInput {
  store_id?: unknown;
  tenant_id?: unknown;
  /** The outlet that is open, or being written. */
  contextStoreId?: unknown;
  customer?: ServerRow | null;
}

interface CreditScopeError {
  code: 'MISSING_CREDIT_SCOPE' | 'INVALID_CREDIT_SCOPE';
  message: string;
  candidates: {
    store_id: string | null;
    tenant_id: string | null;
    contextStoreId: string | null;
    customerStoreId: string | null;
  };
}

export type CreditScope =
  { ok: true; storeId: string; source: CreditScopeSource } | { ok: false; error: CreditScopeError };

/** The outlet that a ledger row from outside belongs to. Money never crosses from one outlet to another. */
export function resolveCreditTransactionScope(input: CreditScopeInput): CreditScope {
  const candidates = {
    store_id: idText(input.store_id),
    tenant_id: idText(input.tenant_id),
    contextStoreId: idText(input.contextStoreId),
    customerStoreId: idText(input.customer?.store_id),
  };
  // The order decides only which source is reported. The outlet would be the same in any order,
  // because the ids that are present must agree.
  const sources = [
    ['store_id', candidates.store_id],
    ['tenant_id', candidates.tenant_id],
    ['context_store_id', candidates.contextStoreId],
    ['customer_store_id', candidates.customerStoreId],
  ] as const;

  const [source, storeId] = sources.find(([, id]) => id !== null) ?? [null, null];
  if (source === null || storeId === null) {
    const message = 'Credit transaction is missing store scope (store_id/tenant_id/context/customer).';
    return { ok: false, error: { code: 'MISSING_CREDIT_SCOPE', message, candidates } };
  }
  // Missing ids don't object. A store_id of "a" with a customer of outlet "b" is refused, even
  // though the first one was found.
  if (sources.some(([, id]) => id !== null && id !== storeId)) {
    const message = 'Credit transaction scope candidates disagree; refusing a cross-outlet local write.';
    return { ok: false, error: { code: 'INVALID_CREDIT_SCOPE', message, candidates } };
  }
  return { ok: true, storeId, source };
}

/**
 * Ids are compared as trimmed text, so the number 12 and " 12 " agree. Blank text counts as
 * missing.
 */
function idText(value: unknown): string | null {
  return value === undefined || value === null ? null : String(value).trim() || null;
}
