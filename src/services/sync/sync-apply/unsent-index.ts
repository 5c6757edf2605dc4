import type { LocalDb } from '@/db/driver/types';
import { SALE_RECORD_TYPES } from '@/lib/sync/outbox/kinds';

/** A row that the server speaks of. */
export interface RowRef {
  readonly id: string | null;
  /** The outlet that may stand before the id in the outbox. */
  readonly storeId: string | null;
}

/** Which of some rows hold work of this device that the server doesn't have yet: its copy must not undo that. */
export interface UnsentIndex {
  /** True when an unsent change of one of the types is about the row. */
  has(row: RowRef, ...entityTypes: string[]): boolean;
  /** True also for a sale that was rung up here and has lost its outbox row. */
  isUnsentSale(sale: RowRef): boolean;
}

/** The forms in which the outbox may name a sale. */
export function saleMirrorEntityIds(saleId: string, storeId?: string | null): string[] {
  return storeId && storeId !== saleId ? [saleId, `${storeId}:${saleId}`] : [saleId];
}

const RUNG_UP_HERE = 'rung-up-here';

/** SQL condition, with an index: a sale of `transactions` that was rung up here and isn't known to be sent. */
const RUNG_UP_SQL = 'COALESCE(synced, 0) = 0 AND upload_intent = 1';

/** Between two syncs nothing is unsent most of the time; then no row has to be looked up. */
const HAS_UNSENT_SQL = `SELECT EXISTS (SELECT 1 FROM sync_queue WHERE sync_status IN ('pending', 'failed'))
  OR EXISTS (SELECT 1 FROM sync_queue WHERE sync_status = 'processing')
  OR EXISTS (SELECT 1 FROM transactions WHERE ${RUNG_UP_SQL}) AS found`;

/** Takes the rows' ids, and what may stand before one in the outbox. */
const UNSENT_SQL = `
  SELECT queued.entity_type AS type, queued.entity_id AS id FROM json_each(?1) AS wanted
  CROSS JOIN json_each(?2) AS prefix
  CROSS JOIN sync_queue AS queued ON queued.entity_id = prefix.value || wanted.value
  WHERE queued.sync_status IN ('pending', 'failed', 'processing')
  UNION
  SELECT '${RUNG_UP_HERE}', sale.id FROM json_each(?1) AS wanted
  CROSS JOIN transactions AS sale ON sale.id = wanted.value
  WHERE ${RUNG_UP_SQL}`;

const NOTHING_UNSENT: UnsentIndex = { has: () => false, isUnsentSale: () => false };

/** The rows are gone through only when something is unsent. */
export async function readUnsentIndex(db: LocalDb, rows: Iterable<RowRef>): Promise<UnsentIndex> {
  const unsentHere = await db.getFirstAsync<{ found: number }>(HAS_UNSENT_SQL);
  if (!unsentHere?.found) return NOTHING_UNSENT;
  const ids = new Set<string | null>();
  const prefixes = new Set(['']);
  for (const { id, storeId } of rows) {
    ids.add(id);
    if (storeId) prefixes.add(`${storeId}:`);
  }
  const found = await db.getAllAsync<{ type: string; id: string }>(UNSENT_SQL, [
    JSON.stringify([...ids]),
    JSON.stringify([...prefixes]),
  ]);
  const unsent = new Set(found.map(({ type, id }) => `${type}/${id}`));
  const has = (row: RowRef, ...types: string[]) =>
    unsent.size > 0 && outboxIds(row).some((id) => types.some((type) => unsent.has(`${type}/${id}`)));
  return { has, isUnsentSale: (sale) => has(sale, ...SALE_RECORD_TYPES, RUNG_UP_HERE) };
}

const outboxIds = ({ id, storeId }: RowRef) => (id ? saleMirrorEntityIds(id, storeId) : []);

/** False without an id. The realtime handlers ask this before they write a sale. */
export async function hasPendingLocalSaleOnDb(
  db: LocalDb,
  saleId: string | null | undefined,
  storeId?: string | null,
): Promise<boolean> {
  if (!saleId) return false;
  const sale = { id: saleId, storeId: storeId || (await readSaleStore(db, saleId)) };
  return (await readUnsentIndex(db, [sale])).isUnsentSale(sale);
}

async function readSaleStore(db: LocalDb, saleId: string): Promise<string | null> {
  const sale = await db.getFirstAsync<{ store_id: string | null }>('SELECT store_id FROM transactions WHERE id = ?', [
    saleId,
  ]);
  return sale?.store_id ?? null;
}
