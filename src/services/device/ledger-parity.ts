import type { LedgerParity } from '@/lib/sync/drift/ledger-parity';
import { apiClient } from '@/services/api';

/** Days in UTC; an empty one sets no limit. Stock is compared as it stands now. */
export function fetchLedgerParity(storeId: string, days: { from: string; to: string }): Promise<LedgerParity> {
  return apiClient.get(`/stores/${encodeURIComponent(storeId)}/ledger-parity?from=${days.from}&to=${days.to}`);
}
