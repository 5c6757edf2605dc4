/*
 * Builds the row that the order reports share, from a joined sale record and its items.
 * orderReportRowOf reads the sale through salesRecordOf, settles its delivery stage, then asks
 * whether it ended as void, cancelled or returned. Key and labels follow from those answers, with
 * an ending outranking both the stage and the money label. The row and item types are inferred
 * from the functions that build them, so a field changed there changes for its readers too.
 */
import { isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { PAID_TILL_STATUSES } from '@/lib/sales/sale-due';
import { normalizeVisitId, originFromVisitId, visitIdFromLedgerRow } from '@/lib/sales/sale-origin';
import { type JoinedSaleRow, type SaleItemRow, type SalesRecord, salesRecordOf } from '@/lib/sales/sale-record';
import { parseTransactionMetadata, type SaleChannel } from '@/lib/sales/transaction-metadata';
import { saleRowIsReturn } from '@/lib/sales/void-rules';
import { filledText, readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { normalizeDeliveryPaymentStatus, normalizeDeliverySettlement } from '../delivery-settlement';

// One sale as the order reports list it.

type Text = string | null;

/**
 * The order of the keys is also the order of ORDER_REPORT_STATUS_OPTIONS. `others` doubles as the
 * key for a stage that nothing here recognises.
 */
const STATUS_LABELS = {
  new: 'New',
  approved: 'Approved',
  processing: 'Processing',
  packing: 'Packing',
  packed: 'Packed',
  ready_for_delivery: 'Ready for delivery',
  out_for_delivery: 'Out for delivery',
  delivered: 'Delivered',
  closed: 'Closed',
  cancelled: 'Cancelled',
  others: 'Other',
} as const;

export type OrderReportStatusKey = keyof typeof STATUS_LABELS;

/**
 * Own keys only, so that an inherited name such as "toString" isn't taken for a status.
 */
export const isOrderReportStatusKey = (text: string): text is OrderReportStatusKey =>
  Object.hasOwn(STATUS_LABELS, text);

export const ORDER_REPORT_STATUS_OPTIONS = Object.keys(STATUS_LABELS)
  .filter(isOrderReportStatusKey)
  .map((key) => ({ key, label: STATUS_LABELS[key] }));

/**
 * Holds only the words that differ from a status key. A stage such as "packed" is a key already
 * and needs no entry.
 */
const KEY_OF_STAGE: ReadonlyMap<string, OrderReportStatusKey> = new Map([
  ['placed', 'new'],
  ['pending', 'new'],
  ['assigned', 'processing'],
  ['ready', 'ready_for_delivery'],
  ['shipped', 'out_for_delivery'],
  ['canceled', 'cancelled'],
]);

/**
 * Typed by SaleChannel, so a new channel won't compile until it has a label here.
 */
const SOURCE_LABELS: Record<SaleChannel, string> = {
  pos: 'In-store',
  unknown: 'In-store',
  marketplace_b2c: 'Online shop',
  marketplace_b2b: 'Online wholesale',
};

export interface ReportSaleRow extends JoinedSaleRow {
  placed_at: Text;
  updated_at: Text;
  /**
   * Only 1 counts as synced; 0 and null both read as false.
   */
  synced: number | null;
  order_fulfillment_status: Text;
  order_payment_confirmed_at: Text;
  delivered_at: Text;
  department_name: Text;
  delivery_settlement: Text;
  delivery_payment_status: Text;
  escrow_hold_reason: Text;
  escrow_dispute_reason: Text;
  coupon_discount_cents: number | null;
  marketplace_commission_cents: number | null;
  marketplace_net_payout_cents: number | null;
}

export type ReportItemRow = SaleItemRow & { product_sku: Text; product_barcode: Text };

/**
 * Missing amounts become 0, but a missing conversion factor becomes 1, which leaves a quantity as
 * it is. fulfilledSelectedQuantity stays null, so that "not recorded" can be told from zero.
 */
export const orderReportItemOf = (row: ReportItemRow) => ({
  id: row.id,
  orderId: row.transaction_id,
  productId: row.product_id,
  productSku: row.product_sku,
  productBarcode: row.product_barcode,
  productName: row.product_name ?? '',
  quantity: row.quantity ?? 0,
  selectedQuantity: row.selected_quantity ?? 0,
  baseQuantity: row.base_quantity ?? 0,
  conversionFactor: row.conversion_factor ?? 1,
  selectedUomName: row.selected_uom_name,
  selectedUomAbbreviation: row.selected_uom_abbreviation,
  unitPriceCents: row.unit_price_cents ?? 0,
  subtotalCents: row.subtotal_cents ?? 0,
  fulfilledSelectedQuantity: row.fulfilled_selected_quantity,
  unavailableSelectedQuantity: row.unavailable_selected_quantity ?? 0,
  shortReason: row.short_reason,
  metadata: readRecord(row.metadata),
});

export type OrderReportItem = ReturnType<typeof orderReportItemOf>;

/** A sale of which nothing says otherwise was handed over at the counter. */
export function normalizeFulfillmentStatus(row: ReportSaleRow): string {
  const { fulfillmentStatus, raw } = parseTransactionMetadata(row.metadata);
  const said = wordOf(fulfillmentStatus);
  // Checked before the columns, so this word in the metadata wins even where a column names
  // another stage.
  if (said === 'not_required') return 'delivered';
  // The sale's own column comes first, then its metadata, then the order's column; the first that
  // isn't empty decides.
  const status = wordOf(row.fulfillment_status) || said || wordOf(row.order_fulfillment_status);
  if (status) return status === 'fulfilled' || status === 'not_required' ? 'delivered' : status;
  const isPaid = Boolean(row.order_payment_confirmed_at) || PAID_TILL_STATUSES.includes(wordOf(row.payment_status));
  // Reached only when none of the three names a stage. A completed order, or a paid sale without a
  // customer, is delivered even if its mode says deliver_later. With a customer and no completion,
  // that mode gives "placed", which is shown as "New".
  if (wordOf(row.order_status) === 'completed' || (row.customer_id === null && isPaid)) return 'delivered';
  return wordOf(raw?.fulfillmentMode ?? raw?.fulfillment_mode) === 'deliver_later' ? 'placed' : 'delivered';
}

/** What became of a sale that doesn't stand as one; it takes the place of both its statuses. */
export function endingOf(sale: SalesRecord, stage: string): { key: OrderReportStatusKey; label: string } | null {
  // Any one of the four words is enough. Void is tested before cancel, so a sale that carries both
  // words reads "Voided"; both still share the key `cancelled`, which keeps them out of the
  // totals.
  const words = [sale.lifecycleStatus, sale.orderStatus, sale.paymentStatus, stage].map(wordOf);
  if (words.includes('voided')) return { key: 'cancelled', label: 'Voided' };
  // A return that was refused, or that fell with its order, is none.
  if (words.some((word) => word.startsWith('cancel'))) return { key: 'cancelled', label: 'Cancelled' };
  return saleRowIsReturn(sale.metadata.type, sale.totalCents) ? { key: 'others', label: 'Return' } : null;
}

/** "Paid out" speaks of an escrow; at the counter a sale is paid, or on account. */
export function moneyLabelOf({ moneyStatusLabel: label, saleChannel, paymentMethod }: SalesRecord): string {
  if (label === 'Paid out' && !saleChannel.startsWith('marketplace')) return 'Paid';
  // Only the plain "Unpaid" is replaced; any other label stays, even when the method is on
  // account.
  return label === 'Unpaid' && isOnAccountPaymentMethod(paymentMethod) ? 'On account' : label;
}

/**
 * Without items the row gets an empty list, a count of 0 and a quantity of 0.
 */
export function orderReportRowOf(row: ReportSaleRow, items: OrderReportItem[] = []) {
  const sale = salesRecordOf(row);
  const { metadata } = sale;
  const stage = normalizeFulfillmentStatus(row);
  const ending = endingOf(sale, stage);
  // An ending comes first, then the translated stage, then the stage itself if it is a key:
  // "shipped" gives out_for_delivery, "packed" stays packed, and an unknown word gives `others`.
  // The stage as read is kept in fulfillmentStatus.
  const key = ending?.key ?? KEY_OF_STAGE.get(stage) ?? (isOrderReportStatusKey(stage) ? stage : 'others');
  // The column is preferred; metadata and source are consulted only when it yields no visit id.
  // The origin is then derived from whichever was found.
  const visitId = normalizeVisitId(row.visit_id) ?? visitIdFromLedgerRow({ metadata, source: row.source });
  // Order matters in this object: fields written after `...sale` replace those of the sale, and
  // linesOf comes last. In the merged metadata the sale's own entries win over equal keys of the
  // source. Where metadata is read under two spellings, the camel case one is tried first. The
  // date lock needs a real `true`; 1 or "true" leaves it open.
  return {
    ...sale,
    // What was handed over includes the change, and would be taken for what was paid.
    amountReceivedCents: null,
    // A cancel notes the store credit that it left in the sale's source.
    metadata: { ...readRecord(row.source), ...metadata },
    isReturn: saleRowIsReturn(sale.metadata.type, sale.totalCents),
    orderStatus: sale.orderStatus ?? '',
    fulfillmentStatus: stage,
    displayStatusKey: key,
    displayStatusLabel: ending?.label ?? STATUS_LABELS[key],
    moneyStatusLabel: ending?.label ?? moneyLabelOf(sale),
    sourceLabel: SOURCE_LABELS[sale.saleChannel],
    visitId,
    origin: originFromVisitId(visitId),
    departmentName: sale.departmentName ?? row.department_name,
    payoutStatus: row.payout_status,
    escrowHoldReason: row.escrow_hold_reason,
    escrowDisputeReason: row.escrow_dispute_reason,
    couponDiscountCents: row.coupon_discount_cents ?? 0,
    marketplaceCommissionCents: row.marketplace_commission_cents ?? 0,
    marketplaceNetPayoutCents: row.marketplace_net_payout_cents,
    deliverySettlement: normalizeDeliverySettlement(row.delivery_settlement),
    deliveryPaymentStatus: normalizeDeliveryPaymentStatus(row.delivery_payment_status),
    orderDate: row.placed_at ?? row.created_at,
    updatedAt: row.updated_at ?? row.created_at,
    proposedDeliveryAt: filledText(metadata.proposedDeliveryAt) ?? filledText(metadata.proposed_delivery_at),
    deliveryDateLocked: (metadata.deliveryDateLocked ?? metadata.delivery_date_locked) === true,
    deliveredAt: filledText(metadata.deliveredAt) ?? filledText(metadata.delivered_at) ?? row.delivered_at,
    synced: row.synced === 1,
    ...linesOf(items),
  };
}

/**
 * itemCount counts lines and quantityTotal adds their quantities: lines of 3 and 0.5 give 2 and
 * 3.5.
 */
export const linesOf = (items: OrderReportItem[]) => ({
  items,
  itemCount: items.length,
  quantityTotal: addQuantities(items),
});

/** To four places, so that 0.1 and 0.2 read 0.3. */
export const addQuantities = (lines: readonly { quantity: number }[]): number =>
  Number(lines.reduce((sum, { quantity }) => sum + quantity, 0).toFixed(4));

export type OrderReportRecord = ReturnType<typeof orderReportRowOf>;

/** With what the payments on the customer's account say of it. */
export type OrderReportRow = OrderReportRecord & { linkedDueCents?: number | null; paymentMethodLabel?: string | null };

/** A cancelled sale is listed, but adds nothing. */
export const standingCentsOf = (row: OrderReportRow): number =>
  row.displayStatusKey === 'cancelled' ? 0 : row.totalCents;
