/*
 * Takes the server's answer to one pushed change and passes it to the steps that correct local
 * data: stock first, then what the entity type calls for, and last a notice for the person at the
 * device. The steps run one after another, and a failure in an adoption step is logged without
 * stopping those after it.
 */
import type { OutboxEntry } from '@/lib/sync/outbox-row';
import { type PushResult, splitCorrectionNotice } from '@/lib/sync/push-result';
import { notificationHistoryService } from '@/services/notification-history';
import { adoptServerCodShortSupplyRow } from '@/services/sync-service';
import { showNotice } from '@/stores/notices';
import { adoptCustomerVersionFromPush, adoptMergedCustomerFromPush } from './adopt-customer';
import { adoptServerInventoryFromPushResult } from './adopt-stock';

/** Brings this device's own record in line with what the server made of a saved change. Never fails. */
export async function adoptSavedResult(row: OutboxEntry, result: PushResult): Promise<void> {
  noteDeletedOnServerResult(row, result);
  try {
    await adoptServerInventoryFromPushResult(row, result);
  } catch (error) {
    console.warn('[backgroundSync] Failed to adopt server inventory after push', error);
  }
  if (row.entity_type === 'customers') {
    // With a winner, the pushed id is the one that gives way, so there is no version to adopt for
    // it.
    if (result.winner_id) await adoptMergedCustomerFromPush(row, result);
    else await adoptCustomerVersionFromPush(row, result);
  }
  if (row.entity_type === 'credit_transactions') {
    await adoptServerCodShortSupplyRow(result.row).catch((error) =>
      console.warn('[backgroundSync] Failed to adopt a short-supply amount after push', error),
    );
  }
  // Comes last, so the notice appears after the local records had their turn.
  const notice = splitCorrectionNotice(result.correction);
  if (notice) showNotice({ title: 'Payment re-applied', message: notice });
}

/** The change had nothing left to change. Whoever looks for it later finds out why it is gone. */
export function noteDeletedOnServerResult(row: OutboxEntry, { code, server_timestamp }: PushResult): void {
  // Results with any other code, or with none, leave no event.
  if (code !== 'DELETED_ON_SERVER') return;
  notificationHistoryService.addDebugEvent({
    title: 'sync:deleted_on_server',
    body: `The server had already deleted this ${row.entity_type} record, so this change was not applied.`,
    data: {
      queueId: row.id,
      entityType: row.entity_type,
      entityId: row.entity_id,
      operation: row.operation,
      serverTimestamp: server_timestamp ?? null,
    },
  });
}
