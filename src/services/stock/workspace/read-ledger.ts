/*
 * Answers two questions from the ledger of stock adjustments: what happened lately and who did it,
 * and which products have a stock record at which place. The first reads a limited number of the
 * newest rows and adds the names. The second walks through the table by rowid in slices and
 * returns a mark, `upTo`, which the caller hands back to read only later rows.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { findFloorLocationId } from '@/db/stock';
import { countPersonName } from '@/lib/stock/ledger-people';
import {
  documentsOfLedger,
  type LedgerRow,
  type StockDocument,
  type StockRecords,
  stockRecordKey,
} from '@/lib/stock/workspace';

const PROJECTED_ROWS = 500;
/** Of one read. A sale that waits for the database gets its turn between two. */
const ROWS_A_SLICE = 40_000;

/** `mapAdjustmentToDocType` gives the row a type. */
const IS_DOCUMENT_ROW_SQL = `(LOWER(adjustment_type) IN ('sale', 'received', 'consignment', 'transfer', 'return')
  OR LOWER(reference_type) IN ('opening', 'count', 'consignment', 'transfer', 'return', 'void')
  OR reason LIKE '%opening stock%' OR reason LIKE '%initial stock%' OR reason LIKE '%void%')`;

interface LedgerQuestion {
  productId?: string;
  /** "YYYY-MM-DD": no older ones. */
  since?: string;
  /** Of what a shop writes nearly every row is a sale. */
  withoutSales?: boolean;
  most?: number;
}

/** The outlet's newest ledger rows and who made them. What happens at the isolation depot is left out. */
export async function readNewestLedger(db: ReadDb, storeId: string, question: LedgerQuestion = {}) {
  const { productId = null, since = null, withoutSales = false, most = PROJECTED_ROWS } = question;
  // The placeholders are numbered, so a condition can be left out while the list of binds stays
  // the same. `IS NOT` keeps rows whose type is null, which `!=` would drop.
  const conditions = [
    ...(productId ? ['AND product_id = ?2'] : []),
    ...(since ? ['AND a.created_at >= ?3'] : []),
    ...(withoutSales ? ["AND adjustment_type IS NOT 'sale'"] : []),
  ];
  const all = await db.getAllAsync<LedgerRow & { location_type: string | null }>(
    `SELECT a.id, product_id, location_id, quantity_before, quantity_after, quantity_change, adjustment_type, reason,
       adjusted_by, counted_by, a.created_at, reference_type, reference_id, place.location_type
     FROM inventory_adjustments a LEFT JOIN inventory_locations place ON place.id = a.location_id
     WHERE a.store_id = ?1 ${conditions.join(' ')} ORDER BY a.created_at DESC LIMIT ?4`,
    [storeId, productId, since, most],
  );
  const rows = all.filter((row) => row.location_type !== 'isolation');
  // Null when the limit wasn't reached, so all that was asked for is here. With a limit of 500 and
  // 500 rows, it is the time of the oldest one, before which rows may be missing. It is taken from
  // `all`, because leaving out depot rows would make a full answer look short.
  const wholeSince = all.length < most ? null : all.at(-1)?.created_at;
  return { rows, names: await readNames(db, rows), wholeSince };
}

export async function projectDocuments({ storeId }: { storeId: string }): Promise<StockDocument[]> {
  const { rows, names } = await withLocalDb((db) => readNewestLedger(db, storeId));
  return documentsOfLedger(rows, names);
}

/**
 * The ids travel as one JSON bind, however many there are. A person who isn't in `users` has no
 * entry in the map.
 */
async function readNames(db: ReadDb, rows: readonly LedgerRow[]): Promise<Map<string, string>> {
  const ids = new Set(rows.flatMap((row) => [row.adjusted_by, row.counted_by]).filter(Boolean));
  const users = await db.getAllAsync<{ id: string } & Parameters<typeof countPersonName>[0]>(
    'SELECT id, first_name, last_name, username FROM users WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify([...ids])],
  );
  return new Map(users.map((user) => [user.id, countPersonName(user)]));
}

export interface ReadRecords {
  records: StockRecords;
  /** The ledger's last row that was read. */
  upTo: number;
}

/** Goes through the whole ledger once; given an earlier answer, only through the rows that came since. */
export async function readStockRecords(storeId: string, earlier?: ReadRecords): Promise<ReadRecords> {
  const floorId = await withLocalDb((db) => findFloorLocationId(db, storeId));
  const last = await withLocalDb((db) =>
    db.getFirstAsync<{ id: number | null }>('SELECT MAX(rowid) AS id FROM inventory_adjustments'),
  );
  const upTo = last?.id ?? 0;
  // A mark beyond the table's last row, such as 100 when the table now ends at 80, can't belong to
  // these rows, so the reading starts over.
  const known = earlier && earlier.upTo <= upTo ? earlier : { records: new Set<string>(), upTo: 0 };
  const added: string[] = [];
  // With 90,000 rows the slices begin after 0, 40,000 and 80,000. The last reaches past `upTo`, so
  // a row added meanwhile may be read now and again next time; the set takes it once.
  for (let after = known.upTo; after < upTo; after += ROWS_A_SLICE) {
    // The plus before `store_id` keeps SQLite from using an index on it, so the rowid range bounds
    // what a slice reads.
    const slice = await withLocalDb((db) =>
      db.getFirstAsync<{ found: string }>(
        `SELECT json_group_array(json_array(product_id, location_id)) AS found FROM inventory_adjustments
         WHERE rowid > ? AND rowid <= ? AND +store_id = ? AND quantity_change IS NOT 0 AND ${IS_DOCUMENT_ROW_SQL}`,
        [after, after + ROWS_A_SLICE, storeId],
      ),
    );
    const found: [productId: string, placeId: string | null][] = JSON.parse(slice?.found ?? '[]');
    for (const [productId, placeId] of found) {
      // A row without a location counts for the Floor.
      const key = stockRecordKey(productId, placeId ?? floorId ?? '');
      if (!known.records.has(key)) added.push(key);
    }
  }
  // The earlier set is never changed, since a snapshot may still hold it. With nothing new the
  // same set is returned, otherwise a new one.
  return { upTo, records: added.length > 0 ? new Set([...known.records, ...added]) : known.records };
}
