/*
 * Builds the ticket queue of an outlet out of its sales records. loadWalkUpTickets lists the
 * queued sales, fetches the detail of each and passes it through saleToWalkUpTicket, which relies
 * on the small mapping functions above it. An outlet that yields no tickets gets the demo queue
 * instead, and `source` tells the two apart.
 */
import { packNameOf } from '@/lib/orders/order-texts';
import type { SaleDetail } from '@/lib/sales/sale-record';
import { isRecord } from '@/lib/values/guards';
import { salesService } from '@/services/sales/records';
import { cloneWalkUpSeed } from './seed';
import { type CounterStatus, type CounterTender, NO_PHONE, type TicketSource, type WalkUpTicket } from './ticket';

const MOST_TICKETS = 20;
const UNIT_KEYS = ['uom', 'unit_name', 'unitName', 'sell_unit', 'unit', 'uomName'];

/**
 * Keys are lower case with underscores, the form mapFulfillmentStatus brings its input into before
 * the lookup; a key in another form would never match.
 */
const COUNTER_STATUSES = new Map<string, CounterStatus>([
  ['delivered', 'delivered'],
  ['fulfilled', 'delivered'],
  ['closed', 'delivered'],
  ['shipped', 'shipped'],
  ['out_for_delivery', 'shipped'],
  ['packed', 'packed'],
  ['ready', 'packed'],
  ['ready_for_delivery', 'packed'],
  ['packing', 'packing'],
  ['processing', 'processing'],
  ['assigned', 'processing'],
]);

export interface TicketQueue {
  tickets: WalkUpTicket[];
  source: TicketSource;
}

const isMarketplace = (channel: string) => channel === 'marketplace_b2c' || channel === 'marketplace_b2b';

/**
 * "Out-For-Delivery" becomes "out_for_delivery" and so "shipped". A missing or unlisted status,
 * "cancelled" included, counts as "placed".
 */
export const mapFulfillmentStatus = (status?: string | null): CounterStatus =>
  COUNTER_STATUSES.get((status ?? '').toLowerCase().replaceAll('-', '_')) ?? 'placed';

export function mapTenderMethod(
  paymentMethod: string | null,
  saleChannel: string,
  paid: boolean,
): CounterTender | null {
  // An unpaid sale has no tender, whatever method it names. After that the marketplace channel
  // outranks the method, so a marketplace sale marked "cash" still reads as "marketplace"; an
  // unknown or missing method ends up as "cash".
  if (!paid) return null;
  const method = paymentMethod?.toLowerCase();
  if (isMarketplace(saleChannel) || method === 'card') return 'marketplace';
  return method === 'mobile_money' || method === 'momo' ? 'momo' : 'cash';
}

/**
 * Rounds down at each step: 47 hours give "1d ago". A time in the future has negative minutes and
 * reads "just now", while a date that cannot be parsed gives NaN and reads "earlier".
 */
export function formatPlacedAgo(createdAt: string, now = Date.now()): string {
  const minutes = Math.floor((now - Date.parse(createdAt)) / 60_000);
  const hours = Math.floor(minutes / 60);
  if (Number.isNaN(minutes)) return 'earlier';
  if (minutes < 1) return 'just now';
  if (hours < 1) return `${minutes} min ago`;
  return hours < 24 ? `${hours}h ago` : `${Math.floor(hours / 24)}d ago`;
}

/**
 * Hyphens go first so that they don't use up any of the five characters: "ab-cd-ef12" gives
 * "ABCDE".
 */
export const shortTicketNumber = (saleId: string): string =>
  saleId.replaceAll('-', '').slice(0, 5).toUpperCase() || 'SALE';

/** `packName` counts where the metadata names no unit. */
export function lineUom(metadata: unknown, packName: string | null = null): string {
  // The first key that is neither null nor undefined ends the search, even if its text is blank.
  // `{ uom: '', unit_name: 'box' }` therefore yields the pack name or "ea", not "box".
  const unit = isRecord(metadata) && UNIT_KEYS.map((key) => metadata[key]).find((value) => value != null);
  return (typeof unit === 'string' && unit.trim()) || packName || 'ea';
}

export function saleToWalkUpTicket(sale: SaleDetail): WalkUpTicket {
  const fulfillmentStatus = mapFulfillmentStatus(sale.fulfillmentStatus);
  // Readiness is known per sale, not per line, so all lines start with the same mark.
  const ready = ['packed', 'shipped', 'delivered'].includes(fulfillmentStatus);
  const paid = sale.buyerPaid || sale.paymentStatus === 'completed';
  const lines = sale.items.map((item) => ({
    id: item.id,
    name: item.productName || 'Item',
    qty: item.quantity,
    uom: lineUom(item.metadata, packNameOf(item)),
    unitCents: item.unitPriceCents,
    ready,
  }));
  // Takes the place of the lines when a sale lists no items. A ticket without lines could never
  // count as all in hand and would total zero; this one carries the sale's total.
  const goods = {
    id: `${sale.id}-goods`,
    name: 'Order items',
    qty: 1,
    uom: 'order',
    unitCents: sale.totalCents,
    ready,
  };
  return {
    id: sale.id,
    number: shortTicketNumber(sale.id),
    customer: sale.customerName?.trim() || 'Walk-in',
    phone: sale.customerPhone?.trim() || NO_PHONE,
    channel: isMarketplace(sale.saleChannel) ? 'marketplace_pickup' : 'walk_in',
    placedAgo: formatPlacedAgo(sale.createdAt),
    note: sale.notes || sale.moneyStatusLabel || undefined,
    lines: lines.length > 0 ? lines : [goods],
    fulfillmentStatus,
    paymentStatus: paid ? 'paid' : 'unpaid',
    paymentMethod: mapTenderMethod(sale.paymentMethod, sale.saleChannel, paid),
    source: 'live',
  };
}

export const demoQueue = (): TicketQueue => ({
  tickets: cloneWalkUpSeed().map((ticket) => ({ ...ticket, source: 'demo' })),
  source: 'demo',
});

export async function loadWalkUpTickets(storeId: string): Promise<TicketQueue> {
  const records = await salesService.getSalesRecords({
    storeId,
    fulfilmentQueueOnly: true,
    excludeSettledClean: false,
    includeUnassigned: true,
    limit: MOST_TICKETS,
  });
  // Details are fetched in parallel and keep the order of the records. One rejected fetch rejects
  // the whole load, which the caller has to handle; a sale that comes back empty is merely left
  // out.
  const sales = await Promise.all(records.map(({ id }) => salesService.getSaleDetail(storeId, id)));
  const tickets = sales.flatMap((sale) => (sale ? [saleToWalkUpTicket(sale)] : []));
  return tickets.length > 0 ? { tickets, source: 'live' } : demoQueue();
}
