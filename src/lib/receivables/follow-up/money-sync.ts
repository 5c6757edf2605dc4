/*
 * Reduces the outbox's rows to one state per record, then the records behind a shown row to one
 * state. In both steps a need for review outranks waiting, so a problem can't be hidden by an
 * ordinary pending change.
 */
import { wordOf } from '@/lib/values/words';

// Whether a row of money has reached the server, by what the outbox says of it.

export type MoneyRowSyncState = 'synced' | 'on_device' | 'needs_review';
export type MoneyRowSyncStates = ReadonlyMap<string, MoneyRowSyncState>;

export const MONEY_ROW_SYNC_LABEL: Record<MoneyRowSyncState, string> = {
  synced: 'Synced',
  on_device: 'Saved on this device · waiting to sync',
  needs_review: 'Needs review',
};

export interface MoneyOutboxRow {
  entity_id: string;
  sync_status: string | null;
  retry_policy_reason: string | null;
}

export function moneyRowSyncStateById(rows: readonly MoneyOutboxRow[]): MoneyRowSyncStates {
  const states = new Map<string, MoneyRowSyncState>();
  for (const { entity_id: id, sync_status, retry_policy_reason } of rows) {
    const status = wordOf(sync_status);
    // A failed row counts as waiting unless its retry reason rules out another try.
    if (status === 'needs_review' || ['needs_review', 'non_retriable'].includes(wordOf(retry_policy_reason))) {
      // Set without a check, so it replaces a waiting state found earlier, whatever the order of
      // rows.
      states.set(id, 'needs_review');
    } else if (['pending', 'failed', 'processing', 'conflict'].includes(status) && !states.has(id)) {
      states.set(id, 'on_device');
    }
  }
  // Ids with no entry here read as synced.
  return states;
}

/** The worst state of the records behind one shown row. */
export const moneyRowSyncState = (
  states: MoneyRowSyncStates,
  ...ids: (string | null | undefined)[]
): MoneyRowSyncState =>
  (['needs_review', 'on_device'] as const).find((state) => ids.some((id) => id && states.get(id) === state)) ??
  'synced';
