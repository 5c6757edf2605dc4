import { secureStorage } from '@/lib/access/secure-storage';
import { STOCK_AUTHORITY_CAPABILITY } from '@/lib/sync/store-protocol';
import { isRecord } from '@/lib/values/guards';
import type { ServerRow } from '@/lib/values/server-row';
import { deleteAppState, readAppState, writeAppState } from '../app-state';
import { withDbTransaction } from '../db-queue';
import { withLocalDb } from '../index';

/**
 * The server numbers its changes with growing decimal positions. The cursor is the position up to which this device has
 * taken an outlet's changes in. It may outgrow what a JavaScript number holds, so it stays text.
 */

export const OPLOG_CURSOR_KEY_PREFIX = 'sync:oplog_cursor:';
/** Of an outlet whose data isn't on this device, too. */
export const OPLOG_START = '0';

export function oplogCursorKeyForStore(storeId: string): string {
  return OPLOG_CURSOR_KEY_PREFIX + storeId;
}

export function isOplogCursorString(value: unknown): value is string {
  return typeof value === 'string' && /^\d+$/.test(value);
}

/** A damaged value reads as the start: the feed is then taken in once more. */
export async function getOplogCursor(storeId?: string | null): Promise<string> {
  const outlet = storeId || (await secureStorage.getCurrentStoreId());
  if (!outlet) return OPLOG_START;
  const stored = await withLocalDb((db) => readAppState(db, oplogCursorKeyForStore(outlet)));
  return isOplogCursorString(stored) ? stored : OPLOG_START;
}

export async function setOplogCursor(cursor: string | number, storeId?: string | null): Promise<void> {
  const outlet = storeId || (await secureStorage.getCurrentStoreId());
  if (!outlet) return;
  const text = String(cursor);
  if (!isOplogCursorString(text)) throw invalidCursor(text);
  await withDbTransaction((db) => writeAppState(db, oplogCursorKeyForStore(outlet), text), `setOplogCursor:${outlet}`);
}

export async function clearOplogCursor(storeId?: string | null): Promise<void> {
  const outlet = storeId || (await secureStorage.getCurrentStoreId());
  if (!outlet) return;
  await withDbTransaction((db) => deleteAppState(db, oplogCursorKeyForStore(outlet)), `clearOplogCursor:${outlet}`);
}

export function coerceOplogCursor(value: unknown, fallback = OPLOG_START): string {
  if (value === undefined || value === null || value === '') return fallback;
  const text = String(value).trim();
  if (!isOplogCursorString(text)) throw invalidCursor(text);
  return text;
}

export function compareOplogCursors(first: unknown, second: unknown): -1 | 0 | 1 {
  const a = BigInt(coerceOplogCursor(first));
  const b = BigInt(coerceOplogCursor(second));
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

function invalidCursor(text: string): Error {
  return new Error(`Invalid oplog cursor: ${text}`);
}

export interface OplogPullBody {
  device_id: string;
  protocol: 'oplog';
  cursor: string;
  stock_authority_capability: string;
}

export function buildOplogPullBody(deviceId: string, cursor?: string | null): OplogPullBody {
  return {
    device_id: deviceId,
    protocol: 'oplog',
    cursor: cursor || OPLOG_START,
    stock_authority_capability: STOCK_AUTHORITY_CAPABILITY,
  };
}

/** The feed can't continue from this device's cursor; only a new snapshot helps. */
export function isBootstrapRequiredResponse(answer: unknown): boolean {
  return isRecord(answer) && (answer.bootstrap_required === true || answer.error === 'bootstrap_required');
}

export function isOplogPullResponse(answer: unknown): answer is ServerRow {
  if (!isRecord(answer)) return false;
  if (isBootstrapRequiredResponse(answer)) return true;
  if (answer.error === 'oplog_unavailable') return false;
  const { cursor, protocol } = answer;
  if (cursor !== undefined && cursor !== null && !isOplogCursorString(String(cursor).trim())) return false;
  return protocol === undefined || protocol === null || protocol === 'oplog';
}

/** A change of the feed as the per-table rules take it. */
export interface PulledChange {
  readonly table: string;
  readonly operation: string;
  readonly entity_id: string | null;
  readonly data: Record<string, unknown>;
  readonly [field: string]: unknown;
}

/** In these tables the server switches a row off to delete it. */
const INACTIVE_MEANS_DELETED = [
  'store_product_sell_options',
  'location_assignments',
  'merchant_members',
  'role_definitions',
  'global_units',
];

export function normalizeOplogChange(raw: unknown): unknown {
  if (!isRecord(raw)) return raw;
  const table = raw.table ?? raw.table_name;
  const data = isRecord(raw.data) ? { ...raw.data } : {};
  const operation = String(raw.operation ?? 'update').toLowerCase();
  const isDelete =
    operation === 'delete' ||
    Boolean(data.deleted_at) ||
    Boolean(data.deleted) ||
    (INACTIVE_MEANS_DELETED.includes(String(table)) && data.is_active === false);
  if (isDelete) data.deleted = true;
  return {
    ...raw,
    table,
    operation: isDelete ? 'delete' : operation === 'insert' ? 'create' : operation,
    entity_id: raw.entity_id ?? data.id ?? null,
    data,
  };
}

let changefeedCapable = false;

/** Whether the server offers the feed at all; it says so when it is asked for its schema. */
export function setOplogChangefeedCapability(capable: unknown): void {
  changefeedCapable = capable === true;
}

export function isOplogChangefeedCapable(): boolean {
  return changefeedCapable;
}
