import type { LocalDb, SqlValue } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { LOCAL_SCHEMA_FAULT_RETRY_REASON } from '@/db/faults/schema-fault';
import { nowIso } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr } from '@/lib/values/server-row';
import { OPEN_ROW_SQL } from '@/services/local-write/open-rows';
import { syncService } from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';
import { insertRelatedRows, RESTORED_TABLES } from './insert-related';
import { isPackOfOutlet, type RescuePack, type RescueQueueRow, verifyRescuePackChecksum } from './rescue-pack';

export interface ImportResult {
  ok: boolean;
  queueInserted: number;
  queueSkipped: number;
  relatedInserted: number;
  error?: string;
}

export const NOTHING_IMPORTED = { queueInserted: 0, queueSkipped: 0, relatedInserted: 0 };

export const importRefused = (error: string): ImportResult => ({ ok: false, ...NOTHING_IMPORTED, error });

/**
 * Queues again what the pack holds and this device lacks. One transaction: a sale that came without its outbox row would
 * be queued anew under another id, and a pack that fails must leave nothing.
 */
export async function importRescuePack(
  pack: RescuePack,
  { storeId, skipChecksum }: { storeId: string; skipChecksum?: boolean },
): Promise<ImportResult> {
  if (!isPackOfOutlet(pack, storeId)) return importRefused('This backup is for another store.');
  if (!skipChecksum && !verifyRescuePackChecksum(pack)) {
    return importRefused('Backup checksum failed — the file may be corrupted or edited.');
  }
  const counts = await withDbTransaction(async (db) => {
    const relatedInserted = await insertRelatedRows(db, isRecord(pack.related) ? pack.related : {}, storeId);
    const queueInserted = await insertQueueRows(db, pack.queue);
    return { queueInserted, queueSkipped: pack.queue.length - queueInserted, relatedInserted };
  }, 'rescue:import-queue');
  if (counts.relatedInserted > 0) {
    localDataEvents.emit({ source: 'local-write', reason: 'backup-restored', tables: RESTORED_TABLES });
  }
  await syncService.publishQueueSummaryToEvents();
  return { ok: true, ...counts };
}

const INSERT_SQL = `
  INSERT OR IGNORE INTO sync_queue (id, entity_type, entity_id, operation, payload, client_timestamp, sync_status,
    conflict_resolution, last_error, last_server_version, last_conflict_at, retry_policy_reason, retry_count, created_at,
    created_by_user_id, push_attempts, outbox_author_token)
  SELECT ?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11, ?12, ?13, ?14, ?15, ?16, ?17
  WHERE NOT EXISTS (SELECT 1 FROM sync_queue
    WHERE entity_type = ?2 AND entity_id = ?3 AND ${OPEN_ROW_SQL} AND operation = ?4 AND payload = ?5 AND rowid <= ?18)`;

/** Two equal rows of the pack itself are two changes: a name changed, changed again, and changed back. */
async function insertQueueRows(db: LocalDb, queue: readonly RescueQueueRow[]): Promise<number> {
  const before = await db.getFirstAsync<{ last: number | null }>('SELECT MAX(rowid) AS last FROM sync_queue');
  const rows = queue
    .filter((row) => [row.id, row.entity_type, row.entity_id, row.operation].every(filledText))
    .map((row) => [...queueValues(row), before?.last ?? 0]);
  return rows.length === 0 ? 0 : db.runRowsAsync(INSERT_SQL, rows);
}

function queueValues(row: RescueQueueRow): SqlValue[] {
  // It lacked a column in the database before. This one has them all, and adds none that would release the row.
  const isReleased = row.retry_policy_reason === LOCAL_SCHEMA_FAULT_RETRY_REASON;
  return [
    row.id,
    row.entity_type,
    row.entity_id,
    row.operation,
    isRecord(row.payload) ? JSON.stringify(row.payload) : row.payload || '{}',
    filledText(row.client_timestamp) ?? nowIso(),
    // What was on its way is sent again.
    row.sync_status === 'failed' && !isReleased ? 'failed' : 'pending',
    filledText(row.conflict_resolution),
    isReleased ? null : filledText(row.last_error),
    typeof row.last_server_version === 'number' ? row.last_server_version : null,
    filledText(row.last_conflict_at),
    isReleased ? null : filledText(row.retry_policy_reason),
    numberOr(row.retry_count, 0),
    filledText(row.created_at) ?? nowIso(),
    filledText(row.created_by_user_id),
    isReleased ? 0 : numberOr(row.push_attempts, 0),
    filledText(row.outbox_author_token),
  ];
}
