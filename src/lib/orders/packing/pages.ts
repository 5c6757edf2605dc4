import { sumCents } from '@/lib/sales/cents';
import { compareText } from '@/lib/text/compare-text';
import { groupBy } from '@/lib/values/group-by';
import { wordOf } from '@/lib/values/words';
import { parseStage } from '../fulfillment-stages';
import { formatDate, packNameOf } from '../order-texts';
import { addQuantities, type OrderReportItem, type OrderReportRecord } from '../report/row';
import { unitLabelOf } from '../report/wording';
import { isPosOriginatedSale } from '../stage-change';

// One page for each buyer, with the lines of all their orders added up, so that goods are fetched once.

export const NO_INSTITUTION = 'Unassigned';
export const WALK_IN = 'Walk-in Customer';

function customerLabelOf({ customerId, customerName }: OrderReportRecord): string {
  const isWalkIn = !customerId || ['walk-in customer', 'unknown customer'].includes(wordOf(customerName));
  return isWalkIn ? customerName?.trim() || WALK_IN : (customerName ?? WALK_IN);
}

export function buildPackingPages(orders: readonly OrderReportRecord[]): PackingPage[] {
  return [...groupBy(orders, (order) => order.institutionName ?? NO_INSTITUTION)].flatMap(([institution, ofIt]) =>
    [...groupBy(ofIt, customerLabelOf)].map(([customer, own]) => pageOf(institution, customer, own)),
  );
}

function pageOf(institution: string, customer: string, orders: OrderReportRecord[]) {
  const distinct = (textOf: (order: OrderReportRecord) => string) => [...new Set(orders.map(textOf))];
  const toPack = aggregate(orders.flatMap((order) => order.items));
  return {
    id:
      distinct(({ id }) => id)
        .filter(Boolean)
        .sort(compareText)[0] ?? 'packing-page',
    institution,
    customer,
    customerPhone: orders.find((order) => order.customerPhone)?.customerPhone ?? null,
    orders,
    statuses: distinct((order) => order.displayStatusLabel),
    deliveryDates: distinct((order) => formatDate(order.expectedDeliveryAt)).sort((a, b) => a.localeCompare(b)),
    totalValueCents: sumCents(orders, (order) => order.totalCents),
    totalQuantity: addQuantities(toPack),
    aggregatedItems: toPack,
  };
}

export type PackingPage = ReturnType<typeof pageOf>;
export type PackingPageLine = PackingPage['aggregatedItems'][number];

/** By any of its orders: one that came later may have taken the first place, and with it the page's id. */
export const findPackingPage = (
  pages: readonly PackingPage[],
  id: string | null | undefined,
): PackingPage | undefined => pages.find(({ orders }) => orders.some((order) => order.id === id));

const notSupplied = (items: readonly OrderReportItem[]): number =>
  addQuantities(items.map((item) => ({ quantity: item.unavailableSelectedQuantity })));

/**
 * What goes into the parcel. Two cartons and three tins are not five of anything: a pack has a line of its own, and what
 * is marked as not supplied has none.
 */
function aggregate(items: readonly OrderReportItem[]) {
  return [...groupBy(items, (item) => item.productId || item.productName)]
    .flatMap(([product, lines]) => {
      // A line of the till names its unit only where there is a choice.
      const inStockUnit = lines.find((line) => line.conversionFactor === 1 && unitLabelOf(line));
      const stockUnit = (inStockUnit && packNameOf(inStockUnit)) ?? 'pcs';
      const unitOf = (line: OrderReportItem) =>
        line.conversionFactor === 1 && !unitLabelOf(line) ? stockUnit : (packNameOf(line) ?? 'pcs');
      return [...groupBy(lines, unitOf)].map(([unit, same]) => ({
        // The same whether or not a line names the stock unit, for the ticks.
        key: unit === stockUnit ? product : `${product}/${unit}`,
        productName: same[0]?.productName ?? '',
        unit,
        quantity: addQuantities([...same, { quantity: -notSupplied(same) }]),
        unavailable: notSupplied(same),
        orderCount: new Set(same.map((item) => item.orderId)).size,
      }));
    })
    .filter(({ quantity }) => quantity > 0)
    .sort((a, b) => b.quantity - a.quantity);
}

export const orderHasFulfillmentDecision = ({ items }: OrderReportRecord): boolean =>
  items.some((item) => item.fulfilledSelectedQuantity !== null);

export const isMarketplacePackingOrder = (order: OrderReportRecord): boolean => !isPosOriginatedSale(order);

export const getEligiblePackingOrders = ({ orders }: PackingPage): OrderReportRecord[] =>
  orders.filter((order) => parseStage(order.fulfillmentStatus) === 'packing' && order.displayStatusKey !== 'cancelled');

/** How much of each ticked line is in the parcel. */
export type PackingChecklist = Readonly<Record<string, number | null>>;

export const getPackingChecklistKey = (pageId: string, lineKey: string): string => `${pageId}:${lineKey}`;

/**
 * Under each id that the page may have: an order that comes or goes can give it another one, and nobody fetches the same
 * goods twice for that.
 */
const checklistKeysOf = ({ id, orders }: PackingPage, lineKey: string): string[] =>
  [id, ...orders.map((order) => order.id)].map((pageId) => getPackingChecklistKey(pageId, lineKey));

export function withoutTicksOf(page: PackingPage, checklist: PackingChecklist): PackingChecklist {
  const starts = checklistKeysOf(page, '');
  return Object.fromEntries(
    Object.entries(checklist).filter(([key]) => !starts.some((start) => key.startsWith(start))),
  );
}

/** What a later order adds to a line still has to be fetched. */
export const isLineTicked = (page: PackingPage, line: PackingPageLine, checklist: PackingChecklist): boolean =>
  checklistKeysOf(page, line.key).some((key) => (checklist[key] ?? 0) >= line.quantity);

export function withLineTicked(
  page: PackingPage,
  line: PackingPageLine,
  checklist: PackingChecklist,
  isTicked: boolean,
): PackingChecklist {
  const quantity = isTicked ? line.quantity : null;
  return { ...checklist, ...Object.fromEntries(checklistKeysOf(page, line.key).map((key) => [key, quantity])) };
}

export const getPackedItemCount = (page: PackingPage, checklist: PackingChecklist): number =>
  page.aggregatedItems.filter((line) => isLineTicked(page, line, checklist)).length;

export function getPackingPageProgress(page: PackingPage, checklist: PackingChecklist) {
  const [packed, total] = [getPackedItemCount(page, checklist), page.aggregatedItems.length];
  const open = getEligiblePackingOrders(page);
  const ready = open.length > 0 && (open.every(orderHasFulfillmentDecision) || (total > 0 && packed === total));
  const isUnfinished = open.length > 0 && !ready;
  return { packed, total, ready, queued: isUnfinished && packed === 0, inProgress: isUnfinished && packed > 0 };
}

export type PackingPageProgress = ReturnType<typeof getPackingPageProgress>;

export function summarizePackingPages(pages: readonly PackingPage[], checklist: PackingChecklist) {
  const open = pages.filter((page) => getEligiblePackingOrders(page).length > 0);
  return {
    queuedLists: open.length,
    itemsLeft: open.reduce((sum, page) => sum + page.aggregatedItems.length - getPackedItemCount(page, checklist), 0),
    totalValueCents: sumCents(pages, (page) => page.totalValueCents),
  };
}

export function findNextIncompletePageId(pages: readonly PackingPage[], currentPageId: string): string | null {
  const start = pages.findIndex(({ id }) => id === currentPageId) + 1;
  const inTurn = [...pages.slice(start), ...pages.slice(0, start)];
  return inTurn.find((page) => page.id !== currentPageId && getEligiblePackingOrders(page).length > 0)?.id ?? null;
}

export const formatPackingPageDates = (dates: readonly string[]): string =>
  dates.filter((date) => date !== 'N/A').join(', ') || 'No delivery date';

export const packingPageHref = (pageId: string): string => `/packing/${encodeURIComponent(pageId)}`;

export function decodePackingPageId(param: string | readonly string[] | undefined): string | undefined {
  const text = typeof param === 'string' ? param : param?.[0];
  try {
    return text ? decodeURIComponent(text) : undefined;
  } catch {
    return text;
  }
}
