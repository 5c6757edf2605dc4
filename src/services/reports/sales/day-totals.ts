/*
 * Reads a period's sales from each of the sale sources in slices, either summed by day, cashier,
 * method and kind, or as single returns and discounted sales. SQL gives the day as a number and
 * isReturn as 0 or 1; the row callbacks turn these into a date and a boolean before anything is
 * returned.
 */
import { compareStoreInstantsDesc } from '@/lib/dates/store-instant';
import type { DayTotal } from '@/lib/reports/sales/totals';
import { dateOfDayNumber, type ReportPeriod, readInSlices } from './period';
import { CASHIER_NAME_SQL, netCentsSql, SALE_SOURCES } from './sources';

// These count as the day close does: every sale that wasn't voided, paid or not.

type Stored<Row> = Omit<Row, 'date' | 'isReturn'> & { day: number; isReturn: number };

/** A day may have several totals of one kind. */
export async function listDayTotals(period: ReportPeriod): Promise<DayTotal[]> {
  const totals: DayTotal[] = [];
  for (const source of SALE_SOURCES) {
    // Sources are grouped separately, so callers must add totals up and not look for a single one.
    // GROUP BY counts columns by position, so the first four must keep their places. TOTAL gives a
    // floating-point number, which ROUND brings back to whole cents.
    await readInSlices<Stored<DayTotal>>(
      period,
      source,
      ({
        where,
        day,
      }) => `SELECT ${day} AS day, s.cashier_id AS cashierId, s.payment_method AS method, ${source.isReturn} AS isReturn,
          ${CASHIER_NAME_SQL} AS cashierName, COUNT(*) AS txCount, ROUND(TOTAL(${netCentsSql(source)})) AS netCents
        FROM ${source.table} s WHERE ${where} AND ${source.stands} GROUP BY 1, 2, 3, 4`,
      ({ day, isReturn, ...row }) => totals.push({ ...row, date: dateOfDayNumber(day), isReturn: isReturn === 1 }),
    );
  }
  return totals;
}

/** A return, or a sale with a discount. */
export interface Reduction {
  id: string;
  /** Of a return, the sale that the goods came from. */
  saleId: string;
  placedAt: string;
  date: string;
  isReturn: boolean;
  /**
   * For a return the size of its total without the sign, so -500 gives 500; for a sale its
   * discount.
   */
  cents: number;
  cashierName: string | null;
  customerName: string | null;
}

/** Newest first. */
export async function listReductions(period: ReportPeriod): Promise<Reduction[]> {
  const found: Reduction[] = [];
  for (const source of SALE_SOURCES) {
    const { table, time, isReturn, discount, stands } = source;
    // A return names its sale in payment_ref, and falls back to its own id where that is null or
    // empty. Returns are listed whatever their amount, sales only with a discount above zero.
    await readInSlices<Stored<Reduction>>(
      period,
      source,
      ({
        where,
        day,
      }) => `SELECT s.id, IIF(${isReturn}, COALESCE(NULLIF(s.payment_ref, ''), s.id), s.id) AS saleId, s.${time} AS placedAt, ${day} AS day, ${isReturn} AS isReturn,
          IIF(${isReturn}, ABS(s.total_cents), ${discount}) AS cents, ${CASHIER_NAME_SQL} AS cashierName,
          (SELECT name FROM customers WHERE customers.id = s.customer_id) AS customerName
        FROM ${table} s WHERE (${isReturn} OR ${discount} > 0) AND ${where} AND ${stands}`,
      ({ day, ...row }) => found.push({ ...row, date: dateOfDayNumber(day), isReturn: row.isReturn === 1 }),
    );
  }
  // The rows arrive source by source, so they can only be put in order once all sources are read.
  return found.sort((a, b) => compareStoreInstantsDesc(a.placedAt, b.placedAt));
}
