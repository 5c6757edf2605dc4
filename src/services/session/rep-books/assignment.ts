/*
 * Feeds a desk where customers move between sales reps: it reads reps, customers, covers and
 * planned routes from the local database, and sends covers and transfers through the customer book
 * service. The queries are put together from shared SQL fragments that rely on the aliases c and
 * cov, with the store id bound first. Owner history comes from the book service instead, in one
 * request where possible and otherwise customer by customer. Batches of moves run through
 * applyToEach, which counts successes and failures and announces the change once at the end.
 * Nothing is kept in memory between calls.
 */
import { withLocalDb } from '@/db';
import type { SqlParams } from '@/db/driver/types';
import { type AssignmentSource, destDisplayName, type RouteLeft } from '@/lib/rep-books/assignment';
import { textSearch } from '@/lib/values/fold';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import {
  announceCustomerBook,
  createCover,
  endCover,
  listLatestOwnerMoves,
  listLeaveOwnerIds,
  listOwnerHistory,
  transferOwnership,
} from '@/services/customers/book';
import { listSalesReps, type SalesRep } from '@/services/session/staff/sales-reps';
import { type BookOwner, listBookOwners, readPeople } from './owners';
import { BOOK_COLUMNS, type BookColumns, countOf, IN_BOOKS, namesOf, WITH_INSTITUTION, WITH_REPS } from './sql';

// What the desk shows and does when customers move between sales reps. The server decides each move by itself.

export interface AssignmentRep extends BookOwner {
  /** Customers in the rep's own book. */
  bookCount: number;
  /** Customers of others that the rep looks after. */
  coveringCount: number;
  onLeave: boolean;
}

export interface AssignmentCustomer extends ReturnType<typeof namesOf> {
  id: string;
  coverId: string | null;
  coverReason: string | null;
  updatedAt: string | null;
}

export interface AssignmentCover {
  coverId: string;
  customerId: string;
  customerName: string;
  area: string | null;
  ownerName: string;
  coverRepName: string;
  reason: string | null;
}

export interface AssignmentHistoryEntry {
  id: string;
  customerId: string;
  customerName: string;
  fromName: string;
  toName: string;
  reason: string | null;
  createdAt: string;
}

/**
 * ok and failed add up to the customers attempted, which is fewer than were asked for when the
 * batch was aborted.
 */
export interface AssignmentApplyResult {
  ok: number;
  failed: number;
  /** The last refusal's. */
  lastError: string | null;
}

/** For `listAssignmentCustomers`: a search must find them all. */
export const NO_LIMIT = -1;
/**
 * The key in countByOwner's map for customers without an owner, next to the user ids.
 */
const POOL = 'pool';
const HISTORY_AT_ONCE = 5;
/** A customer who was deleted keeps an open cover, which no list shows. */
const OPEN = 'cov.store_id = ? AND cov.ends_at IS NULL AND cov.deleted_at IS NULL AND c.deleted_at IS NULL';
/**
 * The customer is joined in because OPEN also tests c.deleted_at, so the two fragments have to be
 * used together.
 */
const FROM_COVERS = 'FROM customer_service_covers cov JOIN customers c ON c.id = cov.customer_id';

/**
 * The query must name its columns key and count and take the store id as its one parameter. Rows
 * grouped on NULL arrive under the key null.
 */
async function countBy(sql: string, storeId: string): Promise<Map<string | null, number>> {
  const rows = await withLocalDb((db) => db.getAllAsync<{ key: string | null; count: number }>(sql, [storeId]));
  return new Map(rows.map(({ key, count }) => [key, countOf(count)]));
}

/**
 * Customers without an owner are counted under null and again under POOL, which is set even when
 * there are none. Rows of 3 for one rep and 2 for NULL give rep 3, null 2 and pool 2, so adding up
 * the map's values would count the pool twice.
 */
async function countByOwner(storeId: string): Promise<Map<string | null, number>> {
  const counts = await countBy(
    `SELECT c.primary_owner_id AS key, COUNT(*) AS count FROM customers c WHERE ${IN_BOOKS} GROUP BY 1`,
    storeId,
  );
  return counts.set(POOL, counts.get(null) ?? 0);
}

const countByCoverRep = (storeId: string) =>
  countBy(`SELECT rep_user_id AS key, COUNT(*) AS count ${FROM_COVERS} WHERE ${OPEN} GROUP BY 1`, storeId);

export async function listAssignmentReps(storeId: string): Promise<AssignmentRep[]> {
  const [reps, owned, covering, leaveOwnerIds] = await Promise.all([
    listBookOwners(storeId),
    countByOwner(storeId),
    countByCoverRep(storeId),
    listLeaveOwnerIds(storeId),
  ]);
  // The list of book owners decides who appears. Counts for anybody else are dropped, and a rep
  // without a group in the query gets 0.
  return reps.map((rep) => ({
    ...rep,
    bookCount: owned.get(rep.userId) ?? 0,
    coveringCount: covering.get(rep.userId) ?? 0,
    onLeave: leaveOwnerIds.has(rep.userId),
  }));
}

export const countAssignmentPool = async (storeId: string): Promise<number> =>
  (await countByOwner(storeId)).get(POOL) ?? 0;

export async function countAssignmentCustomers(storeId: string): Promise<number> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ count: number }>(`SELECT COUNT(*) AS count FROM customers c WHERE ${IN_BOOKS}`, [storeId]),
  );
  return countOf(row?.count);
}

/**
 * Shares its fragments with listAssignmentCovers, so that the number and the list follow the same
 * idea of an open cover.
 */
export async function countOpenAssignmentCovers(storeId: string): Promise<number> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ count: number }>(`SELECT COUNT(*) AS count ${FROM_COVERS} WHERE ${OPEN}`, [storeId]),
  );
  return countOf(row?.count);
}

/** From `today` on, which is the outlet's date. Whoever has left goes nowhere, and isn't in the field plan. */
export async function listRoutesLeft(move: {
  storeId: string;
  customerIds: readonly string[];
  toOwnerId: string | null;
  today: string;
}): Promise<RouteLeft[]> {
  const { storeId, customerIds, toOwnerId, today } = move;
  // The new owner's own routes aren't left behind, so that rep is taken out. With a null toOwnerId
  // nobody is.
  const reps = (await listSalesReps(storeId)).filter(({ userId }) => userId !== toOwnerId);
  // A route without a date passes whatever today is. Dated ones are compared by their first ten
  // characters, so a time after the date doesn't matter and today's routes are included. DISTINCT
  // folds several of the customers on one route into one row, and json_each lets any number of ids
  // travel as a single parameter.
  const rows = await withLocalDb((db) =>
    db.getAllAsync<{ userId: string; weekday: number | null; date: string | null }>(
      `SELECT DISTINCT r.agent_user_id AS userId, r.weekday, substr(r.route_date, 1, 10) AS date
       FROM agent_routes r JOIN agent_route_stops s ON s.route_id = r.id AND s.deleted_at IS NULL
       WHERE r.store_id = ? AND r.deleted_at IS NULL
         AND (r.route_date IS NULL OR substr(r.route_date, 1, 10) >= ?)
         AND s.customer_id IN (SELECT value FROM json_each(?))
       ORDER BY date, r.weekday`,
      [storeId, today, JSON.stringify(customerIds)],
    ),
  );
  // Goes through the reps first, so the result is grouped by rep, and routes of anybody who isn't
  // among them fall away. Within a rep the query's order holds: SQLite sorts NULL first, which
  // puts undated routes before dated ones.
  return reps.flatMap(({ userId, displayName: repName }) =>
    rows.flatMap(({ userId: whose, ...day }) => (whose === userId ? { repName, ...day } : [])),
  );
}

interface CustomerRow extends BookColumns {
  updated_at: string | null;
  cover_id: string | null;
  cover_reason: string | null;
}

/**
 * The sql argument is appended to a finished WHERE clause, so it has to go on with AND, ORDER BY
 * or LIMIT. The first parameter is the store id, followed by those of the appended part in order.
 */
async function readCustomers(sql: string, params: SqlParams): Promise<AssignmentCustomer[]> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<CustomerRow>(
      `SELECT ${BOOK_COLUMNS}, c.updated_at, cov.id AS cover_id, cov.reason AS cover_reason
       FROM customers c ${WITH_INSTITUTION} ${WITH_REPS} WHERE ${IN_BOOKS} ${sql}`,
      params,
    ),
  );
  return rows.map(mapCustomer);
}

const mapCustomer = (row: CustomerRow): AssignmentCustomer =>
  // Copied into a new object, 10,000 customers took ten times as long.
  Object.assign(namesOf(row), {
    id: row.id,
    coverId: row.cover_id || null,
    coverReason: row.cover_reason || null,
    updatedAt: row.updated_at || null,
  });

/**
 * The pool needs IS NULL, since a comparison with = never matches NULL in SQL. An owner source
 * with an empty id adds no condition, just like the remaining kinds, and so yields customers of
 * all owners.
 */
function ownerWhere(source: AssignmentSource): { sql: string; params: string[] } {
  if (source.kind === 'pool') return { sql: ' AND c.primary_owner_id IS NULL', params: [] };
  const isOwner = source.kind === 'owner' && source.ownerUserId;
  return isOwner ? { sql: ' AND c.primary_owner_id = ?', params: [source.ownerUserId] } : { sql: '', params: [] };
}

export function listAssignmentCustomers(asked: {
  storeId: string;
  source: AssignmentSource;
  limit?: number;
}): Promise<AssignmentCustomer[]> {
  const { storeId, source, limit = 200 } = asked;
  const { sql, params } = ownerWhere(source);
  // The parameters must keep this order: store, owner if there is one, limit. SQLite takes a
  // negative limit as none, which is how NO_LIMIT works; the default stops after the first 200
  // names.
  return readCustomers(`${sql} ORDER BY c.name LIMIT ?`, [storeId, ...params, limit]);
}

export async function getAssignmentCustomer(storeId: string, customerId: string): Promise<AssignmentCustomer | null> {
  return (await readCustomers('AND c.id = ? LIMIT 1', [storeId, customerId]))[0] ?? null;
}

/**
 * The left joins keep a cover in the list when its customer has no owner or a user's row isn't on
 * this device. A cover rep without a name is then shown as 'Sales Rep'.
 */
export async function listAssignmentCovers(storeId: string): Promise<AssignmentCover[]> {
  const rows = await withLocalDb((db) =>
    db.getAllAsync<BookColumns & { cover_id: string; reason: string | null }>(
      `SELECT ${BOOK_COLUMNS}, cov.id AS cover_id, cov.reason
       ${FROM_COVERS} ${WITH_INSTITUTION}
       LEFT JOIN users ou ON ou.id = c.primary_owner_id LEFT JOIN users cu ON cu.id = cov.rep_user_id
       WHERE ${OPEN} ORDER BY c.name ASC`,
      [storeId],
    ),
  );
  return rows.map((row) => {
    const { name, area, ownerName, coverRepName } = namesOf(row);
    return {
      coverId: row.cover_id,
      customerId: row.id,
      customerName: name,
      area,
      ownerName,
      coverRepName: coverRepName ?? 'Sales Rep',
      reason: row.reason || null,
    };
  });
}

/**
 * Counted over the whole outlet, before the moves are narrowed to the customers asked for. A
 * customer whose last move lies further back than these shows no history.
 */
const MOST_MOVES = 500;

/** The outlet's latest moves of these customers. */
export async function listAssignmentHistory(asked: {
  storeId: string;
  customers: readonly AssignmentCustomer[];
  reps: readonly SalesRep[];
  maxCustomers?: number;
  limitPerCustomer?: number;
}): Promise<AssignmentHistoryEntry[]> {
  const { storeId, customers, reps, maxCustomers = 15, limitPerCustomer = 8 } = asked;
  const names = new Map(customers.map(({ id, name }) => [id, name]));
  // Null leads to asking customer by customer; an empty list is an answer and stays. maxCustomers
  // and limitPerCustomer have an effect in that second way alone.
  const moves =
    (await listLatestOwnerMoves(storeId, MOST_MOVES)) ??
    (await askOneByOne(storeId, customers, { maxCustomers, limitPerCustomer }));
  const owners = moves.flatMap((entry) => [filledText(entry.from_owner), filledText(entry.to_owner)]);
  // A past owner may no longer be among the reps, so the people named in the moves are looked up
  // too. Null stands for no owner and is left out of the lookup.
  const people = [...reps, ...(await readPeople(owners.filter((id) => id !== null)))];
  return moves
    .flatMap((entry): AssignmentHistoryEntry[] => {
      const customerId = String(entry.customer_id);
      const customerName = names.get(customerId);
      // The moves can concern any customer of the outlet, so those of customers who weren't asked
      // for are dropped here.
      if (customerName === undefined) return [];
      return [
        {
          id: String(entry.id),
          customerId,
          customerName,
          fromName: destDisplayName(filledText(entry.from_owner), people),
          toName: destDisplayName(filledText(entry.to_owner), people),
          reason: filledText(entry.reason),
          createdAt: filledText(entry.created_at) ?? '',
        },
      ];
    })
    .sort((a, b) => b.createdAt.localeCompare(a.createdAt));
}

/** Those that changed last. One whose history can't be had shows none. */
async function askOneByOne(
  storeId: string,
  customers: readonly AssignmentCustomer[],
  { maxCustomers, limitPerCustomer }: { maxCustomers: number; limitPerCustomer: number },
): Promise<ServerRow[]> {
  // Copied first, because sort works in place and the list belongs to the caller. Customers
  // without a date of change compare as an empty string and come last.
  const latest = [...customers]
    .sort((a, b) => (b.updatedAt ?? '').localeCompare(a.updatedAt ?? ''))
    .slice(0, maxCustomers);
  // The customer's id is put on each entry because listAssignmentHistory finds the name by it.
  const historyOf = async ({ id }: AssignmentCustomer): Promise<ServerRow[]> =>
    (await listOwnerHistory(storeId, id, limitPerCustomer).catch(() => [])).map((entry) => ({
      ...entry,
      customer_id: id,
    }));
  const moves: ServerRow[] = [];
  // Each round waits for its slowest request before the next begins: 12 customers are asked in
  // rounds of 5, 5 and 2.
  for (let at = 0; at < latest.length; at += HISTORY_AT_ONCE) {
    moves.push(...(await Promise.all(latest.slice(at, at + HISTORY_AT_ONCE).map(historyOf))).flat());
  }
  return moves;
}

interface Batch {
  storeId: string;
  customerIds: readonly string[];
  reason?: string | null;
  /** After each customer, with how many are through. */
  onProgress?(done: number): void;
  /** Ends the batch after the customer under way. */
  signal?: AbortSignal;
}

/** One customer after the other. Whoever was moved stays so, whatever becomes of the rest; screens are told at the end. */
async function applyToEach(
  { customerIds, onProgress, signal }: Batch,
  event: string,
  fallback: string,
  move: (customerId: string) => Promise<unknown>,
): Promise<AssignmentApplyResult> {
  const result: AssignmentApplyResult = { ok: 0, failed: 0, lastError: null };
  for (const customerId of customerIds) {
    // Looked at between customers, so a move under way is finished and counted. Aborted during the
    // fourth of ten, the batch ends with ok and failed adding up to 4.
    if (signal?.aborted) break;
    try {
      await move(customerId);
      result.ok += 1;
    } catch (error) {
      result.failed += 1;
      // Something thrown that isn't an Error, or an Error with an empty message, gives the
      // fallback text. A later success doesn't clear it.
      result.lastError = (error instanceof Error && error.message) || fallback;
    }
    onProgress?.(result.ok + result.failed);
  }
  // The moves are made with quiet set, which leaves the announcement to this one call. When none
  // succeeded, nothing has changed and nothing is announced.
  if (result.ok > 0) announceCustomerBook(event);
  return result;
}

export const applyAssignmentCovers = (asked: Batch & { repUserId: string }): Promise<AssignmentApplyResult> =>
  applyToEach(asked, 'cover-create', 'Failed to start cover.', (customerId) =>
    createCover({
      storeId: asked.storeId,
      customerId,
      repUserId: asked.repUserId,
      reason: asked.reason || null,
      quiet: true,
    }),
  );

/**
 * A null toOwnerId is passed on as it is; null is also how the queries here recognise a customer
 * in the pool.
 */
export const applyAssignmentTransfers = (asked: Batch & { toOwnerId: string | null }): Promise<AssignmentApplyResult> =>
  applyToEach(asked, 'transfer-ownership', 'Failed to transfer ownership.', (customerId) =>
    transferOwnership({
      storeId: asked.storeId,
      customerId,
      toOwnerId: asked.toOwnerId,
      reason: asked.reason || null,
      quiet: true,
    }),
  );

/**
 * Unlike the batches, a failure here rejects to the caller instead of being counted.
 */
export async function endAssignmentCover(asked: { storeId: string; customerId: string; coverId: string }) {
  await endCover(asked);
}

/**
 * A blank query returns the very list that came in, not a copy. Otherwise name, area and owner are
 * tested one by one, so a single field has to satisfy the search by itself; the covering rep isn't
 * searched.
 */
export function filterAssignmentCustomersBySearch(
  customers: readonly AssignmentCustomer[],
  query: string,
): readonly AssignmentCustomer[] {
  if (!query.trim()) return customers;
  const isFound = textSearch(query);
  return customers.filter(({ name, area, ownerName }) => [name, area, ownerName].some(isFound));
}
