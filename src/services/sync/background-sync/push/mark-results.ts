import { withDbTransaction } from '@/db/db-queue';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { pushResultStoredOnServer } from '@/lib/sync/push/push-result';
import { healLocalPlaceholderIds, syncService } from '@/services/sync/outbox';
import { readActiveAuthSessionContext } from '../sync-session';
import { adoptMergedCustomerFromPush, announceMergedCustomers } from './adopt-customer';
import { adoptSavedResults } from './adopt-saved';
import { settleUnsavedRow } from './settle-unsaved';
import type { AnsweredRow, PushOutcome, Settlement } from './types';

export interface MarkOptions {
  /** For a row that the server said nothing about. */
  defaultError?: string;
  /**
   * False leaves refusals that need more than a mark, and merges of version conflicts, to the next sync cycle. For a
   * push ahead of a download, which replaces the local tables anyway.
   */
  settlesRefusals?: boolean;
}

export interface MarkedRows {
  succeeded: number;
  /** Refused, or not answered. Rows that only wait for something are none of both. */
  failed: number;
  /** Merged with the server's newer record, and ready to go out again. */
  rebasedIds: string[];
}

/** Marks each row by what the server answered for it. Rows that were not sent stay as they are. */
export async function markPushedRows(
  rows: readonly OutboxEntry[],
  outcome: PushOutcome,
  { defaultError = 'The server did not answer for this change', settlesRefusals = true }: MarkOptions = {},
): Promise<MarkedRows> {
  const results = new Map(outcome.results.map((result) => [result.id, result]));
  const answered = rows.flatMap((row) => {
    const result = results.get(row.id);
    return result ? [{ row, result }] : [];
  });
  const saved = answered.filter(({ result }) => pushResultStoredOnServer(result));
  await markSaved(saved);

  const settlements = new Map<string, Settlement>();
  const session = await readActiveAuthSessionContext();
  for (const { row, result } of answered) {
    if (pushResultStoredOnServer(result)) continue;
    const context = { session, outcome, defaultError, settlesRefusals };
    settlements.set(row.id, await settleUnsavedRow(row, result, context));
  }
  if (idsWith(settlements, 'needs_new_id').length > 0) await healLocalPlaceholderIds();

  const unsent = new Set(outcome.unsent?.ids);
  const unanswered = rows.filter(({ id }) => !results.has(id) && !unsent.has(id));
  for (const { id } of unanswered) await syncService.markFailed(id, defaultError);
  // Now: a download flushes the outbox without putting it in order first.
  if (saved.length > 0 && saved.length < rows.length) await syncService.retireOvertakenEdits();
  return {
    succeeded: saved.length,
    failed: idsWith(settlements, 'refused').length + unanswered.length,
    rebasedIds: idsWith(settlements, 'rebased'),
  };
}

/** First all marks, then what the answers bring: figures are taken over without the changes that they contain. */
async function markSaved(saved: readonly AnsweredRow[]): Promise<void> {
  if (saved.length === 0) return;
  const marks = saved.map(({ row, result }) => ({ row, serverTimestamp: result.server_timestamp }));
  // With its outbox row a change loses what would bring it up again, and a merged customer comes with no pull: both are
  // written together.
  const merges = await withDbTransaction(async (db, turn) => {
    await syncService.markAllSynced(db, marks);
    return adoptMergedCustomerFromPush(saved, turn);
  }, 'outbox:saved');
  announceMergedCustomers(merges);
  await adoptSavedResults(saved);
}

const idsWith = (settlements: ReadonlyMap<string, Settlement>, wanted: Settlement): string[] =>
  [...settlements].filter(([, settlement]) => settlement === wanted).map(([id]) => id);
