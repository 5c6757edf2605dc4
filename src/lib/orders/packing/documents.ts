/*
 * Turns packing data into a CSV of order items, a printable sheet for one buyer and a printable
 * list of the whole queue. The CSV works straight from the orders, while both printed forms take
 * pages that are already grouped by buyer, together with the checklist of ticks. They ask the same
 * helpers what is packed, so a sheet and its row in the queue agree as long as they are given the
 * same checklist.
 */
import { buildCsv } from '@/lib/documents/csv';
import { buildStandardReportHtml, buildTableHtml, escapeHtml, wrapReportHtml } from '@/lib/documents/report-page';
import {
  formatDate,
  formatDateTime,
  formatItemQuantity,
  formatOrderItemLine,
  fulfilFromText,
  packNameOf,
} from '../order-texts';
import { addQuantities, type OrderReportItem, type OrderReportRecord } from '../report/row';
import {
  formatPackingPageDates,
  getPackedItemCount,
  isLineTicked,
  NO_INSTITUTION,
  type PackingChecklist,
  type PackingPage,
  summarizePackingPages,
  WALK_IN,
} from './pages';

/**
 * Brought in by the caller, so that a sheet and the queue can be printed with one clock reading
 * and one currency format. The money function takes cents.
 */
interface Printing {
  checklist: PackingChecklist;
  money(cents: number): string;
  now: Date;
}

/**
 * An order without items gives no row. The quantity is what is left to supply: 5 ordered with 2
 * unavailable gives 3. A line that is wholly unavailable stays in with 0, although the packing
 * pages drop it.
 */
export const buildPackingCsv = (orders: readonly OrderReportRecord[]): string =>
  buildCsv(
    ['Institution', 'Customer', 'Order ID', 'Status', 'Product', 'Quantity', 'Delivery Date'],
    orders.flatMap((order) =>
      order.items.map((item) => [
        order.institutionName ?? NO_INSTITUTION,
        order.customerName ?? WALK_IN,
        order.id,
        order.displayStatusLabel,
        item.productName,
        addQuantities([item, { quantity: -item.unavailableSelectedQuantity }]),
        formatDate(order.expectedDeliveryAt),
      ]),
    ),
  );

/**
 * Nulls go before the joining, so an order without a place to fulfil from leaves no stray bar.
 * Escaping comes last and covers the whole line.
 */
const metaLine = (...parts: (string | null)[]) =>
  `<p class="meta">${escapeHtml(parts.filter((part) => part !== null).join(' | '))}</p>`;

/** The packer must not put in what has been taken off the order. */
function itemLine(item: OrderReportItem): string {
  const short = item.unavailableSelectedQuantity;
  // The ordered quantity stands unreduced with the shortage beside it, as in "Rice x5 carton (2
  // not supplied)". Pieces have no pack name and a shortage of 0 gives false; the filter removes
  // both.
  return [formatOrderItemLine(item), packNameOf(item), short > 0 && `(${formatItemQuantity(short)} not supplied)`]
    .filter(Boolean)
    .join(' ');
}

export function buildPackingPageHtml(page: PackingPage, { checklist, money, now }: Printing): string {
  const table = buildTableHtml(
    [
      {
        header: 'Status',
        // A tick holds only up to the quantity it was made for: ticked at 4, a line that grows to
        // 6 is pending again.
        value: (line) => (isLineTicked(page, line, checklist) ? 'Packed' : 'Pending'),
      },
      { header: 'Product', value: (line) => line.productName },
      { header: 'Quantity', align: 'right', value: (line) => `${formatItemQuantity(line.quantity)} ${line.unit}` },
      { header: 'Orders', align: 'right', value: (line) => `${line.orderCount} order(s)` },
    ],
    page.aggregatedItems,
  );
  // The table above adds up all orders for fetching; these lists part the goods by order again.
  const orders = page.orders.map(
    (order) => `<div class="group"><h3>${escapeHtml(order.displayStatusLabel)}</h3>
      ${metaLine(formatDate(order.expectedDeliveryAt), money(order.totalCents), fulfilFromText(order))}
      <ul>${order.items.map((item) => `<li>${escapeHtml(itemLine(item))}</li>`).join('')}</ul></div>`,
  );
  // The quantity to pack adds up numbers whatever their unit, so 2 cartons and 3 tins read as 5.
  // The checklist count is of lines, not of goods.
  const body = `<div class="group"><h2>${escapeHtml(page.customer)}</h2>
    ${metaLine(page.institution, page.customerPhone ?? 'No phone')}
    ${metaLine(formatPackingPageDates(page.deliveryDates), `${formatItemQuantity(page.totalQuantity)} qty to pack`)}
    ${metaLine(`${getPackedItemCount(page, checklist)}/${page.aggregatedItems.length} checklist lines packed`)}
    ${table}<div class="section" style="margin-top: 16px">${orders.join('')}</div></div>`;
  return wrapReportHtml(`Packing Sheet - ${page.customer}`, `Generated ${formatDateTime(now)}`, body);
}

export function buildPackingQueueHtml(pages: readonly PackingPage[], { checklist, money, now }: Printing): string {
  // Queued lists are only the pages with an order still open for packing, whereas the rows, the
  // subtitle and the total value take in every page. With 5 pages of which 2 are open, the card
  // says 2 and the subtitle 5.
  const summary = summarizePackingPages(pages, checklist);
  const packedOf = (page: PackingPage) => `${getPackedItemCount(page, checklist)}/${page.aggregatedItems.length}`;
  const orderCount = pages.flatMap((page) => page.orders).length;
  const quantity = addQuantities(pages.map((page) => ({ quantity: page.totalQuantity })));
  // The total row is matched to the columns by position, so a new column needs a cell there too.
  return buildStandardReportHtml({
    title: 'Packing Queue',
    subtitle: `${pages.length} packing list(s) · Generated ${formatDateTime(now)}`,
    summaryCards: [
      { label: 'Queued lists', value: summary.queuedLists },
      { label: 'Items left', value: summary.itemsLeft },
      { label: 'Total value', value: money(summary.totalValueCents) },
    ],
    rows: pages,
    columns: [
      { header: 'Customer', value: (page) => page.customer },
      { header: 'Institution', value: (page) => page.institution },
      { header: 'Delivery Dates', value: (page) => formatPackingPageDates(page.deliveryDates) },
      { header: 'Orders', align: 'right', value: (page) => page.orders.length },
      { header: 'Packed', align: 'right', value: packedOf },
      { header: 'Qty', align: 'right', value: (page) => page.totalQuantity },
      { header: 'Total Value', align: 'right', value: (page) => money(page.totalValueCents) },
    ],
    totalRow: [`Total (${pages.length})`, '', '', orderCount, '', quantity, money(summary.totalValueCents)],
    emptyText: 'No packing lists',
  });
}
