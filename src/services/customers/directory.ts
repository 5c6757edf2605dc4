/*
 * Searches, pages, sums and exports the customers stored on the device. The list, its totals, the
 * statistics and the export share one filter, so their figures describe the same customers. SQL
 * text and parameters are built side by side, and since the placeholders are positional, each
 * piece of SQL must keep its place relative to its values. Amounts are in cents: a positive
 * balance is owed by the customer, a negative one is credit in their favour.
 */
import { withLocalDb } from '@/db';
import { customerDueViewerBookSql } from '@/db/owner-book-sql';
import { CAME_SHORT_SQL, LIVE_SALE_PRED, SOLD_COLUMNS } from '@/db/sale-sql';
import type { OwnerBookScope } from '@/lib/customers/owner-book';
import { phoneSearchDigits, searchedPhoneDigits } from '@/lib/customers/phone';
import { csvMoney, csvText } from '@/lib/documents/csv';
import { type BalanceSummary, CUSTOMER_HAS_DUE_PREDICATE_C as OWES } from '@/lib/receivables/customer-due';
import { sumCents, wholeCents } from '@/lib/sales/cents';
import { type SoldRow, unpaidShortSupplyCents } from '@/lib/sales/unpaid-goods';
import { accentedGlobSql, fold, foldedGlob } from '@/lib/values/fold';
import { groupBy } from '@/lib/values/group-by';
import { CUSTOMER_COLUMNS, type Customer, customerOrgJoinSql, SELECT_CUSTOMERS } from './read';

export type CreditFilter = 'all' | 'with_credit' | 'no_credit' | 'switched_off_owing';

export interface DirectoryQuery extends OwnerBookScope {
  store_id: string;
  query?: string;
  includeInactive?: boolean;
  limit?: number;
  offset?: number;
  creditFilter?: CreditFilter;
}

export interface DirectoryPage {
  customers: (Customer & { has_pending_sync: boolean })[];
  totalCount: number;
  hasMore: boolean;
  /** Of all matching customers, not only of this page. */
  balanceSummary: BalanceSummary;
}

/** With the deleted ones for as long as they owe. */
const SWITCHED_OFF = `(c.is_active = 0 OR COALESCE(c.deleted_at, '') <> '') AND (COALESCE(c.deleted_at, '') = '' OR ${OWES})`;

/**
 * switched_off_owing also lists customers who are switched off and owe nothing, as long as they
 * aren't deleted; debt is required only of deleted ones. no_credit takes in a missing balance and
 * those with money in their favour.
 */
const CREDIT_FILTERS: Readonly<Record<CreditFilter, string>> = {
  all: '',
  with_credit: ` AND ${OWES}`,
  no_credit: ' AND COALESCE(c.credit_balance_cents, 0) <= 0',
  switched_off_owing: ` AND ${SWITCHED_OFF}`,
};

/**
 * A subquery rather than a join, because the query for the totals uses the same filter without
 * joining institutions.
 */
const BUYER_NAME = '(SELECT name FROM institutions WHERE institutions.id = c.institution_id)';
const SEARCHED_COLUMNS = ['c.name', 'c.phone', 'c.email', 'c.address', 'c.town', BUYER_NAME];
export const QUICK_SEARCH_LIMIT = 10;
const EXPORT_LIMIT = 50_000;

/** A number is typed with its zero and its blanks, and stored without either. */
export function searchSql(text: string, columns: readonly string[]): { sql: string; params: string[] } {
  const digits = searchedPhoneDigits(text);
  // Each column is tested twice, by LIKE with the folded text and by GLOB for accented letters.
  // Each test travels with its pattern, so both lists come out in the same order. Six columns and
  // a typed number make thirteen tests and thirteen parameters.
  const tests = columns.flatMap((column): [test: string, pattern: string][] => [
    [`${column} LIKE ?`, `%${fold(text)}%`],
    [accentedGlobSql(column), `*${foldedGlob(text)}*`],
  ]);
  if (digits) tests.push(['c.phone LIKE ?', `%${digits}%`]);
  return {
    sql: ` AND (${tests.map(([test]) => test).join(' OR ')})`,
    params: tests.map(([, pattern]) => pattern),
  };
}

export const NO_SEARCH = { sql: '', params: [] };

function directoryFilter(asked: DirectoryQuery): { where: string; params: string[] } {
  const { creditFilter = 'all' } = asked;
  const text = asked.query?.trim();
  const search = text ? searchSql(text, SEARCHED_COLUMNS) : NO_SEARCH;
  const book = customerDueViewerBookSql(asked);
  // The switched-off filter has to drop the test for active customers, or the two would contradict
  // each other and find almost nobody.
  const active = asked.includeInactive || creditFilter === 'switched_off_owing' ? '' : ' AND c.is_active = 1';
  return {
    where: `c.store_id = ?${active}${CREDIT_FILTERS[creditFilter] ?? ''}${search.sql}${book.listSql}`,
    params: [asked.store_id, ...search.params, ...book.params],
  };
}

export function getCustomersByStore(asked: DirectoryQuery): Promise<DirectoryPage> {
  const { limit = 50, offset = 0 } = asked;
  const { where, params } = directoryFilter(asked);
  return withLocalDb(async (db) => {
    // Debts and credits are summed apart so that they don't cancel out: 500 and -1250 give 500 due
    // and 1250 credit, not -750. With no match SUM yields null, which is turned into 0 below.
    const sums = await db.getFirstAsync<Record<'total' | 'owing' | 'due' | 'credit', number | null>>(
      `SELECT COUNT(*) AS total, SUM(${OWES}) AS owing, SUM(MAX(0, c.credit_balance_cents)) AS due,
         SUM(MAX(0, -c.credit_balance_cents)) AS credit FROM customers c WHERE ${where}`,
      params,
    );
    // Walk-in customers come first. The rowid settles equal names, so that a customer is neither
    // repeated nor skipped from one page to the next.
    const rows = await db.getAllAsync<Customer & { has_pending_sync: number }>(
      `SELECT ${CUSTOMER_COLUMNS}, EXISTS (SELECT 1 FROM sync_queue WHERE entity_type = 'customers'
         AND entity_id = c.id AND sync_status = 'pending') AS has_pending_sync
       FROM customers c ${customerOrgJoinSql} WHERE ${where}
       ORDER BY c.is_default DESC, c.name, c.rowid LIMIT ? OFFSET ?`,
      [...params, limit, offset],
    );
    // The total ignores limit and offset. With 120 matches, offset 50 and 50 rows, 100 is less
    // than 120 and there is more to load.
    const totalCount = sums?.total ?? 0;
    return {
      customers: rows.map((row) => ({ ...row, has_pending_sync: row.has_pending_sync === 1 })),
      totalCount,
      hasMore: offset + rows.length < totalCount,
      balanceSummary: {
        owingCount: sums?.owing ?? 0,
        dueCents: wholeCents(sums?.due),
        creditCents: wholeCents(sums?.credit),
      },
    };
  });
}

/** For the picker. Without a text, those who bought last. */
export function quickSearch(storeId: string, text: string, scope?: OwnerBookScope): Promise<Customer[]> {
  // The buyer's name can be searched directly here, because this query is built on
  // SELECT_CUSTOMERS instead of the bare table.
  const search = text.trim() ? searchSql(text, ['c.name', 'c.phone', 'buyer.name']) : NO_SEARCH;
  const book = customerDueViewerBookSql(scope);
  return withLocalDb((db) =>
    db.getAllAsync<Customer>(
      `${SELECT_CUSTOMERS} WHERE c.store_id = ? AND c.is_active = 1${search.sql}${book.listSql}
       ORDER BY c.is_default DESC, ${search.sql ? '' : 'c.last_purchase_at DESC NULLS LAST,'} c.name LIMIT ?`,
      [storeId, ...search.params, ...book.params, QUICK_SEARCH_LIMIT],
    ),
  );
}

/** Everybody who owes, switched off and deleted customers too: their debt stands. */
async function sumDebtors(storeId: string, scope?: OwnerBookScope) {
  const book = customerDueViewerBookSql(scope);
  // Counts all debtors and the active ones among them in one pass, because the callers report
  // different counts beside the same sum.
  const sums = await withLocalDb((db) =>
    db.getFirstAsync<Record<'debtors' | 'active' | 'cents', number | null>>(
      `SELECT COUNT(*) AS debtors, SUM(c.is_active = 1) AS active,
         SUM(c.credit_balance_cents) AS cents FROM customers c WHERE c.store_id = ? AND ${OWES}${book.listSql}`,
      [storeId, ...book.params],
    ),
  );
  return {
    debtors: sums?.debtors ?? 0,
    active: sums?.active ?? 0,
    cents: wholeCents(sums?.cents),
  };
}

export async function getCustomerDirectoryStats(storeId: string, scope?: OwnerBookScope) {
  const { active, cents } = await sumDebtors(storeId, scope);
  // A limit of 0 loads no customers, but the total is still counted.
  const off = await getCustomersByStore({ ...scope, store_id: storeId, creditFilter: 'switched_off_owing', limit: 0 });
  return { customersWithCredit: active, switchedOffCount: off.totalCount, totalOutstandingCredit: cents };
}

export async function queryStoreOutstandingCredit(storeId: string, scope?: OwnerBookScope) {
  const { debtors, cents } = await sumDebtors(storeId, scope);
  return { outstandingCents: cents, debtorCount: debtors };
}

export const getTotalOutstandingCredit = async (storeId: string, scope?: OwnerBookScope): Promise<number> =>
  (await sumDebtors(storeId, scope)).cents;

const CSV_HEADER =
  'Name,Phone,Email,Address,Total Purchases,Credit Balance,Total Visits,Last Purchase,Status,Notes,Created At';

/** The customers' own figure counts an order as it was placed. */
const listShortOrders = (storeId: string) =>
  withLocalDb((db) =>
    db.getAllAsync<SoldRow & { customer_id: string | null }>(
      `SELECT s.customer_id, ${SOLD_COLUMNS} FROM sales s WHERE s.store_id = ? AND ${CAME_SHORT_SQL} AND ${LIVE_SALE_PRED}`,
      [storeId],
    ),
  );

export async function exportCustomersCsv(storeId: string, scope?: OwnerBookScope): Promise<string> {
  // Switched-off customers are exported too, and rows beyond EXPORT_LIMIT are left out.
  const page = await getCustomersByStore({ ...scope, store_id: storeId, includeInactive: true, limit: EXPORT_LIMIT });
  const shortOrders = groupBy(await listShortOrders(storeId), (sale) => sale.customer_id);
  // Goods that were ordered but neither supplied nor paid for are taken off the purchases. With
  // 10000 cents bought and 2500 of them unpaid short supply, the export shows 75.00.
  const neverSoldTo = (id: string) =>
    sumCents(shortOrders.get(id) ?? [], (sale) => unpaidShortSupplyCents(sale, sale.source));
  // The order of the cells must match CSV_HEADER, since nothing else ties a value to its column.
  const rows = page.customers.map((customer) => [
    { quoted: customer.name },
    customer.phone,
    customer.email,
    { quoted: customer.address },
    csvMoney((customer.total_purchases_cents ?? 0) - neverSoldTo(customer.id)),
    csvMoney(customer.credit_balance_cents),
    customer.total_visits,
    customer.last_purchase_at,
    customer.is_active ? 'Active' : 'Inactive',
    { quoted: customer.notes },
    customer.created_at,
  ]);
  return csvText([CSV_HEADER.split(','), ...rows]);
}

export interface OwnerMatch {
  customer_id: string;
  profile_id: string | null;
  name: string;
  phone: string | null;
}

/** The people who could own a business card. */
export async function searchOutletPersonOwners(storeId: string, typed: string, limit = 6): Promise<OwnerMatch[]> {
  const text = typed.trim();
  // A single letter would match too many names, so nothing is searched below two characters.
  if (!storeId || text.length < 2) return [];
  // For the name pattern, typed % and _ are removed because LIKE would read them as wildcards.
  // Without digits no % is put around the phone pattern, which would otherwise match every stored
  // number.
  const digits = phoneSearchDigits(text);
  return withLocalDb((db) =>
    db.getAllAsync<OwnerMatch>(
      `SELECT id AS customer_id, profile_id, name, phone FROM customers
       WHERE store_id = ? AND is_active = 1 AND deleted_at IS NULL AND COALESCE(party_type, 'person') = 'person'
         AND COALESCE(is_default, 0) = 0 AND (name LIKE ? OR ${accentedGlobSql('name')} OR phone LIKE ?)
       ORDER BY name COLLATE NOCASE LIMIT ?`,
      [storeId, `%${fold(text).replace(/[%_]/g, '')}%`, `*${foldedGlob(text)}*`, digits && `%${digits}%`, limit],
    ),
  );
}
