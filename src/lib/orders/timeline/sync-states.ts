/*
 * Reduces the rows of a sync queue to one state for each entity and puts that state on the
 * timeline steps it concerns. The rows are first folded into a map keyed by entity id; each step
 * then looks itself up there by its allocation id and its credit transaction id. Wherever two
 * states meet, the more severe one wins.
 */
import { wordOf } from '@/lib/values/words';

/** From mild to severe. */
const STATES = ['pending', 'failed', 'needs_review'] as const;

export type TimelineSyncState = (typeof STATES)[number];

export const TIMELINE_SYNC_STATE_LABEL: Readonly<Record<TimelineSyncState, string>> = {
  pending: 'Saved on this device · waiting to sync',
  failed: 'Sync failed · will retry',
  needs_review: 'Needs review before it can sync',
};

export interface QueueStateRow {
  entity_id: string | null;
  sync_status: string | null;
  retry_policy_reason: string | null;
}

export function syncStateFromQueueRow(row: Omit<QueueStateRow, 'entity_id'>): TimelineSyncState | null {
  const status = wordOf(row.sync_status);
  if (status === 'failed') return wordOf(row.retry_policy_reason) === 'needs_review' ? 'needs_review' : 'failed';
  return ['pending', 'processing', 'syncing'].includes(status) ? 'pending' : null;
}

/**
 * Filtering STATES instead of the arguments keeps the severity order, so pop gives the worst:
 * failed and pending give failed. Null and undefined match nothing, and without a match the result
 * is undefined.
 */
const mostSevere = (...states: (TimelineSyncState | null | undefined)[]) =>
  STATES.filter((state) => states.includes(state)).pop();

export function foldQueueRows(rows: readonly QueueStateRow[]): Map<string, TimelineSyncState> {
  const states = new Map<string, TimelineSyncState>();
  for (const row of rows) {
    const state = mostSevere(states.get(row.entity_id ?? ''), syncStateFromQueueRow(row));
    if (row.entity_id && state) states.set(row.entity_id, state);
  }
  return states;
}

export function annotateTimelineSyncStates<Step extends { allocationId?: string; creditTransactionId?: string }>(
  steps: readonly Step[],
  states: ReadonlyMap<string, TimelineSyncState>,
): (Step & { syncState?: TimelineSyncState })[] {
  return steps.map((step) => {
    const syncState = mostSevere(states.get(step.allocationId ?? ''), states.get(step.creditTransactionId ?? ''));
    return syncState ? { ...step, syncState } : step;
  });
}
