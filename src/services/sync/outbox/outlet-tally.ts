import type { ReadDb } from '@/db';
import { OPEN_PARTS_SQL } from '@/db/push-selection';
import { type OwnedRow, QUEUE_OWNER_STORE_SQL } from '@/lib/sync/outbox/row-owner';
import { compareText } from '@/lib/text/compare-text';
import { legacyPaymentStoreId, resolveQueueStoreId } from './owner';
import { NEEDS_REVIEW_SQL } from './review/needs-review';

/** Some open rows of one outlet. An outlet may have several such. */
export interface OutletTally {
  /** Null when their outlet can't be found. */
  storeId: string | null;
  open: number;
  processing: number;
  failed: number;
  needsReview: number;
  /** When the first of them was queued. */
  oldestAt: string | null;
}

interface TallyOptions {
  /** An SQL condition for the rows that count. */
  only?: string;
  /** A payment that names no outlet counts for that of its sale. */
  tracesPayments?: boolean;
}

const FIGURES_SQL = `${QUEUE_OWNER_STORE_SQL} AS storeId, COUNT(*) AS open,
  SUM(sync_status = 'processing') AS processing, SUM(sync_status = 'failed') AS failed,
  COUNT(*) FILTER (WHERE ${NEEDS_REVIEW_SQL}) AS needsReview,
  MIN(created_at) FILTER (WHERE julianday(created_at) IS NOT NULL) AS oldestAt`;

/** Counts the open rows by outlet, the longest waiting first. */
export async function tallyOpenRows(
  db: ReadDb,
  { only = 'TRUE', tracesPayments = false }: TallyOptions = {},
): Promise<OutletTally[]> {
  const parts: OutletTally[][] = [];
  for (const part of OPEN_PARTS_SQL) {
    const rowsSql = `sync_queue WHERE ${part} AND (${only})`;
    const counted = await db.getAllAsync<OutletTally>(`SELECT ${FIGURES_SQL} FROM ${rowsSql} GROUP BY 1`);
    const named = counted.filter(({ storeId }) => storeId !== null);
    parts.push(named, named.length < counted.length ? await tallyUnnamed(db, rowsSql, tracesPayments) : []);
  }
  return parts.flat().sort((a, b) => compareText(a.oldestAt ?? '', b.oldestAt ?? ''));
}

/** Where a row doesn't name its outlet, the changed record has to be asked, one by one. */
async function tallyUnnamed(db: ReadDb, rowsSql: string, tracesPayments: boolean): Promise<OutletTally[]> {
  const rows = await db.getAllAsync<OutletTally & OwnedRow & { payload: string | null }>(
    `SELECT ${FIGURES_SQL}, entity_type, entity_id, payload FROM ${rowsSql} AND ${QUEUE_OWNER_STORE_SQL} IS NULL
     GROUP BY id`,
  );
  for (const row of rows) {
    row.storeId = await resolveQueueStoreId(db, row);
    if (tracesPayments && row.entity_type === 'payments') row.storeId ??= await legacyPaymentStoreId(db, row.payload);
  }
  return rows;
}
