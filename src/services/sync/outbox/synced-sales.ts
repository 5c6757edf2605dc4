import type { LocalDb } from '@/db';
import { nowIso } from '@/lib/dates/time';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';

export interface SavedRow {
  row: Pick<OutboxEntry, 'id' | 'entity_type' | 'entity_id'>;
  /** When the server saved it, by the server's clock. */
  serverTimestamp?: string | null;
}

/**
 * Marks the sales behind these rows as safe on the server; rows of another kind are left out. It belongs into the
 * transaction that closes the rows: a sale that counts as unsent without one keeps the server's copy out for good, and
 * is queued anew one day.
 */
export async function markLocalRecordsSynced(db: LocalDb, saved: readonly SavedRow[]): Promise<void> {
  const sales = saved
    .filter(({ row }) => row.entity_type === 'transactions')
    .map(({ row, serverTimestamp }) => ({ id: saleIdOf(row.entity_id), time: serverTimestamp || nowIso() }))
    .filter(({ id }) => id !== '');
  if (sales.length === 0) return;
  const values = sales.map(({ id, time }) => [time, id]);
  await db.runRowsAsync('UPDATE transactions SET synced = 1, upload_intent = 0, updated_at = ? WHERE id = ?', values);
  await db.runRowsAsync('UPDATE sales SET synced = 1, updated_at = ? WHERE id = ? AND synced = 0', values);
}

/** The sale's id stands last, behind its outlet's. */
function saleIdOf(entityId: string): string {
  const saleId = entityId.trim().split(':').at(-1) ?? '';
  if (!saleId) console.warn('[backgroundSync] markLocalRecordSynced: empty entity_id');
  return saleId;
}
