/*
 * Writes a day close as one text of four CSV blocks: head, figures, tenders and sales. Each block
 * has columns of its own, and a blank line parts it from the next. All of them draw on the same
 * `totals`, whose timezone also dates the single sales. The tender block can be had alone, and the
 * cashier table is separate from the four.
 */
import { businessHourOf } from '@/lib/dates/business-hour';
import { buildCsv } from '@/lib/documents/csv';
import { formatDayCloseFundsLabel, formatDayCloseTenderLabel } from '../sale-rules';
import type { DayCloseSale, DayCloseTotals } from './totals';

interface DayCloseFile {
  storeName: string;
  generatedBy: string;
  totals: DayCloseTotals;
  cashExpectedCents?: number | null;
  /** Refunds that never were in a drawer. */
  broughtCents?: number;
  /** Written as they are given, but for the returns. */
  sales: readonly DayCloseSale[];
}

export const buildDayCloseCsv = (file: DayCloseFile): string =>
  [headBlock(file), figuresBlock(file), buildTenderCsv(file.totals), salesBlock(file)].join('\n\n');

/**
 * Every business date is written, joined by "..": one day stands alone, and two give
 * "2025-03-01..2025-03-02".
 */
const headBlock = ({ storeName, generatedBy, totals }: DayCloseFile) =>
  buildCsv(
    ['key', 'value'],
    [
      ['report_id', 'till_day_close'],
      ['store', storeName],
      ['timezone', totals.timezone],
      ['business_dates', totals.businessDates.join('..')],
      ['generated_by', generatedBy],
    ],
  );

/**
 * Amounts go out as plain cents, without currency or rounding. The row for money paid back from
 * elsewhere appears only above zero, so the number of rows can vary.
 */
const figuresBlock = ({ totals, cashExpectedCents, broughtCents = 0 }: DayCloseFile) =>
  buildCsv(
    ['metric', 'cents_or_count'],
    [
      ['gross_cents', totals.grossCents],
      ['discount_cents', totals.discountCents],
      ['return_cents', totals.returnCents],
      ['net_merchandise_cents', totals.netCents],
      ['tax_cents', totals.taxCents],
      ['tx_count', totals.txCount],
      ['avg_basket_cents', totals.basketCents],
      ['credit_extended_cents', totals.creditExtendedCents],
      ['cash_expected_cents', cashExpectedCents],
      ['received_funds_cents', totals.receivedCents],
      ...(broughtCents > 0 ? [['paid_back_from_elsewhere_cents', broughtCents]] : []),
    ],
  );

/**
 * Names and cells are matched by position alone: a change here needs the same change in the order
 * of the cells in `salesBlock`.
 */
const SALE_HEADERS = [
  'sale_id',
  'placed_at',
  'business_date',
  'cashier',
  'customer',
  'tender',
  'store_funds',
  'merchandise_cents',
  'tax_cents',
  'discount_cents',
  'shipping_cents',
];

/**
 * Returns have no row here; they show in `return_cents` above. The business date is worked out in
 * the timezone of the totals, so it can differ from the date within `placed_at`.
 */
const salesBlock = ({ sales, totals }: DayCloseFile) =>
  buildCsv(
    SALE_HEADERS,
    sales
      .filter((sale) => !sale.isReturn)
      .map((sale) => [
        sale.id,
        sale.placedAt,
        businessHourOf(sale.placedAt, totals.timezone)?.ymd,
        sale.cashierName ?? 'Unassigned',
        sale.customerName ?? 'Walk-in',
        formatDayCloseTenderLabel(sale),
        formatDayCloseFundsLabel(sale),
        sale.totalCents,
        sale.taxCents,
        sale.discountCents,
        sale.shippingCents,
      ]),
  );

/**
 * Asks for `tender` only, so a caller needs no complete totals.
 */
export const buildTenderCsv = ({ tender }: Pick<DayCloseTotals, 'tender'>): string =>
  buildCsv(
    ['tender', 'cents', 'count'],
    tender.map(({ method, cents, count }) => [method, cents, count]),
  );

export const buildCashierCsv = (
  rows: readonly { cashierName: string; txCount: number; netCents: number; atvCents?: number }[],
): string =>
  buildCsv(
    ['cashier', 'tickets', 'net_merchandise_cents', 'atv_cents'],
    rows.map((row) => [row.cashierName, row.txCount, row.netCents, row.atvCents]),
  );
