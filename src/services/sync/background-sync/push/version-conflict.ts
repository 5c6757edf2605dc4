/*
 * Settles pushes that the server turned down because the record has moved on there. A conflict
 * comes in by itself, or several come inside the error of a refused request, and both ways end in
 * the same handler. It lets the server's customer stand when a row carries only a balance, merges
 * stock, agent visits and products where their merge functions give a result, and puts the rest up
 * for review. A merged product is also written to the local table, unless a later change of it
 * still waits to be sent.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { sqlOutboxStillSending } from '@/db/outbox-sql';
import { ApiError } from '@/lib/api/api-error';
import { nowIso } from '@/lib/dates/time';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { rebaseProductPatchOnServer } from '@/lib/sync/push/product-rebase';
import { type PushConflict, readPushConflicts } from '@/lib/sync/push/push-result';
import { localVisitEndWins, mergeAgentVisitConflict, mergeInventoryConflict } from '@/lib/sync/review/conflict-merge';
import { applyProductRow } from '@/services/catalog/catalog-rows';
import { syncService } from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';
import { carriesOnlyBalance, giveWayToServersCustomer } from './outdated-customer';

export type ConflictOutcome = 'rebased' | 'review' | 'acknowledged' | 'changed';

/** Another device saved the record first. The change is merged and queued again where that is safe, else reviewed. */
export async function handleVersionConflict(
  row: OutboxEntry,
  conflict: PushConflict | null | undefined,
  outletId: string | null,
  allowAutoMerge: boolean,
): Promise<ConflictOutcome> {
  if (carriesOnlyBalance(row)) return giveWayToServersCustomer(row, conflict?.server);
  // No conflict, no leave to merge, another entity type or a merge function that gives null: each
  // of them leaves this null, and the row goes to review.
  const merge = conflict && allowAutoMerge ? mergeConflict(row, conflict) : null;
  if (!conflict || !merge) return syncService.recordReviewConflict(row, conflict?.server ?? null, outletId);

  if (row.entity_type === 'products') await showMergedProduct(conflict, merge.payload, row);
  await syncService.resolveConflictByMerging(row.id, merge.payload, merge.strategy, {
    lastServerVersion: serverVersion(conflict),
    lastConflictAt: nowIso(),
    retryPolicyReason: 'auto_rebase',
  });
  return 'rebased';
}

function mergeConflict(row: OutboxEntry, conflict: PushConflict): { payload: QueuePayload; strategy: string } | null {
  const payload = parseQueuePayload(row.payload);
  // Passes null on, so that a merge function without an answer leads to review and not to an empty
  // payload in the queue.
  const as = (strategy: string, merged: QueuePayload | null) => merged && { payload: merged, strategy };
  switch (row.entity_type) {
    case 'inventory':
      return as('merge-inventory', mergeInventoryConflict(payload, conflict));
    case 'agent_visits': {
      // A visit is merged only if its payload could be read, the server sent its own row and the
      // local end wins over it.
      const hasLocalEnd = payload && conflict.server && localVisitEndWins(payload, conflict.server);
      return hasLocalEnd ? as('prefer_local_end', mergeAgentVisitConflict(payload, conflict)) : null;
    }
    case 'products':
      return as('rebase-product-intent', rebaseProductPatchOnServer(payload, conflict.server, conflict.message));
    default:
      return null;
  }
}

function serverVersion({ server }: PushConflict): number | null {
  // A missing or null version becomes NaN and then null, where Number(null) alone would have
  // passed for version 0. A version of "7" gives 7.
  const version = Number(server?.version ?? Number.NaN);
  return Number.isFinite(version) ? version : null;
}

/** The server's product at once, with the person's own changes over it: until they have been sent, no pull brings them. */
async function showMergedProduct(
  { server, entity_id }: PushConflict,
  merged: QueuePayload,
  row: OutboxEntry,
): Promise<void> {
  const id = server?.id ?? entity_id;
  if (!server || !id) return;
  const { store_id, tenant_id } = server;
  // The check and the write share one transaction, so that no newer change is queued between them
  // and then covered by this older one.
  await withDbTransaction(async (db) => {
    // The till must not go back to an old price while a newer one of its own is still on its way.
    if (!(await hasLaterChange(db, row))) await applyProductRow(db, { ...merged, store_id, tenant_id, id });
  }, `push-conflict:products:${id}`);
  localDataEvents.emit({ source: 'background-sync', reason: 'push-conflict:products', tables: ['products'] });
}

/**
 * Takes the rowid as the order of queuing: after a row with rowid 12, one with rowid 15 for the
 * same record counts if it is still to be sent. Once the row itself is gone, the subquery gives
 * NULL, no rowid compares as greater, and the answer is false.
 */
async function hasLaterChange(db: LocalDb, { id, entity_type, entity_id }: OutboxEntry): Promise<boolean> {
  const later = await db.getFirstAsync(
    `SELECT 1 FROM sync_queue WHERE entity_type = ? AND entity_id = ? AND ${sqlOutboxStillSending()}
       AND rowid > (SELECT rowid FROM sync_queue WHERE id = ?)`,
    [entity_type, entity_id, id],
  );
  return later !== null;
}

/** Some conflicts refuse the whole request and come with its error. Gives the rows that were dealt with. */
export async function handlePushConflicts(
  rows: readonly OutboxEntry[],
  error: unknown,
  outletId: string | null,
): Promise<Set<string>> {
  const handled = new Set<string>();
  const conflicts = error instanceof ApiError ? readPushConflicts(error.payload?.conflicts) : [];
  for (const conflict of conflicts) {
    const row = rows.find(({ id }) => id === conflict.id);
    // Skips ids that this push didn't hold, and a second conflict for the same row, which would
    // otherwise be merged twice.
    if (!row || handled.has(row.id)) continue;
    handled.add(row.id);
    await handleVersionConflict(row, conflict, outletId, true);
  }
  return handled;
}
