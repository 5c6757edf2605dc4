import { type ReadDb, withLocalDb } from '@/db';
import { onServerClock } from '@/lib/api/server-clock';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { newId } from '@/lib/ids';
import { addBaseQuantities, roundBaseQuantity } from '@/lib/quantities/base';
import { heldWhenCounted } from '@/lib/stock/count/held';
import { type BooksThen, type CountPrintRow, resolveCountPostQuantities } from '@/lib/stock/count/lines';
import { countLedgerActors, countPersonName, type LedgerPerson } from '@/lib/stock/ledger-people';
import { placeById, type StockloomPlace, type StockloomProduct, type StockloomSnapshot } from '@/lib/stock/workspace';
import { messageOr } from '@/lib/values/error-message';
import { writeLocally } from '@/services/local-write';
import { readFloorStock } from './levels';
import { recordInventoryAdjustments } from './movements';
import { type Can, type LiveCommandDeps, type LiveCommandResult, NO_PLACE_REASON, refusal } from './workspace/context';
import { liveQtyAt } from './workspace/read-balances';
import { writeWarehouseAdjustment } from './workspace/writes';

export interface CountDraft {
  placeId: string;
  /** Base units by product. */
  counted: ReadonlyMap<string, number>;
  /** What lay there when each was counted. Without it that is now. */
  books?: ReadonlyMap<string, BooksThen>;
  /** A user's id or a person's name. */
  countedBy: string;
  postedBy: string;
  /** A count that comes again with its key posts nothing twice. */
  key?: string;
}

export type CountResult = LiveCommandResult<{ countLines: CountPrintRow[] }>;

interface Count {
  id: string;
  place: StockloomPlace;
  entries: { product: StockloomProduct; counted: number; books?: BooksThen }[];
  countedBy: string | null;
  postedBy: string | null;
}

const REASON = 'Physical count';
/** One count of an outlet posts at a time: a second one finds the stock that the first has left. */
const inTurn = createKeyedQueue();

/** Why this person may not count there. A van is the server's to decide. */
export function countRefusal(can: Can, { locationType }: StockloomPlace): string | null {
  if (locationType === 'floor' && !can('inventory', 'count') && !can('inventory', 'adjust'))
    return 'Cashiers cannot post a count.';
  return locationType === 'warehouse' && !can('warehouse', 'update') ? 'You cannot count warehouse stock.' : null;
}

/** Brings the stock of a place to what was counted there. */
export async function postCount(
  context: LiveCommandDeps,
  snapshot: StockloomSnapshot,
  draft: CountDraft,
): Promise<CountResult> {
  const place = placeById(snapshot.locations, draft.placeId);
  if (!place) return refusal(NO_PLACE_REASON);
  const refused = countRefusal(context.can, place);
  if (refused) return refusal(refused);
  if (draft.counted.size === 0) return refusal('Add at least one product to post.');

  const people = await loadCountPeople(context.storeId);
  const entries = [...draft.counted].flatMap(([productId, counted]) => {
    const product = snapshot.productsById.get(productId);
    return product ? [{ product, counted, books: draft.books?.get(productId) }] : [];
  });
  const actors = countLedgerActors({ ...draft, sessionUserId: context.actorUserId, people });
  const post = place.locationType === 'floor' ? postOnFloor : postOnServer;
  return inTurn(context.storeId, () => post(context, { id: draft.key ?? newId(), place, entries, ...actors }));
}

/** All lines or none. Without `books` the stock is read in the same transaction, so that no sale can come between. */
async function postOnFloor({ storeId }: LiveCommandDeps, count: Count): Promise<CountResult> {
  const { id, entries } = count;
  const document = { storeId, locationId: count.place.id, reason: REASON, referenceType: 'count', referenceId: id };
  const people = { adjustedBy: count.postedBy, countedBy: count.countedBy };
  try {
    return await writeLocally(
      { reason: 'stock-counted', tables: [], label: `inventory:count:${id}` },
      async (write) => {
        const ids = entries.map(({ product }) => product.id);
        const live = await readFloorStock(write.db, storeId, ids);
        const posted = await readPosted(write.db, id);
        const countLines = entries.map(({ product, counted, books }) => {
          const systemQty = books?.systemQty ?? live.get(product.id) ?? 0;
          return unlessPosted(posted, resolveCountPostQuantities(product, counted, systemQty));
        });
        const booksOf = new Map(entries.map(({ product, books }) => [product.id, books]));
        // A product that matches moves by nothing, and is known as counted.
        const movements = countLines
          .filter((line) => line !== posted.get(line.productId))
          .map(({ productId, systemQty, countedQty, varianceQty }) => ({
            ...document,
            ...people,
            productId,
            delta: varianceQty,
            adjustmentType: varianceQty > 0 ? 'restock' : 'manual',
            countedQuantity: countedQty,
            countBaseQuantity: systemQty,
            countedAt: booksOf.get(productId)?.at,
            heardAt: booksOf.get(productId)?.heardAt,
          }));
        await recordInventoryAdjustments(write, movements);
        return { ok: true, id, countLines };
      },
    );
  } catch (error) {
    return refusal(messageOr(error, 'Could not post Floor count.'), { id, stage: 'floor' });
  }
}

type PostedLines = ReadonlyMap<string, CountPrintRow>;

/** What was posted of a count before, as it was counted last. */
async function readPosted(db: ReadDb, countId: string): Promise<PostedLines> {
  const rows = await db.getAllAsync<CountPrintRow>(
    `SELECT product_id AS productId, quantity_before AS systemQty, quantity_after AS countedQty,
       quantity_change AS varianceQty
     FROM inventory_adjustments WHERE reference_id = ? AND reason = ? ORDER BY created_at, rowid`,
    [countId, REASON],
  );
  return new Map(rows.map((row) => [row.productId, row]));
}

/** The same figure again, from a second tab or after a crash, must not take back what was sold since. */
function unlessPosted(posted: PostedLines, line: CountPrintRow): CountPrintRow {
  const before = posted.get(line.productId);
  return before?.countedQty === line.countedQty ? before : line;
}

/** Line by line. After a failure the posted lines are known, so posting again sends only the rest. */
async function postOnServer(context: LiveCommandDeps, count: Count): Promise<CountResult> {
  const { id, place } = count;
  const countLines: CountPrintRow[] = [];
  const posted = await withLocalDb((db) => readPosted(db, id));
  for (const { product, counted, books } of count.entries) {
    const live = await liveQtyAt(context.storeId, product.id, place);
    const onServer = (time: string) => new Date(onServerClock(Date.parse(time))).toISOString();
    const at = books && onServer(books.at);
    const then = books && at && { ...books, at, heardAt: books.heardAt && onServer(books.heardAt) };
    const systemQty = then ? await heldThen(context.storeId, product.id, place.id, then, live) : live;
    const line = unlessPosted(posted, resolveCountPostQuantities(product, counted, systemQty));
    countLines.push(line);
    if (line.varianceQty === 0 || line === posted.get(product.id)) continue;
    const written = await writeWarehouseAdjustment(context, {
      product_id: product.id,
      location_id: place.id,
      adjustment_type: 'recount',
      quantity_change: line.varianceQty,
      reason: REASON,
      adjusted_by: count.postedBy,
      counted_by: count.countedBy,
      count_base_quantity: roundBaseQuantity(live),
      counted_at: at,
      reference_id: id,
      // Counted anew after a lost answer it is another movement.
      idempotency_key: [id, line.systemQty, line.countedQty].join(':'),
    });
    if (!written.ok) return { ...written, id };
  }
  return { ok: true, id, countLines };
}

/** What lay at a place when it was counted, by the time of what has moved since. Another count moved nothing. */
async function heldThen(
  storeId: string,
  productId: string,
  placeId: string,
  { at, heardAt = at, systemQty }: BooksThen,
  live: number,
): Promise<number> {
  return withLocalDb(async (db) => {
    // Of what other outlets move in a warehouse, only the sum is known here.
    const byOthers = await db.getFirstAsync(
      'SELECT 1 FROM inventory_balances WHERE product_id = ? AND location_id = ? AND store_id != ? AND updated_at > ?',
      [productId, placeId, storeId, at],
    );
    if (byOthers) return systemQty;
    const moves = await db.getAllAsync<{ moved: number; isSince: number; isCount: number }>(
      `SELECT quantity_change AS moved, created_at > ?3 AS isSince, reference_type IS 'count' AS isCount
       FROM inventory_adjustments WHERE product_id = ?1 AND location_id = ?2 AND created_at > MIN(?3, ?4)`,
      [productId, placeId, at, heardAt],
    );
    const sumOf = (rows: typeof moves) => addBaseQuantities(rows.map(({ moved }) => moved));
    return heldWhenCounted({
      known: systemQty,
      now: live,
      since: sumOf(moves.filter(({ isSince, isCount }) => isSince && !isCount)),
      unheard: moves.filter(({ isSince }) => !isSince).map(({ moved }) => moved),
    });
  });
}

export async function loadCountPeople(storeId: string): Promise<LedgerPerson[]> {
  try {
    const users = await withLocalDb((db) =>
      db.getAllAsync<{ id: string } & Parameters<typeof countPersonName>[0]>(
        `SELECT DISTINCT u.id, u.first_name, u.last_name, u.username FROM store_members m JOIN users u ON u.id = m.user_id
         WHERE m.store_id = ? AND m.deleted_at IS NULL AND COALESCE(m.is_active, 1) != 0 ORDER BY u.first_name`,
        [storeId],
      ),
    );
    return users.map((user) => ({ id: user.id, name: countPersonName(user) })).filter(({ name }) => name);
  } catch (error) {
    console.warn('[Stockloom] loadCountPeople failed', error);
    return [];
  }
}
