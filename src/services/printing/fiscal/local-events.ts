import { type SqlValue, withLocalDb } from '@/db';
import { readAppState, writeAppState } from '@/db/app-state';
import type { ReadDb } from '@/db/driver/types';
import { onTurn } from '@/db/on-turn';
import { nowIso } from '@/lib/dates/time';
import { type FiscalEvent, type FiscalEventPick, pickFiscalEventForReceipt, readFiscalEvent } from '@/lib/fiscal/event';
import { filledText, type ServerRow } from '@/lib/values/server-row';

export interface TillFiscalBadge {
  reprintNeeded: number;
  pending: number;
  failed: number;
}

const LIVE_EVENTS = 'fiscal_events WHERE store_id = ? AND deleted_at IS NULL';
const MOST_REPRINTS = 40;
export const PENDING_AFTER_MS = 120_000;

/**
 * Writes only the fields that the record carries: a realtime event must not wipe a stamp. Tells no screen, since
 * the receipt that asked for the event would ask again, for ever.
 */
export async function upsertLocalFiscalEvent(record: ServerRow): Promise<void> {
  const carried = Object.entries(readFiscalEvent(record)).filter(([field]) => record[field] !== undefined);
  const row = new Map<string, SqlValue>(
    carried.map(([field, value]) => [field, typeof value === 'boolean' ? Number(value) : value]),
  );
  if (!row.get('id')) throw new Error('A fiscal event needs an id');
  row.set('updated_at', filledText(record.updated_at) ?? nowIso());
  const columns = [...row.keys()];
  const sql = `INSERT INTO fiscal_events (${columns.join(', ')}) VALUES (${columns.map(() => '?').join(', ')})
    ON CONFLICT(id) DO UPDATE SET ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`;
  await onTurn('fiscal-event', (db) => db.runAsync(sql, [...row.values()]));
}

async function readEvents(rest: string, params: SqlValue[]): Promise<FiscalEvent[]> {
  const rows = await withLocalDb((db) => db.getAllAsync<ServerRow>(`SELECT * FROM ${LIVE_EVENTS} ${rest}`, params));
  return rows.map(readFiscalEvent);
}

export const loadLocalFiscalEventsForSale = (storeId: string, saleId: string): Promise<FiscalEvent[]> =>
  readEvents('AND sale_id = ? ORDER BY updated_at DESC', [storeId, saleId]);

export async function loadLocalFiscalEventForSale(storeId: string, saleId: string, pick?: FiscalEventPick) {
  return pickFiscalEventForReceipt(await loadLocalFiscalEventsForSale(storeId, saleId), pick);
}

const unstampedSlipsKey = (storeId: string) => `fiscal:unstamped_slips:${storeId}`;

/**
 * The sales whose slip this device has printed without a stamp. The server marks only stamps that came late, and doesn't
 * know how quick the cashier was.
 */
async function readUnstampedSlips(db: ReadDb, storeId: string): Promise<string[]> {
  const kept: unknown = JSON.parse((await readAppState(db, unstampedSlipsKey(storeId))) ?? '[]');
  return Array.isArray(kept) ? kept.map(String) : [];
}

/** Whatever goes wrong here, the slip is on paper. */
export async function notePrintedSlip(storeId: string, saleId: string, isStamped: boolean): Promise<void> {
  await onTurn('fiscal-slip', async (db) => {
    const before = await readUnstampedSlips(db, storeId);
    if (before.includes(saleId) !== isStamped) return;
    const others = before.filter((id) => id !== saleId);
    const after = isStamped ? others : [...others, saleId].slice(-MOST_REPRINTS);
    await writeAppState(db, unstampedSlipsKey(storeId), JSON.stringify(after));
  }).catch((error) => console.warn('[Fiscal] The printed slip was not noted', error));
}

/**
 * With the outlet as first parameter and the slips without a stamp as second. Each half has its index. An invoice that was
 * taken back is on no slip any more.
 */
const REPRINTS = `id IN (
  SELECT id FROM fiscal_events WHERE store_id = ?1 AND reprint_needed = 1
  UNION SELECT id FROM fiscal_events WHERE store_id = ?1 AND sale_id IN (SELECT value FROM json_each(?2))
    AND doc_type = 'sale' AND status = 'stamped'
) AND deleted_at IS NULL AND NOT EXISTS (
  SELECT 1 FROM fiscal_events back WHERE back.store_id = ?1 AND back.sale_id = fiscal_events.sale_id
    AND back.doc_type = 'refund' AND back.return_id IS NULL
    AND back.original_invoice_number = fiscal_events.invoice_number
)`;

export const loadReprintNeededEvents = (storeId: string): Promise<FiscalEvent[]> =>
  withLocalDb(async (db) => {
    const rows = await db.getAllAsync<ServerRow>(
      `SELECT * FROM fiscal_events WHERE ${REPRINTS} AND status = 'stamped' ORDER BY updated_at DESC LIMIT ?3`,
      [storeId, JSON.stringify(await readUnstampedSlips(db, storeId)), MOST_REPRINTS],
    );
    return rows.map(readFiscalEvent);
  });

/** Each sale waits for its stamp a moment: that is no news. */
export async function loadTillFiscalBadge(storeId: string): Promise<TillFiscalBadge> {
  const counts = await withLocalDb(async (db) =>
    db.getFirstAsync<TillFiscalBadge>(
      `SELECT (SELECT COUNT(*) FROM fiscal_events WHERE ${REPRINTS}) AS reprintNeeded,
              COUNT(*) FILTER (WHERE status IN ('queued', 'sent') AND updated_at < ?3) AS pending,
              COUNT(*) FILTER (WHERE status IN ('failed', 'callback_needed')) AS failed
       FROM fiscal_events WHERE store_id = ?1 AND reprint_needed IN (0, 1) AND deleted_at IS NULL
         AND status IN ('queued', 'sent', 'failed', 'callback_needed')`,
      [
        storeId,
        JSON.stringify(await readUnstampedSlips(db, storeId)),
        new Date(Date.now() - PENDING_AFTER_MS).toISOString(),
      ],
    ),
  );
  return counts ?? { reprintNeeded: 0, pending: 0, failed: 0 };
}
