import { type LocalDb, type SqlValue, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { nowIso } from '@/lib/dates/time';
import { shouldApplyIncomingVisit } from '@/lib/field/visit-status';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { parseQueuePayload, type QueuePayload } from '@/lib/sync/outbox/queue-payload';
import { institutionLinkFromConflictHint } from '@/lib/sync/review/conflict-hint';
import { parseQueueTimestampMs } from '@/lib/sync/review/membership-loss';
import {
  type CustomerContacts,
  conflictRowStore,
  HOUR_MS,
  IDEMPOTENT_MONEY_TYPES,
  isIdempotentMoneyConflict,
  matchesCurrentMoneyMirror,
  STALE_REVIEW_TYPES,
  type StaleReviewTable,
  savedCustomerContacts,
  staleReviewTable,
} from '@/lib/sync/review/review-rules';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { localDataEvents } from '@/stores/local-data-events';
import { legacyPaymentStoreId, resolveQueueStoreId } from '../owner';

// Parked conflicts that settle themselves.

const STALE_AFTER_MS = 6 * HOUR_MS;

/** A server row in the form in which pulled changes come. */
interface SavedRowChange {
  table: string;
  operation: 'update';
  entity_id: string;
  data: ServerRow;
  server_timestamp: string;
}

/** Writes one change into its local table inside the open transaction; false when it couldn't. */
export type ApplyChange = (db: LocalDb, change: SavedRowChange) => Promise<boolean>;

/** True when the server already holds this money exactly as it was queued, and nothing here has changed it since. */
export async function moneyConflictMatches(
  db: LocalDb,
  row: OutboxEntry,
  payload: QueuePayload,
  serverRow: ServerRow,
  outletId: string,
): Promise<boolean> {
  const { entity_type: entityType, entity_id: entityId, operation } = row;
  if (!isIdempotentMoneyConflict({ entityType, entityId, operation, payload }, serverRow, outletId)) return false;
  const local = await db.getFirstAsync(`SELECT * FROM ${entityType} WHERE id = ?`, [entityId]);
  if (local && !matchesCurrentMoneyMirror(entityType, local, serverRow, outletId)) return false;
  return entityType !== 'payments' || (await legacyPaymentStoreId(db, row.payload)) === outletId;
}

type ReadRow = Pick<OutboxEntry, 'id' | 'sync_status' | 'payload' | 'last_conflict_at'>;

/** Closes the row, unless a push, a pull or a person has changed it since it was read. */
export async function acknowledgeReviewConflict(
  db: LocalDb,
  row: ReadRow,
  resolution: 'idempotent_money_duplicate' | 'stale_non_money_server_wins',
  at: string,
): Promise<boolean> {
  const { changes } = await db.runAsync(
    `UPDATE sync_queue SET sync_status = 'synced', conflict_resolution = ?, last_error = NULL, synced_at = ?,
       server_timestamp = ?, retry_count = 0, retry_policy_reason = NULL, processing_started_at = NULL
     WHERE id = ? AND sync_status = ? AND payload IS ? AND last_conflict_at IS ?`,
    [resolution, at, at, row.id, row.sync_status, row.payload, row.last_conflict_at],
  );
  return changes > 0;
}

const PARKED_CONFLICTS_SQL = `
  SELECT * FROM sync_queue
  WHERE sync_status = 'failed' AND retry_policy_reason IN ('needs_review', 'version_conflict')
    AND instr(payload, '"conflict_hint"') > 0`;

/** Settles the outlet's parked conflicts that need no person. The sync cycle runs it. */
export async function resolveAutomaticReviewConflicts(
  outletId: string | null | undefined,
  applyChange: ApplyChange,
  signal?: AbortSignal,
): Promise<void> {
  const storeId = normalizeId(outletId);
  if (!storeId) return;
  const at = nowIso();
  const types = [...IDEMPOTENT_MONEY_TYPES, ...STALE_REVIEW_TYPES, 'categories'];
  const rows = await withLocalDb((db) =>
    db.getAllAsync<OutboxEntry>(
      `${PARKED_CONFLICTS_SQL} AND entity_type IN (${sqliteInPlaceholders(types.length)})`,
      types,
    ),
  );
  for (const row of rows) {
    if (signal?.aborted) return;
    const payload = parseQueuePayload(row.payload);
    const serverRow = institutionLinkFromConflictHint(payload);
    if (!payload || !serverRow) continue;
    const conflict: ParkedConflict = { row, payload, serverRow, storeId, at };
    const table = staleReviewTable(row.entity_type);
    if (!table) await acknowledgeDuplicateMoney(conflict, signal);
    else if (isStale(conflict)) await settleStale(conflict, table, applyChange, signal);
  }
}

interface ParkedConflict {
  row: OutboxEntry;
  payload: QueuePayload;
  /** The server's copy at the time of the conflict. */
  serverRow: ServerRow;
  storeId: string;
  at: string;
}

async function acknowledgeDuplicateMoney(conflict: ParkedConflict, signal?: AbortSignal): Promise<void> {
  const { row, payload, serverRow, storeId, at } = conflict;
  const isSettled = await withDbTransaction(
    async (db) =>
      !signal?.aborted &&
      (await moneyConflictMatches(db, row, payload, serverRow, storeId)) &&
      !signal?.aborted &&
      (await acknowledgeReviewConflict(db, row, 'idempotent_money_duplicate', at)),
    'acknowledge-money-duplicate',
  );
  if (isSettled) noteAcknowledged(row);
}

export function noteAcknowledged({ id, entity_type }: OutboxEntry): void {
  console.debug('[syncService] review conflict acknowledged', { id, entityType: entity_type });
}

function isStale({ row, payload, at }: ParkedConflict): boolean {
  const parkedAt = parseQueueTimestampMs(row.last_conflict_at);
  const { conflict_hint: hint } = payload;
  const wasParked = isRecord(hint) && hint.strategy === 'needs_review';
  const isParked = wasParked || row.retry_policy_reason === 'version_conflict';
  return isParked && parkedAt !== null && Date.parse(at) - parkedAt >= STALE_AFTER_MS;
}

async function settleStale(
  conflict: ParkedConflict,
  table: StaleReviewTable,
  applyChange: ApplyChange,
  signal?: AbortSignal,
): Promise<void> {
  const { id, entity_type: entityType } = conflict.row;
  try {
    if (!(await resolveStaleReviewConflict(conflict, table, applyChange, signal))) return;
    console.log('[syncService] stale review conflict used saved version', { id, entityType });
    localDataEvents.emit({ source: 'background-sync', reason: 'stale-review-server-wins', tables: [table] });
  } catch (error) {
    if (!signal?.aborted) console.warn('[syncService] Saved review version could not be applied', id, error);
  }
}

/** Takes the server's copy into the local table and closes the row, both or neither. False leaves it to a person. */
async function resolveStaleReviewConflict(
  conflict: ParkedConflict,
  table: StaleReviewTable,
  applyChange: ApplyChange,
  signal?: AbortSignal,
): Promise<boolean> {
  const { row, payload, serverRow, storeId, at } = conflict;
  const keyColumn = table === 'store_settings' ? 'store_id' : 'id';
  if (!isUsableCopy(conflict, table, keyColumn)) return false;
  const contacts = table === 'customers' ? savedCustomerContacts(row.operation, payload, serverRow) : null;
  if (table === 'customers' && !contacts) return false;

  return withDbTransaction(async (db) => {
    if (signal?.aborted || (await resolveQueueStoreId(db, row)) !== storeId) return false;
    if (await hasOtherUnsentChange(db, row, table)) return false;
    const local = await db.getFirstAsync(`SELECT * FROM ${table} WHERE ${keyColumn} = ?`, [row.entity_id]);
    if (!local || !isOlderThanConflict(local, conflict)) return false;
    const isVisitReopened =
      table === 'agent_visits' &&
      !shouldApplyIncomingVisit({ localStatus: local.status, incomingStatus: serverRow.status });
    if (isVisitReopened || signal?.aborted) return false;
    if (!(await acknowledgeReviewConflict(db, row, 'stale_non_money_server_wins', at))) return false;

    if (contacts) {
      await writeContacts(db, row.entity_id, contacts, serverRow);
    } else {
      const data = { ...local, ...serverRow };
      const server_timestamp = String(serverRow.updated_at);
      const change = { table, operation: 'update', entity_id: row.entity_id, data, server_timestamp } as const;
      if (!(await applyChange(db, change))) throw new Error('Saved review version could not be applied');
    }
    if (signal?.aborted) throw new Error('Sync cancelled while resolving review');
    return true;
  }, 'stale-review-server-wins');
}

/** What a copy must have to stand in for the record: some answers carry only parts of it. */
const NEEDED_FIELDS: Readonly<Record<StaleReviewTable, (copy: ServerRow) => boolean>> = {
  products: (copy) => typeof copy.name === 'string',
  product_categories: (copy) => typeof copy.name === 'string',
  agent_visits: (copy) => typeof copy.status === 'string' && typeof copy.agent_user_id === 'string',
  store_settings: (copy) => 'payment_methods' in copy,
  customers: () => true,
};

function isUsableCopy(
  { row, payload, serverRow, storeId }: ParkedConflict,
  table: StaleReviewTable,
  keyColumn: string,
): boolean {
  return (
    row.operation !== 'delete' &&
    [serverRow, payload].every((record) => record[keyColumn] === row.entity_id) &&
    conflictRowStore(serverRow) === storeId &&
    parseQueueTimestampMs(serverRow.updated_at) !== null &&
    Number.isSafeInteger(serverRow.version) &&
    Number(serverRow.version) >= 1 &&
    serverRow.deleted_at === null &&
    NEEDED_FIELDS[table](serverRow)
  );
}

async function hasOtherUnsentChange(db: LocalDb, row: OutboxEntry, table: StaleReviewTable): Promise<boolean> {
  const other = await db.getFirstAsync(
    `SELECT 1 FROM sync_queue WHERE entity_type IN (?, ?) AND entity_id = ? AND id <> ?
       AND sync_status IN ('processing', 'pending', 'failed') LIMIT 1`,
    [table, table === 'product_categories' ? 'categories' : table, row.entity_id, row.id],
  );
  return other !== null;
}

/** False once anything newer than the conflict has happened to the record on this device. */
function isOlderThanConflict(
  local: Readonly<Record<string, SqlValue>>,
  { row, payload, serverRow, storeId }: ParkedConflict,
): boolean {
  if (local.deleted_at || normalizeId(local.store_id) !== storeId) return false;
  const updatedAt = parseQueueTimestampMs(local.updated_at);
  const queuedAt = parseQueueTimestampMs(payload.updated_at ?? row.client_timestamp) ?? 0;
  if (updatedAt === null || updatedAt > Math.max(parseQueueTimestampMs(serverRow.updated_at) ?? 0, queuedAt))
    return false;
  const ownVersion = Number(payload.version ?? 0) || 0;
  return typeof local.version !== 'number' || local.version <= Math.max(Number(serverRow.version), ownVersion + 1);
}

async function writeContacts(
  db: LocalDb,
  customerId: string,
  contacts: CustomerContacts,
  { version, updated_at }: ServerRow,
): Promise<void> {
  const values: Record<string, SqlValue> = { ...contacts, version: Number(version), updated_at: String(updated_at) };
  const columns = Object.keys(values).map((column) => `${column} = ?`);
  await db.runAsync(`UPDATE customers SET ${columns.join(', ')} WHERE id = ?`, [...Object.values(values), customerId]);
}
