import { type SqlValue, withLocalDb } from '@/db';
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

export const loadReprintNeededEvents = (storeId: string): Promise<FiscalEvent[]> =>
  readEvents("AND reprint_needed = 1 AND status = 'stamped' ORDER BY updated_at DESC LIMIT ?", [
    storeId,
    MOST_REPRINTS,
  ]);

export async function loadTillFiscalBadge(storeId: string): Promise<TillFiscalBadge> {
  const counts = await withLocalDb((db) =>
    db.getFirstAsync<TillFiscalBadge>(
      `SELECT COUNT(*) FILTER (WHERE reprint_needed = 1) AS reprintNeeded,
              COUNT(*) FILTER (WHERE status IN ('queued', 'sent')) AS pending,
              COUNT(*) FILTER (WHERE status IN ('failed', 'callback_needed')) AS failed
       FROM ${LIVE_EVENTS}`,
      [storeId],
    ),
  );
  return counts ?? { reprintNeeded: 0, pending: 0, failed: 0 };
}
