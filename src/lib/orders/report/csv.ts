/*
 * Writes the order reports as CSV from lists of columns, each a header paired with a function that
 * reads its cell from a row. The columns that several exports share are defined once for orders,
 * and the line export wraps them to read the order behind each line, so a change to a shared
 * column reaches every export that picks it. Most exports go through one table writer that quotes
 * all cells; the payment export formats its money itself, because its columns are meant to be
 * added up.
 */
import { formatStoreDate, formatStoreDateTime } from '@/lib/dates/store-instant';
import { buildCsv, csvMoney, csvText } from '@/lib/documents/csv';
import type { DueBySale } from '@/lib/receivables/follow-up/due-by-sale';
import { sumCents } from '@/lib/sales/cents';
import { saleOriginLabel } from '@/lib/sales/sale-origin';
import type { OrderReportLineRow, ProductSalesRow, WarehouseProductRow } from './product-sales';
import { type OrderReportRow, standingCentsOf } from './row';
import { customerLabelOf, customerNameOf, salespersonOf, unitLabelOf } from './wording';

/**
 * A null value becomes an empty cell.
 */
type Column<Row> = readonly [header: string, value: (row: Row) => string | number | null];

/**
 * Every cell is turned into text and marked as quoted. Only null and undefined become empty, so a
 * 0 is still written as "0".
 */
const tableOf = <Row>(rows: readonly Row[], columns: readonly Column<Row>[]): string =>
  csvText([
    columns.map(([header]) => ({ quoted: header })),
    ...rows.map((row) => columns.map(([, value]) => ({ quoted: String(value(row) ?? '') }))),
  ]);

/**
 * Built anew on each call, since the dates depend on the timezone. The total is a plain number of
 * whole units: 74590 cents give 745.9, without a closing zero. The "satisfies" checks each column
 * and still keeps the exact keys, from which the key type below is drawn.
 */
const orderColumns = (timezone?: string) =>
  ({
    orderId: ['Order ID', (row) => row.id],
    date: ['Order Date', (row) => formatStoreDateTime(row.orderDate, timezone)],
    status: ['Status', (row) => row.displayStatusLabel],
    source: ['Source', (row) => row.sourceLabel],
    payment: ['Payment', (row) => `${row.paymentMethod ?? 'N/A'} / ${row.paymentStatus}`],
    customer: ['Customer', customerNameOf],
    institution: ['Institution', (row) => row.institutionName ?? 'N/A'],
    salesperson: ['Salesperson', salespersonOf],
    delivery: ['Delivery Date', (row) => formatStoreDate(row.expectedDeliveryAt, timezone)],
    items: ['Items', (row) => `${row.quantityTotal} qty across ${row.itemCount} lines`],
    total: ['Total', (row) => row.totalCents / 100],
  }) satisfies Record<string, Column<OrderReportRow>>;

/**
 * Follows the columns above, so a key added or removed there changes what callers may ask for.
 */
export type HistoryColumnKey = keyof ReturnType<typeof orderColumns>;

/**
 * The keys decide both which columns appear and in what order.
 */
export function buildHistoryCsv(
  rows: readonly OrderReportRow[],
  keys: readonly HistoryColumnKey[],
  isSalesView: boolean,
  timezone?: string,
): string {
  // The wider type lets entries be replaced. The object belongs to this call alone, so the other
  // exports keep their own customer, status and source columns.
  const columns: Record<HistoryColumnKey, Column<OrderReportRow>> = orderColumns(timezone);
  columns.customer = ['Customer', customerLabelOf];
  if (isSalesView) {
    // The header stays "Status", but the sales view puts the state of the money under it instead
    // of the order's displayed status.
    columns.status = ['Status', (row) => row.moneyStatusLabel];
    columns.source = ['Source', (row) => `${saleOriginLabel(row.origin)} · ${row.sourceLabel}`];
  }
  return tableOf(
    rows,
    keys.map((key) => columns[key]),
  );
}

/** Stands under the rows, for whoever adds up their totals. */
export function cancelledNote(
  rows: readonly OrderReportRow[],
  keys: readonly HistoryColumnKey[],
  money: (cents: number) => string,
): string {
  // What the listed totals hold beyond what still stands. A cancelled sale of 5000 cents that
  // stands at 0 adds 5000; a cancelled return of -2000 that stands at 0 takes 2000 away.
  const cents = sumCents(rows, (row) => row.totalCents - standingCentsOf(row));
  // Without the total column there is nothing to correct, and amounts that cancel each other out
  // need no note either.
  if (cents === 0 || !keys.includes('total')) return '';
  // A return can be cancelled with a sale of another day.
  const correction = cents > 0 ? `take ${money(cents)} off` : `add ${money(-cents)} to`;
  return `Cancelled and voided sales are listed too: ${correction} the total.`;
}

function lineColumns(timezone?: string) {
  const order = orderColumns(timezone);
  // Lets a column made for orders serve a line, by handing it the line's order. An order's values
  // are therefore repeated on each of its lines: with three lines, its total stands there three
  // times and must not be added up.
  const ofOrder = ([header, value]: Column<OrderReportRow>): Column<OrderReportLineRow> => [
    header,
    (line) => value(line.order),
  ];
  // The order's total is given a header of its own here, to tell it from the line total.
  return {
    product: ['Product', (line) => line.productName],
    sku: ['Item code', (line) => line.productSku],
    quantity: ['Quantity', (line) => line.quantity],
    uom: ['UOM', unitLabelOf],
    unitPrice: ['Unit Price', (line) => line.unitPriceCents / 100],
    lineTotal: ['Line Total', (line) => line.subtotalCents / 100],
    productId: ['Product ID', (line) => line.productId],
    date: ofOrder(order.date),
    customer: ofOrder(order.customer),
    orderId: ofOrder(order.orderId),
    status: ofOrder(order.status),
    institution: ofOrder(order.institution),
    salesperson: ofOrder(order.salesperson),
    payment: ofOrder(order.payment),
    delivery: ofOrder(order.delivery),
    orderTotal: ofOrder(['Order Total', order.total[1]]),
  } satisfies Record<string, Column<OrderReportLineRow>>;
}

export type LineColumnKey = keyof ReturnType<typeof lineColumns>;

export function buildLineItemsCsv(
  lines: readonly OrderReportLineRow[],
  keys: readonly LineColumnKey[],
  timezone?: string,
) {
  const columns = lineColumns(timezone);
  return tableOf(
    lines,
    keys.map((key): Column<OrderReportLineRow> => columns[key]),
  );
}

/**
 * "Mixed" stands only where there is no single unit price, which is a null; a price of 0 is
 * written as 0.
 */
export const buildProductSalesAggregateCsv = (products: readonly ProductSalesRow[]): string =>
  tableOf(products, [
    ['Product', (row) => row.productName],
    ['Item code', (row) => row.productSku],
    ['Qty', (row) => row.qtyLabel],
    ['UOM', (row) => row.uomLabel],
    ['Unit Price', (row) => (row.unitPriceCents === null ? 'Mixed' : row.unitPriceCents / 100)],
    ['Sales value', (row) => row.salesCents / 100],
    ['Orders', (row) => row.orderCount],
    ['Lines', (row) => row.lineCount],
  ]);

/**
 * The institutions share one cell, parted by semicolons.
 */
export const buildWarehouseCsv = (products: readonly WarehouseProductRow[]): string =>
  tableOf(products, [
    ['Product', (row) => row.productName],
    ['Quantity', (row) => row.quantity],
    ['Orders', (row) => row.orderReferences.length],
    ['Institutions', (row) => row.institutions.join('; ')],
  ]);

/**
 * Products are listed with the quantity as ordered, without the unit and without taking off what
 * is not supplied.
 */
export function buildDeliveryCsv(rows: readonly OrderReportRow[], timezone?: string): string {
  const { delivery, customer, institution, status, total } = orderColumns(timezone);
  return tableOf(rows, [
    delivery,
    customer,
    ['Contact', (row) => row.customerPhone],
    institution,
    status,
    ['Products', (row) => row.items.map((item) => `${item.productName} x${item.quantity}`).join('; ')],
    ['Items', (row) => row.quantityTotal],
    total,
  ]);
}

/** The last column adds up to what the customers are listed with, so some lines are of no sale. */
export function buildPaymentCsv(rows: readonly OrderReportRow[], due: DueBySale, timezone?: string): string {
  const { orderId, customer, status, delivery } = orderColumns(timezone);
  // A sale that the map doesn't know gets an empty cell, while a known sale with nothing owing
  // gets its zero written out.
  const stillOwed = (row: OrderReportRow) => {
    const cents = due.centsOfSale.get(row.id);
    return cents === undefined ? null : csvMoney(cents);
  };
  // The order of these eight columns is repeated by hand in the extra rows below, so the two must
  // be changed together.
  const columns: Column<OrderReportRow>[] = [
    orderId,
    customer,
    ['Payment Method', (row) => row.paymentMethod ?? 'N/A'],
    ['Payment Status', (row) => row.paymentStatus],
    status,
    delivery,
    // Where a comma parts the decimals, a spreadsheet adds up "364" and leaves out "745.9".
    ['Total', (row) => csvMoney(row.totalCents)],
    ['Still owed', stillOwed],
  ];
  // Debts that belong to no listed sale follow the sales, with the name under "Customer", the
  // remark under "Status" and the amount under "Still owed". Their total stays empty, so that
  // column still adds up the sales alone.
  return buildCsv(
    columns.map(([header]) => header),
    [
      ...rows.map((row) => columns.map(([, value]) => value(row))),
      ...due.beside.map(({ name, cents }) => ['', name, '', '', 'Not on a sale in this list', '', '', csvMoney(cents)]),
    ],
  );
}

/**
 * Gives the order date without the time, unlike the shared date column, and names the cashier as
 * the seller instead of using the salesperson column.
 */
export function buildEscrowPayoutCsv(rows: readonly OrderReportRow[], timezone?: string): string {
  const { orderId, customer, status, delivery, total } = orderColumns(timezone);
  return tableOf(rows, [
    orderId,
    ['Order Date', (row) => formatStoreDate(row.orderDate, timezone)],
    customer,
    ['Sold By', (row) => row.cashierName],
    ['Escrow Status', (row) => row.escrowStatus],
    ['Payout Status', (row) => row.payoutStatus],
    ['Hold Reason', (row) => row.escrowHoldReason],
    ['Dispute Reason', (row) => row.escrowDisputeReason],
    status,
    delivery,
    total,
  ]);
}
