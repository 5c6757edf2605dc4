/*
 * Fetches an outlet's escrow transfers or its escrow activity and turns either answer into the
 * same result shape. Each list is described by a small record holding its path, row keys,
 * normaliser and fallback message, and one generic loader does the work for both. Refusals and
 * exceptions come back as unsuccessful results with no rows, so callers must look at the success
 * flag before they read an empty list as no history.
 */
import {
  type EscrowActivityEvent,
  type EscrowHistoryResult,
  type EscrowTransfer,
  normalizeEscrowActivity,
  normalizeEscrowTransfer,
  pickEscrowHistoryRows,
} from '@/lib/payouts/history';
import type { PayoutRange } from '@/lib/payouts/ledger';
import { messageOr } from '@/lib/values/error-message';
import { isRecord } from '@/lib/values/guards';
import { trimmedText } from '@/lib/values/words';
import { apiClient } from '../api';

interface HistoryList<Row> {
  path: string;
  keys: string[];
  /**
   * Called through map, so `place` is the row's index in the list, starting from 0.
   */
  normalize: (wire: Record<string, unknown>, place: number) => Row;
  fallback: string;
}

const TRANSFERS: HistoryList<EscrowTransfer> = {
  path: '/payments/escrow/transfers',
  keys: ['items', 'transfers'],
  normalize: normalizeEscrowTransfer,
  fallback: 'Could not load payout history',
};

const ACTIVITY: HistoryList<EscrowActivityEvent> = {
  path: '/payments/escrow/activity',
  keys: ['items', 'events', 'activity'],
  normalize: normalizeEscrowActivity,
  fallback: 'Could not load activity',
};

async function load<Row>(
  { path, keys, normalize, fallback }: HistoryList<Row>,
  storeId: string,
  range?: PayoutRange,
): Promise<EscrowHistoryResult<Row>> {
  const query = new URLSearchParams({ store_id: storeId });
  // A missing bound is left out of the query altogether, which keeps the text "null" from being
  // sent as a date.
  if (range?.start) query.set('start', range.start);
  if (range?.end) query.set('end', range.end);
  try {
    const answer = await apiClient.get<unknown>(`${path}?${query}`);
    if (isRecord(answer) && answer.success === false)
      return { success: false, rows: [], message: trimmedText(answer.error) ?? fallback };
    // Counts as partial unless the server says `partial: false` outright; an answer without the
    // field, or a bare array, is treated as incomplete.
    const partial = !(isRecord(answer) && answer.partial === false);
    return { success: true, rows: pickEscrowHistoryRows(answer, keys).map(normalize), partial };
  } catch (error) {
    return { success: false, rows: [], message: messageOr(error, fallback) };
  }
}

/** What left the escrow for an outlet, and all that happened to its money there. A failure is told, never thrown. */
export const escrowHistoryService = {
  listTransfers: (storeId: string, range?: PayoutRange) => load(TRANSFERS, storeId, range),
  listActivity: (storeId: string, range?: PayoutRange) => load(ACTIVITY, storeId, range),
};
