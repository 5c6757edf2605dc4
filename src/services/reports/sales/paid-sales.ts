/*
 * Adds up paid sales by customer, by category and by hour from both places where sales are kept.
 * The sources are read one after the other, a slice of the period at a time, and addUp merges the
 * slices of both into one Map. SALE_SOURCES leaves out a till record that also has a commerce
 * record, so the two can be summed without counting a sale twice.
 */
import { LINE_CENTS_SQL } from '@/db/sale-sql';
import { shelfJoinSql } from '@/db/shelves';
import { isWalkIn, NO_CUSTOMER, type TopCustomerRow } from '@/lib/reports/sales/customers';
import { addUp, type CategoryRow, type HourBucket, hourLabel, largestFirst } from '@/lib/reports/sales/totals';
import { inPortions, type ReportPeriod, readInSlices, readRows } from './period';
import { netCentsSql, SALE_SOURCES } from './sources';

// These count what was paid for, wholly or in part. A return comes off the money, and is no ticket.

type CustomerTotal = Omit<TopCustomerRow, 'name' | 'isDefault'>;

export async function listTopCustomers(period: ReportPeriod): Promise<TopCustomerRow[]> {
  const totals = new Map<string | null, CustomerTotal>();
  for (const source of SALE_SOURCES) {
    await readInSlices<{ found: string }>(
      period,
      source,
      // As one text: nearly every sale of a slice is another customer's, and rows are handed over cell by cell.
      ({ where }) => `SELECT json_group_array(json_array(s.customer_id, COALESCE(${netCentsSql(source)}, 0),
          IIF(${source.isReturn}, '', s.${source.time}))) AS found
        FROM ${source.table} s WHERE ${where} AND ${source.isPaid}`,
      ({ found }) => {
        const sales: [string | null, number, string][] = JSON.parse(found);
        // A return carries no time, so it adds no visit and can't move lastAt: a sale of 5000 and
        // a return of 2000 leave one visit and 3000 cents.
        for (const [customerId, netCents, lastAt] of sales) {
          const total = addUp(totals, customerId, { customerId, netCents, lastAt, visits: lastAt ? 1 : 0 }, [
            'visits',
            'netCents',
          ]);
          if (lastAt > total.lastAt) total.lastAt = lastAt;
        }
      },
    );
  }
  // Several totals can turn out to be walk-ins; they share the null key and become one row. The
  // map outlives the portions, as walk-ins may be spread over more than one.
  const rows = new Map<string | null, TopCustomerRow>();
  await inPortions([...totals.values()], async (portion) => {
    const known = await readCustomers(portion.map(({ customerId }) => customerId));
    for (const total of portion) {
      const customer = known.get(total.customerId ?? '');
      // A customer without a name who is no walk-in also shows as NO_CUSTOMER, but keeps the id
      // and so a separate row.
      const who = isWalkIn(customer)
        ? { customerId: null, name: NO_CUSTOMER, isDefault: true }
        : { name: customer?.name || NO_CUSTOMER, isDefault: false };
      const row = { ...total, ...who };
      const sum = addUp(rows, row.customerId, row, ['visits', 'netCents']);
      if (total.lastAt > sum.lastAt) sum.lastAt = total.lastAt;
    }
  });
  return largestFirst(rows.values());
}

async function readCustomers(ids: readonly (string | null)[]) {
  const rows = await readRows<{ id: string; name: string | null; is_default: number | null }>(
    'SELECT id, name, is_default FROM customers WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(ids)],
  );
  return new Map(rows.map((row) => [row.id, row]));
}

/**
 * Grouped by the category's name, so categories of the same name share a row. A sale with lines in
 * two categories is a ticket in both, and the tickets of all rows can add up to more than the
 * number of sales.
 */
export async function listCategorySales(period: ReportPeriod): Promise<CategoryRow[]> {
  const totals = new Map<string, CategoryRow>();
  for (const source of SALE_SOURCES) {
    await readInSlices<CategoryRow>(
      period,
      source,
      ({ where }) => `SELECT COALESCE(pc.name, 'Uncategorized') AS category, TOTAL(i.quantity) AS qty,
          ROUND(TOTAL(${LINE_CENTS_SQL})) AS netCents, COUNT(DISTINCT IIF(${source.isReturn}, NULL, s.rowid)) AS tickets
        FROM ${source.table} s ${source.lines} LEFT JOIN products p ON p.id = i.product_id
        ${shelfJoinSql('s.store_id')}
        WHERE ${where} AND ${source.isPaid} GROUP BY 1`,
      (row) => addUp(totals, row.category, row, ['qty', 'netCents', 'tickets']),
    );
  }
  return largestFirst(totals.values());
}

/** The 24 hours of the outlet's clock. */
export async function listSalesByHour(period: ReportPeriod): Promise<HourBucket[]> {
  const totals = new Map<number, Omit<HourBucket, 'label'>>();
  for (const source of SALE_SOURCES) {
    await readInSlices<Omit<HourBucket, 'label'>>(
      period,
      source,
      ({
        where,
        hour,
      }) => `SELECT ${hour} AS hour, ROUND(TOTAL(${netCentsSql(source)})) AS netCents, TOTAL(NOT ${source.isReturn}) AS tickets
        FROM ${source.table} s WHERE ${where} AND ${source.isPaid} GROUP BY 1`,
      (row) => addUp(totals, row.hour, row, ['netCents', 'tickets']),
    );
  }
  // The defaults stand before the spread: an hour with sales overwrites the zeros and one without
  // keeps them, so the list has 24 entries, from 0 to 23.
  return Array.from({ length: 24 }, (_, hour) => ({
    hour,
    label: hourLabel(hour),
    netCents: 0,
    tickets: 0,
    ...totals.get(hour),
  }));
}
