/*
 * Reads a store's activity for a period, turning a missing connection or a reported failure into a
 * thrown error.
 */
import { API_ERROR_REASON, ApiError } from '@/lib/api/api-error';
import { isOnline } from '@/lib/network';
import type { EscrowHistoryResult } from '@/lib/payouts/history';
import type { PayoutRange } from '@/lib/payouts/ledger';
import { escrowHistoryService } from '@/services/payouts/escrow-history';

/** The lists tell their failures. Thrown, they leave what was shown before. */
export function orThrow<Row>({ success, message, rows, partial = false }: EscrowHistoryResult<Row>) {
  if (!success) throw new Error(message);
  return { rows, partial };
}

/**
 * Throws rather than answering false, so callers just await it before their first request. The
 * reason marks the error as the device being offline.
 */
export async function requireConnection(): Promise<void> {
  if (await isOnline()) return;
  throw new ApiError('You are offline.', undefined, undefined, null, API_ERROR_REASON.DEVICE_OFFLINE);
}

export async function readPayoutActivity(storeId: string, range: PayoutRange) {
  await requireConnection();
  return orThrow(await escrowHistoryService.listActivity(storeId, range));
}
