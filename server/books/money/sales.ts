import { tendersThat } from '../../../src/lib/sales/tenders';
import { saleRowIsReturn } from '../../../src/lib/sales/void-rules';
import { isFigure, isTime, type Json, type Row } from '../../data/rows';
import type { Store, Writer } from '../../data/store';
import { asInput, type Input, optionalText } from '../../http/input';
import type { OrderNotes } from '../orders/notes';
import { moveStock } from '../stock/stock';
import { noteListingExceptions } from './listing-exceptions';

/** A till sale as it arrives: its header, its lines, and the stock that left with it. */
export interface SaleRecord {
  header: Row & { id: string; store_id: string };
  lines: readonly Row[];
  movements: readonly Input[];
  idempotencyKey: string | null;
  /** When the till had the money, if it took all of it. What a provider took arrives later. */
  paidAt?: string;
}

const PAID_LATER: readonly string[] = tendersThat(({ leaves }) => leaves === 'debt');
/** Who holds a sale's cash and may undo it. Whoever is given the order later looks after it, and no more. */
export const recorderOf = ({ recorded_by, cashier_id }: Row): Json =>
  recorded_by === undefined ? (cashier_id ?? null) : recorded_by;

/** The states of a sale that was taken back as a whole. */
export const CLOSED = ['voided', 'void', 'cancelled', 'canceled'];

export const isReturn = (header: Input): boolean => saleRowIsReturn(asInput(header.metadata).type, header.total_cents);

export const returnedSaleOf = (header: Input): string =>
  String(asInput(header.metadata).originalTransactionId ?? header.payment_ref ?? '');

/**
 * Writes a till sale in both of its forms (the till's own, and the commerce record that online sales share), with its
 * stock movements.
 */
export function recordSale(write: Writer, store: Store, record: SaleRecord): Row {
  const { header, lines, movements, idempotencyKey, paidAt } = record;
  const sale = write.put('transactions', header);
  const outlet = store.get('stores', header.store_id);
  const metadata = asInput(header.metadata);
  const { paid, credit, isPaid } = paidAtCheckout(header);
  const fulfillment = String(metadata.fulfillment_status ?? metadata.fulfillmentStatus ?? 'not_required');
  const isOpen = ['placed', 'pending', 'processing', 'packing', 'assigned', 'packed', 'shipped'].includes(fulfillment);

  for (const line of lines) {
    const own = { ...line, store_id: header.store_id, created_at: line.created_at ?? header.created_at };
    write.put('transaction_items', { ...own, transaction_id: header.id });
    write.put('sale_items', { ...own, sale_id: header.id });
  }
  write.put('sales', {
    id: header.id,
    store_id: header.store_id,
    merchant_id: outlet?.merchant_id,
    channel: asInput(metadata.source).channel ?? 'in_store',
    origin_platform: 'pos',
    cashier_id: header.cashier_id ?? null,
    recorded_by: recorderOf(header),
    customer_id: header.customer_id ?? null,
    visit_id: header.visit_id ?? null,
    subtotal_cents: header.subtotal_cents ?? 0,
    tax_cents: header.tax_cents ?? 0,
    discount_cents: header.discount_cents ?? 0,
    shipping_cents: 0,
    total_cents: header.total_cents ?? 0,
    amount_paid_cents: paid,
    ...({ paid_at_checkout_cents: paid } satisfies OrderNotes),
    currency: outlet?.currency_code,
    payment_method: header.payment_method,
    payment_ref: header.payment_ref ?? null,
    buyer_payment_status: isPaid ? 'paid' : paid > 0 ? 'partially_paid' : 'unpaid',
    store_funds_status: isPaid ? 'received' : 'not_received',
    ...(isPaid && paid > 0 && paidAt && { store_funds_received_at: paidAt }),
    fulfillment_status: fulfillment,
    lifecycle_status: isOpen ? 'open' : 'completed',
    tax_breakdown: header.tax_breakdown ?? null,
    source: { ...asInput(metadata.source), ...(credit > 0 && { creditApplied: credit }) },
    notes: header.notes ?? null,
    partner_id: header.partner_id ?? null,
    price_book_id: header.price_book_id ?? null,
    idempotency_key: idempotencyKey,
    placed_at: header.created_at,
    created_at: header.created_at,
  });
  if (!isReturn(header)) noteListingExceptions(write, store, sale, lines);
  moveSaleStock(write, store, sale, movements, isReturn(header) ? 'return' : 'sale');
  return sale;
}

/** "completed" only says that the checkout went through, also with a rest on the account or on a cheque. */
function paidAtCheckout(header: Row): { paid: number; credit: number; isPaid: boolean } {
  const { creditApplied, amountReceivedCents: received } = asInput(header.metadata);
  const total = Number(header.total_cents ?? 0);
  const method = String(header.payment_method);
  const credit = isFigure(creditApplied) ? Math.max(0, Math.round(creditApplied)) : 0;
  const takesMoney = header.payment_status === 'completed' && !PAID_LATER.includes(method);
  if (isReturn(header)) return { paid: 0, credit: 0, isPaid: true };
  const handedOver = isFigure(received) ? Math.round(received) : method === 'cheque' ? 0 : total;
  const paid = takesMoney ? Math.max(0, Math.min(handedOver, total - credit)) : 0;
  return { paid, credit, isPaid: paid + credit >= total };
}

/**
 * Goods leave and come back when the sale or return was made. Those of a void sale come back at the time of the void, by
 * whoever voided it.
 */
export function moveSaleStock(
  write: Writer,
  store: Store,
  sale: Row,
  movements: readonly Input[],
  type: string,
  by = sale.cashier_id,
): void {
  const now = store.now();
  // A till's clock may be ahead.
  const voidedAt = (said: unknown) => (isTime(said) && Date.parse(said) < now.getTime() ? said : now.toISOString());
  for (const movement of movements) {
    moveStock(write, store, {
      id: String(movement.adjustment_id),
      storeId: String(sale.store_id),
      productId: String(movement.product_id),
      locationId: typeof movement.location_id === 'string' ? movement.location_id : null,
      change: Number(movement.quantity_change),
      type,
      reference: { type, id: String(sale.id) },
      by: typeof by === 'string' ? by : null,
      at: type === 'void' ? voidedAt(movement.created_at) : String(sale.created_at),
      queuedAt: optionalText(movement, 'queued_at'),
    });
  }
}

const latest = (a: Json | undefined, b: Json | undefined) => (String(a ?? '') > String(b) ? a : b);

/** With -1 the purchase is taken back. */
export function countPurchase(write: Writer, store: Store, sale: Row, times: 1 | -1 = 1): void {
  const customer = typeof sale.customer_id === 'string' ? store.get('customers', sale.customer_id) : undefined;
  if (!customer) return;
  write.derive('customers', {
    id: customer.id,
    total_purchases_cents: Number(customer.total_purchases_cents ?? 0) + times * Number(sale.total_cents ?? 0),
    total_visits: Number(customer.total_visits ?? 0) + times,
    // A till that was offline may bring an older sale than the last.
    ...(times === 1 && { last_purchase_at: latest(customer.last_purchase_at, sale.created_at) }),
  });
}
