import type { LocalDb } from '@/db';
import { type QueueToken, withDbTransaction } from '@/db/db-queue';
import { NO_DISCARD_OUTBOX_TYPES } from '@/db/outbox-sql';
import { sqliteInPlaceholders } from '@/db/sql-helpers';
import { nowIso } from '@/lib/dates/time';
import { EARLIER_BALANCE_LINE_ID } from '@/lib/receivables/earlier-balance';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { isLocalPlaceholderId, uuidForLocalPlaceholder } from '@/lib/sync/outbox/sync-ids';
import { isRecord } from '@/lib/values/guards';
import { OPEN_ROW_SQL } from '@/services/local-write/open-rows';

/**
 * Older versions gave money records ids of their own making, which the server doesn't take. The heal gives each the UUID
 * that belongs to it, everywhere at once, and queues what was unsent again.
 */

type TableColumns = readonly [table: string, columns: readonly string[]];

const MONEY_COLUMNS: readonly TableColumns[] = [
  ['transactions', ['id']],
  ['sales', ['id']],
  ['credit_transactions', ['id', 'transaction_id']],
  ['payment_allocations', ['id', 'credit_transaction_id', 'sale_id']],
  ['payment_balance_allocations', ['id', 'credit_transaction_id']],
  ['use_credit_allocations', ['id', 'sale_id']],
];

/** What belongs to a sale follows it to its new id. */
const SALE_REFERENCES: readonly TableColumns[] = [
  ['transaction_items', ['transaction_id']],
  ['sales', ['legacy_transaction_id']],
  ['sale_items', ['sale_id']],
  ['sale_returns', ['sale_id']],
  ['sale_price_adjustments', ['sale_id']],
  ['sale_allocation_paid_marks', ['sale_id']],
  ['payments', ['transaction_id']],
  ['receipts', ['transaction_id']],
  ['fiscal_events', ['sale_id']],
  ['fulfillment_batch_items', ['sale_id']],
  ['inventory_adjustments', ['reference_id']],
];

/** What a sale's figures are added up from. */
const SALE_PARTS: readonly [table: string, saleColumn: string][] = [
  ['transaction_items', 'transaction_id'],
  ['sale_items', 'sale_id'],
  ['payments', 'transaction_id'],
];

const ACCOUNT_MONEY_TYPES = [
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
];

/** Queued changes that may name a healed record. */
const HEALED_OUTBOX_TYPES = [...NO_DISCARD_OUTBOX_TYPES, 'receipts', 'inventory', 'inventory_adjustments'];

export interface HealResult {
  rewritten: number;
  requeued: number;
}

/** With the token of a turn or transaction that the caller holds, the heal is part of it. */
export function healLocalPlaceholderIds(queueToken?: QueueToken | null): Promise<HealResult> {
  return withDbTransaction(healLocalPlaceholderIdsOnDb, 'heal-local-placeholder-ids', queueToken);
}

/** Works in the transaction that is open on the handle. */
export async function healLocalPlaceholderIdsOnDb(db: LocalDb): Promise<HealResult> {
  const tables = await existingTables(db);
  const uuids = new Map<string, string>();
  for (const id of await collectPlaceholders(db, tables)) uuids.set(id, uuidForLocalPlaceholder(id));
  const renamed = await renameEverywhere(db, tables, uuids);
  // Only now: a share's twin may name the same payment by its other id.
  const { moved, droppedIds } = await moveEarlierBalanceShares(db, tables);
  if (uuids.size === 0 && moved === 0) return { rewritten: 0, requeued: 0 };
  return { rewritten: moved + renamed, requeued: await requeueRewrittenRows(db, uuids, droppedIds) };
}

async function existingTables(db: LocalDb): Promise<ReadonlySet<string>> {
  const rows = await db.getAllAsync<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'");
  return new Set(rows.map((row) => row.name));
}

async function collectPlaceholders(db: LocalDb, tables: ReadonlySet<string>): Promise<Set<string>> {
  const found = new Set<string>();
  for (const [table, columns] of MONEY_COLUMNS) {
    if (!tables.has(table)) continue;
    const rows = await db.getAllAsync(
      `SELECT ${columns.join(', ')} FROM ${table} WHERE ${columns.map((column) => `${column} LIKE 'local-%'`).join(' OR ')}`,
    );
    for (const row of rows) for (const id of Object.values(row)) if (isLocalPlaceholderId(id)) found.add(id);
  }
  for (const row of await readUnsentRows(db, ACCOUNT_MONEY_TYPES)) {
    if (isLocalPlaceholderId(row.entity_id)) found.add(row.entity_id);
    mapTexts(parseJson(row.payload), (text) => {
      if (isLocalPlaceholderId(text)) found.add(text);
      return text;
    });
  }
  return found;
}

type UnsentRow = Pick<OutboxEntry, 'id' | 'entity_type' | 'entity_id' | 'payload'>;

function readUnsentRows(db: LocalDb, types: readonly string[]): Promise<UnsentRow[]> {
  return db.getAllAsync<UnsentRow>(
    `SELECT id, entity_type, entity_id, payload FROM sync_queue
     WHERE sync_status <> 'synced' AND entity_type IN (${sqliteInPlaceholders(types.length)})`,
    types,
  );
}

/** A payment's share on the earlier balance stood among its shares on sales; it has a table of its own. */
async function moveEarlierBalanceShares(
  db: LocalDb,
  tables: ReadonlySet<string>,
): Promise<{ moved: number; droppedIds: Set<string> }> {
  const droppedIds = new Set<string>();
  if (!tables.has('payment_allocations') || !tables.has('payment_balance_allocations')) return { moved: 0, droppedIds };
  const shares = await db.getAllAsync<{ id: string; credit_transaction_id: string | null }>(
    'SELECT id, credit_transaction_id FROM payment_allocations WHERE sale_id = ?',
    [EARLIER_BALANCE_LINE_ID],
  );
  for (const share of shares) {
    const twin = await db.getFirstAsync(
      'SELECT 1 FROM payment_balance_allocations WHERE id = ? OR (credit_transaction_id = ? AND deleted_at IS NULL)',
      [share.id, share.credit_transaction_id],
    );
    if (twin) droppedIds.add(share.id);
    else await db.runAsync(COPY_SHARE, [share.id]);
    await db.runAsync('DELETE FROM payment_allocations WHERE id = ?', [share.id]);
  }
  return { moved: shares.length, droppedIds };
}

const SHARE_COLUMNS =
  'id, store_id, customer_id, credit_transaction_id, amount_cents, status, recorded_by, created_at, updated_at, deleted_at';
const COPY_SHARE = `INSERT INTO payment_balance_allocations (${SHARE_COLUMNS}, version)
  SELECT ${SHARE_COLUMNS}, COALESCE(version, 1) FROM payment_allocations WHERE id = ?`;

async function renameEverywhere(
  db: LocalDb,
  tables: ReadonlySet<string>,
  uuids: ReadonlyMap<string, string>,
): Promise<number> {
  if (uuids.size === 0) return 0;
  const ids = JSON.stringify(Object.fromEntries(uuids));
  for (const [table, column] of SALE_PARTS) if (tables.has(table)) await dropDoubledParts(db, table, column, ids);
  let renamed = 0;
  for (const [table, columns] of [...MONEY_COLUMNS, ...SALE_REFERENCES]) {
    if (!tables.has(table)) continue;
    for (const column of columns) renamed += await renameColumn(db, table, column, ids);
  }
  return renamed;
}

/**
 * A record may stand under its UUID already, when the server has sent it. That copy stays and the other goes; what was
 * unsent of it is still in the outbox. `ids` is a JSON object from placeholder to UUID.
 */
async function renameColumn(db: LocalDb, table: string, column: string, ids: string): Promise<number> {
  const isPlaceholder = `${column} IN (SELECT key FROM json_each(?1))`;
  const renamed = await db.runAsync(
    `UPDATE OR IGNORE ${table} SET ${column} = (SELECT value FROM json_each(?1) WHERE key = ${table}.${column})
     WHERE ${isPlaceholder}`,
    [ids],
  );
  const dropped = await db.runAsync(`DELETE FROM ${table} WHERE ${isPlaceholder}`, [ids]);
  return renamed.changes + dropped.changes;
}

/** Where the server's copy of a sale came with its parts, the old ones would double them. An unsent one is news. */
async function dropDoubledParts(db: LocalDb, table: string, saleColumn: string, ids: string): Promise<void> {
  await db.runAsync(
    `DELETE FROM ${table}
     WHERE ${saleColumn} IN (SELECT key FROM json_each(?) WHERE value IN (SELECT ${saleColumn} FROM ${table}))
       AND id NOT IN (SELECT entity_id FROM sync_queue WHERE entity_type = ? AND ${OPEN_ROW_SQL})`,
    [ids, table],
  );
}

async function requeueRewrittenRows(
  db: LocalDb,
  uuids: ReadonlyMap<string, string>,
  droppedIds: ReadonlySet<string>,
): Promise<number> {
  let requeued = 0;
  for (const row of await readUnsentRows(db, HEALED_OUTBOX_TYPES)) {
    const healed = healRow(row, uuids);
    if (row.entity_type === 'payment_allocations' && droppedIds.has(healed.entity_id)) {
      await db.runAsync(
        `UPDATE sync_queue SET sync_status = 'synced', synced_at = ?, last_error = NULL, retry_policy_reason = NULL
         WHERE id = ?`,
        [nowIso(), row.id],
      );
    } else if (healed !== row) {
      await db.runAsync(
        `UPDATE sync_queue SET entity_type = ?, entity_id = ?, payload = ?, sync_status = 'pending', last_error = NULL,
           retry_policy_reason = NULL, push_attempts = 0 WHERE id = ?`,
        [healed.entity_type, healed.entity_id, healed.payload, row.id],
      );
    } else {
      continue;
    }
    requeued += 1;
  }
  return requeued;
}

/** The row under its new ids, or the very row when nothing changes. */
function healRow(row: UnsentRow, uuids: ReadonlyMap<string, string>): UnsentRow {
  const rename = (text: string) => uuids.get(text) ?? text;
  // A sale's entity id may begin with its outlet's.
  const entityId = row.entity_id.replace(/[^:]+$/, rename);
  const payload = parseJson(row.payload);
  const healed = mapTexts(payload, rename);
  if (row.entity_type === 'payment_allocations' && isRecord(healed) && healed.sale_id === EARLIER_BALANCE_LINE_ID) {
    const { sale_id: _line, ...share } = healed;
    return { ...row, entity_type: 'payment_balance_allocations', entity_id: entityId, payload: JSON.stringify(share) };
  }
  if (healed === payload && entityId === row.entity_id) return row;
  // A payload that can't be read keeps its text.
  return { ...row, entity_id: entityId, payload: healed === payload ? row.payload : JSON.stringify(healed) };
}

function parseJson(text: string | null): unknown {
  try {
    return JSON.parse(text || '{}');
  } catch {
    return undefined;
  }
}

/** Replaces whole text values at any depth, not names of members; what doesn't change stays the same value. */
function mapTexts(value: unknown, replace: (text: string) => string): unknown {
  if (typeof value === 'string') return replace(value);
  if (Array.isArray(value)) {
    const items = value.map((item) => mapTexts(item, replace));
    return items.some((item, index) => item !== value[index]) ? items : value;
  }
  if (!isRecord(value)) return value;
  const entries = Object.entries(value).map(([name, item]) => [name, mapTexts(item, replace)] as const);
  return entries.some(([name, item]) => item !== value[name]) ? Object.fromEntries(entries) : value;
}
