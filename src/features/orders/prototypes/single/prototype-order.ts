/*
 * Turns a stored sale into the simpler order that the prototype works with, and holds the pure
 * changes made to it. Ticking, adjusting and finishing each return a new order, so the caller has
 * to store the result. Live orders and samples share one shape and differ by `isLiveStoreData`,
 * which decides whether finishing an unpaid order also marks it paid.
 */
import { deviceClockTime } from '@/lib/dates/device-locale';
import { isPosOriginatedSale } from '@/lib/orders/stage-change';
import type { SaleDetail } from '@/lib/sales/sale-record';
import { wordOf } from '@/lib/values/words';

interface PrototypeItem {
  id: string;
  name: string;
  sku: string;
  quantity: number;
  unitPriceCents: number;
  /**
   * Ticked by the user or set by a quantity adjustment; the order can be finished once it is true
   * on each item.
   */
  inHand: boolean;
}

export interface PrototypeOrder {
  id: string;
  orderNumber: string;
  customerName: string;
  customerPhone: string;
  timeAgo: string;
  channel: 'Marketplace' | 'WhatsApp' | 'POS Walk-up';
  totalCents: number;
  items: PrototypeItem[];
  paymentStatus: 'paid' | 'failed' | 'unpaid';
  paymentMethod: string;
  fulfillmentStatus: 'placed' | 'processing' | 'shipped' | 'delivered';
  /**
   * Holds one exception at a time. Live orders get only `payment_failed`; `short_stock` comes from
   * the samples.
   */
  exceptionType: 'payment_failed' | 'short_stock' | null;
  exceptionMessage?: string;
  isLiveStoreData: boolean;
}

/**
 * Looked up by the word form of the stored method. A method without an entry is shown as "Cash".
 */
const METHODS: Record<string, string> = { mobile_money: 'Mobile Money (MTN)', cod: 'Cash on Delivery', card: 'Card' };

/**
 * A stored status without an entry falls back to `placed`, so its items start unticked.
 */
const STATUSES: Record<string, PrototypeOrder['fulfillmentStatus']> = {
  delivered: 'delivered',
  fulfilled: 'delivered',
  // Carried away from the till: there is nothing to finish.
  not_required: 'delivered',
  shipped: 'shipped',
  processing: 'processing',
};

export function prototypeOrderOf(sale: SaleDetail): PrototypeOrder {
  const fulfillmentStatus = STATUSES[wordOf(sale.fulfillmentStatus)] ?? 'placed';
  // Any one of the three signs is enough to count as paid, and paid is tested before failed when
  // `paymentStatus` is set.
  const isPaid = sale.buyerPaid || sale.storeFundsReceived || sale.paymentStatus === 'completed';
  const hasFailed = sale.paymentStatus === 'failed';
  // Items of an order past `placed` start in hand, so a shipped order can be finished without
  // ticking. `||` also replaces empty text, so a blank customer name becomes "Walk-in Customer".
  return {
    id: sale.id,
    orderNumber: `#ORD-${sale.id.slice(-6).toUpperCase()}`,
    customerName: sale.customerName || 'Walk-in Customer',
    customerPhone: sale.customerPhone || 'N/A',
    timeAgo: deviceClockTime(sale.createdAt) || 'Recently',
    channel: isPosOriginatedSale(sale) ? 'POS Walk-up' : 'Marketplace',
    totalCents: sale.totalCents,
    items: itemsOf(sale).map((item) => ({ ...item, inHand: fulfillmentStatus !== 'placed' })),
    paymentStatus: isPaid ? 'paid' : hasFailed ? 'failed' : 'unpaid',
    paymentMethod: METHODS[wordOf(sale.paymentMethod)] ?? 'Cash',
    fulfillmentStatus,
    exceptionType: hasFailed ? 'payment_failed' : null,
    ...(hasFailed && { exceptionMessage: 'Payment process incomplete.' }),
    isLiveStoreData: true,
  };
}

/**
 * A sale without stored lines gets one line that stands for all of it, so there is something to
 * tick.
 */
function itemsOf(sale: SaleDetail): Omit<PrototypeItem, 'inHand'>[] {
  if (sale.items.length === 0) {
    // A missing or zero count becomes 1, which also keeps the division below from dividing by
    // zero.
    const quantity = sale.lineItemCount || 1;
    // Rounded to whole cents, so price times quantity can miss the total: 1,000 over 3 gives 333,
    // or 999 together. The order's own total is taken from the sale instead.
    const unitPriceCents = Math.round(sale.totalCents / quantity);
    return [{ id: `item-${sale.id}`, name: `${quantity}x Store Items`, sku: 'STORE-ITEM', quantity, unitPriceCents }];
  }
  return sale.items.map(({ id, productName, productId, quantity, unitPriceCents }) => ({
    id,
    name: productName || 'Store Item',
    sku: productId?.slice(0, 8).toUpperCase() || 'SKU-STORE',
    quantity,
    unitPriceCents,
  }));
}

/**
 * Replaces the item with the same id and keeps the others as they are. An id that matches nothing
 * changes no item.
 */
const withItem = (order: PrototypeOrder, changed: PrototypeItem) =>
  order.items.map((item) => (item.id === changed.id ? changed : item));

export const toggleInHand = (order: PrototypeOrder, item: PrototypeItem): PrototypeOrder => ({
  ...order,
  items: withItem(order, { ...item, inHand: !item.inHand }),
});

/**
 * One less than ordered, but at least 1: 4 becomes 3, and 1 stays 1.
 */
export const adjustedQuantity = ({ quantity }: PrototypeItem): number => Math.max(1, quantity - 1);

/**
 * Lowers the quantity, counts the line as in hand and works out the total again from all lines.
 * Sample 1042 goes from 4 × 1,800 = 7,200 to 3 × 1,800 = 5,400 cents. The short-stock notice goes,
 * while a failed payment takes its place if there is one.
 */
export function adjustItem(order: PrototypeOrder, item: PrototypeItem): PrototypeOrder {
  const items = withItem(order, { ...item, quantity: adjustedQuantity(item), inHand: true });
  return {
    ...order,
    items,
    totalCents: items.reduce((sum, { quantity, unitPriceCents }) => sum + quantity * unitPriceCents, 0),
    exceptionType: order.paymentStatus === 'failed' ? 'payment_failed' : null,
    exceptionMessage: undefined,
  };
}

/** Only a sample counts as paid by being finished. */
export const finished = (order: PrototypeOrder): PrototypeOrder => ({
  ...order,
  fulfillmentStatus: 'delivered',
  paymentStatus: order.paymentStatus === 'unpaid' && !order.isLiveStoreData ? 'paid' : order.paymentStatus,
  items: order.items.map((item) => ({ ...item, inHand: true })),
  exceptionType: null,
  exceptionMessage: undefined,
});

/**
 * Builds an unpaid, placed order with a single unticked item, so the total is just quantity times
 * price.
 */
function sample(
  number: number,
  customerName: string,
  name: string,
  quantity: number,
  unitPriceCents: number,
): PrototypeOrder {
  const id = `sample-${number}`;
  return {
    id,
    orderNumber: `#ORD-${number}`,
    customerName,
    customerPhone: 'N/A',
    timeAgo: 'Recently',
    channel: 'WhatsApp',
    totalCents: quantity * unitPriceCents,
    items: [{ id: `${id}-item`, name, sku: 'SAMPLE', quantity, unitPriceCents, inHand: false }],
    paymentStatus: 'unpaid',
    paymentMethod: 'Cash',
    fulfillmentStatus: 'placed',
    exceptionType: null,
    isLiveStoreData: false,
  };
}

/**
 * The second sample spreads the base first so that its exception wins over the null default. Its
 * message matches `adjustedQuantity`, which turns 4 into 3.
 */
export const SAMPLE_ORDERS: PrototypeOrder[] = [
  sample(1041, 'Sample Kiosk', 'Rice 5 kg', 2, 9500),
  {
    ...sample(1042, 'Sample Canteen', 'Sugar 1 kg', 4, 1800),
    exceptionType: 'short_stock',
    exceptionMessage: 'Only 3 are on the shelf.',
  },
];
