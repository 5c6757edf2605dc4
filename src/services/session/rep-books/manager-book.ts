/*
 * Reads the manager's list of customers from the local database, together with who owns each one
 * and who stands in for them. One condition, built from the search text and the owner filter,
 * drives both the total and the page, so the two describe the same set of customers. The page's
 * rows then pass through `namesOf`, while the owners, the people on leave and the count of unowned
 * customers become the filter chips.
 */
import { withLocalDb } from '@/db';
import { buildManagerRepBookChips, type ManagerRepBookChip, type ManagerRepBookFilter } from '@/lib/rep-books/book';
import { listLeaveOwnerIds } from '@/services/customers/book';
import { NO_SEARCH, searchSql } from '@/services/customers/directory';
import { listBookOwners } from './owners';
import { BOOK_COLUMNS, type BookColumns, countOf, IN_BOOKS, namesOf, WITH_INSTITUTION, WITH_REPS } from './sql';

export interface ManagerRepBookRow extends ReturnType<typeof namesOf> {
  id: string;
  phone: string | null;
  isCovered: boolean;
  orderCount: number;
  /** Above 0 they owe, below it they hold store credit. */
  dueCents: number;
}

export interface ManagerRepBook {
  rows: ManagerRepBookRow[];
  /**
   * Counts everything that matches the search and the filter, not just the rows of this page.
   */
  totalCount: number;
  hasMore: boolean;
  chips: ManagerRepBookChip[];
}

interface Asked {
  storeId: string;
  query?: string;
  filter?: ManagerRepBookFilter;
  limit?: number;
  offset?: number;
}

/**
 * `o.name` belongs to the joined institutions table, so a statement that uses this condition also
 * needs `WITH_INSTITUTION`.
 */
const SEARCHED = ['c.name', 'c.phone', 'c.town', 'c.address', 'o.name'];

/**
 * The values must stand in the order of the question marks: the store for `IN_BOOKS`, then the
 * search, then the owner. A new clause has to add its value at the same place in both lists.
 */
function conditionOf({ storeId, query, filter = { kind: 'all' } }: Asked): { where: string; params: string[] } {
  const text = query?.trim();
  const search = text ? searchSql(text, SEARCHED) : NO_SEARCH;
  const owner = { all: '', pool: ' AND c.primary_owner_id IS NULL', owner: ' AND c.primary_owner_id = ?' };
  return {
    where: `${IN_BOOKS}${search.sql}${owner[filter.kind]}`,
    params: [storeId, ...search.params, ...(filter.kind === 'owner' ? [filter.ownerUserId] : [])],
  };
}

/** One page of all customers with whose they are, by name. */
export async function listManagerRepBook(asked: Asked): Promise<ManagerRepBook> {
  const { storeId, limit = 50, offset = 0 } = asked;
  const { where, params } = conditionOf(asked);
  // Equal names are ordered by id, or a customer could show up on two pages or on none. The outer
  // query sorts again because a join does not promise to keep the order of its subquery.
  const [total, page, reps, leaveOwnerIds, unowned] = await Promise.all([
    withLocalDb((db) =>
      db.getFirstAsync<{ total: number }>(
        `SELECT COUNT(*) AS total FROM customers c ${WITH_INSTITUTION} WHERE ${where}`,
        params,
      ),
    ),
    // Chosen first and joined after: looking for the cover of each customer that is only sorted takes far longer.
    withLocalDb((db) =>
      db.getAllAsync<BookColumns & { phone: string | null; total_visits: unknown; credit_balance_cents: unknown }>(
        `SELECT ${BOOK_COLUMNS}, c.phone, c.total_visits, c.credit_balance_cents
         FROM (SELECT c.id FROM customers c ${WITH_INSTITUTION} WHERE ${where} ORDER BY c.name, c.id LIMIT ? OFFSET ?) page
         JOIN customers c ON c.id = page.id ${WITH_INSTITUTION} ${WITH_REPS}
         ORDER BY c.name, c.id`,
        [...params, limit, offset],
      ),
    ),
    listBookOwners(storeId),
    listLeaveOwnerIds(storeId),
    countUnownedBookCustomers(storeId),
  ]);
  const totalCount = countOf(total?.total);
  // With offset 4, four rows and a total of 8, `hasMore` is false, since 4 + 4 is not below 8.
  return {
    rows: page.map((row) => {
      const names = namesOf(row);
      return {
        ...names,
        id: row.id,
        phone: row.phone?.trim() || null,
        isCovered: names.coverRepUserId !== null,
        orderCount: countOf(row.total_visits),
        dueCents: countOf(row.credit_balance_cents),
      };
    }),
    totalCount,
    hasMore: offset + page.length < totalCount,
    chips: buildManagerRepBookChips({ reps, leaveOwnerIds, includePool: unowned > 0 }),
  };
}

/**
 * Ignores the search and the filter, so the pool chip does not vanish while somebody narrows the
 * list.
 */
export async function countUnownedBookCustomers(storeId: string): Promise<number> {
  const row = await withLocalDb((db) =>
    db.getFirstAsync<{ total: number }>(
      `SELECT COUNT(*) AS total FROM customers c WHERE ${IN_BOOKS} AND c.primary_owner_id IS NULL`,
      [storeId],
    ),
  );
  return countOf(row?.total);
}
