/*
 * Turns the book that a viewer has chosen into SQL text and the values for its placeholders. Small
 * conditions are functions of the table name, so one definition serves both the plain and the
 * aliased query. They are combined first, and bookSql then closes them into the two texts.
 * Throughout, the values stay in the order of their question marks.
 */
import type { OwnerBookScope } from '@/lib/customers/owner-book';
import { coveredOwnerOfKey, UNCLAIMED_SCOPE_KEY } from '@/lib/customers/owner-book-filters';
import { DEFAULT_CUSTOMER_NAME } from '@/lib/customers/walk-in';

/** Conditions that narrow a query on customers to a book. Each text is empty or begins with " AND ". */
export interface OwnerBookSql {
  /** For `FROM customers`. */
  countSql: string;
  /** For `FROM customers c`. */
  listSql: string;
  /**
   * Fits either text once: a query that uses both must bind these twice.
   */
  params: string[];
}

interface Condition {
  sql(table: string): string;
  params: string[];
}

/**
 * Text and values are walked in the same order. For rep 'r1' the whole book has two question marks
 * and the values ['r1', 'r1']. An empty list would give "()", which is no valid SQL, so callers
 * pass at least one condition.
 */
const joined = (word: 'AND' | 'OR', conditions: readonly Condition[]): Condition => ({
  sql: (table) => `(${conditions.map((condition) => condition.sql(table)).join(` ${word} `)})`,
  params: conditions.flatMap((condition) => condition.params),
});

const ownedBy = (ownerId: string | null): Condition => ({
  sql: (table) => `${table}.primary_owner_id ${ownerId === null ? 'IS NULL' : '= ?'}`,
  params: ownerId === null ? [] : [ownerId],
});

/**
 * Undefined and null differ here: undefined leaves the owner open, null asks for customers without
 * one and binds no value. A cover counts while it has neither ended nor been deleted.
 */
function coveredBy(repId: string, ownerId?: string | null): Condition {
  const cover: Condition = {
    sql: (table) => `EXISTS (SELECT 1 FROM customer_service_covers book_cover WHERE book_cover.customer_id = ${table}.id
      AND book_cover.rep_user_id = ? AND book_cover.ends_at IS NULL AND book_cover.deleted_at IS NULL)`,
    params: [repId],
  };
  return ownerId === undefined ? cover : joined('AND', [cover, ownedBy(ownerId)]);
}

/**
 * Unlike the other books, this one also asks that the customer is active and not deleted.
 */
const UNCLAIMED: Condition = {
  sql: (table) => `(${table}.primary_owner_id IS NULL AND ${table}.is_active = 1 AND ${table}.deleted_at IS NULL
    AND ${table}.name <> '${DEFAULT_CUSTOMER_NAME}')`,
  params: [],
};

/** The walk-in customer is in nobody's book. */
function bookSql({ sql, params }: Condition): OwnerBookSql {
  // A missing is_default counts as 0, so such a customer stays in the book.
  const on = (table: string) => ` AND COALESCE(${table}.is_default, 0) = 0 AND ${sql(table)}`;
  return { countSql: on('customers'), listSql: on('c'), params };
}

export const salesRepMineSql = (repId: string): OwnerBookSql => bookSql(ownedBy(repId));

export const salesRepBookSql = (repId: string): OwnerBookSql =>
  bookSql(joined('OR', [ownedBy(repId), coveredBy(repId)]));

/** Null is the pool; without an owner, everybody whom the rep covers. */
export const salesRepCoveringOwnerSql = (repId: string, ownerId?: string | null): OwnerBookSql =>
  bookSql(coveredBy(repId, ownerId));

export const unclaimedCustomerSql = (): OwnerBookSql => bookSql(UNCLAIMED);

export function salesRepCoveringScopesSql(rep: string, keys: readonly string[]): OwnerBookSql {
  const repId = rep.trim();
  // Keys that name no book are skipped. If none remains, the rep's whole book is used, own and
  // covered.
  const books = keys.flatMap((key) => {
    if (key === 'mine') return ownedBy(repId);
    if (key === UNCLAIMED_SCOPE_KEY) return UNCLAIMED;
    const ownerId = coveredOwnerOfKey(key);
    return ownerId === undefined ? [] : coveredBy(repId, ownerId);
  });
  return books.length > 0 ? bookSql(joined('OR', books)) : salesRepBookSql(repId);
}

export function customerDueViewerBookSql(scope?: OwnerBookScope | null): OwnerBookSql {
  const { ownerBook = 'all', viewerUserId, coveringOwnerId, coveringScopeKeys = [] } = scope ?? {};
  // Empty texts narrow nothing: without a viewer, any choice of book gives all customers.
  if (ownerBook === 'all' || !viewerUserId) return { countSql: '', listSql: '', params: [] };
  switch (ownerBook) {
    case 'mine':
      return salesRepMineSql(viewerUserId);
    case 'covering':
      return salesRepCoveringOwnerSql(viewerUserId, coveringOwnerId);
    case 'covering_scopes':
      return salesRepCoveringScopesSql(viewerUserId, coveringScopeKeys);
    case 'unclaimed':
      return unclaimedCustomerSql();
    case 'book':
      return salesRepBookSql(viewerUserId);
  }
}
