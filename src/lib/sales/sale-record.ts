/*
 * Builds the object that a list or receipt shows from one joined row, and the lines of a sale from
 * its item rows. The text columns `source` and `metadata` are read into records first, since the
 * credit, the channel and several fallbacks depend on them. The money is worked out next as one
 * group, and the label is derived from that same group, so the two can't drift apart. Lines are
 * built separately, from the item rows and a map of returned quantities. The rows passed in are
 * not changed.
 */
import { isMeasureUnit } from '@/lib/cart/unit-quantity';
import { filledText, numberOr, readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { wholeCents } from './cents';
import { escrowHeldCentsOf, heldOf } from './held-funds';
import { creditAppliedCentsFromMetadata } from './part-paid';
import { PAID_TILL_STATUSES } from './sale-due';
import {
  coalesceFulfillmentStatus,
  moneyStatusLabelFor,
  resolveStoreFundsState,
  type StoreFundsState,
  storeFundsStatusToState,
} from './sale-money';
import { parseTransactionMetadata, resolveSaleChannel, type SaleChannel } from './transaction-metadata';
import { cancellationLegs } from './undo/legs';
import { unsuppliedLineId } from './undo/sale';
import { unpaidShortSupplyCents } from './unpaid-goods';
import { isVoidStatus, saleCanBeVoided } from './void-rules';

// One sale as lists and receipts show it, put together from the up to three rows that it has.

type Text = string | null;
type Count = number | null;

/** A `sales` row with what the till's record, the order and the people say of it. */
export interface JoinedSaleRow {
  id: string;
  store_id: string;
  created_at: string;
  channel: Text;
  origin_platform: Text;
  cashier_id: Text;
  cashier_name: Text;
  customer_id: Text;
  customer_name: Text;
  customer_phone: Text;
  institution_name: Text;
  delivery_address: Text;
  notes: Text;
  visit_id: Text;
  metadata: Text;
  /**
   * Beyond the origin, this is where the credit stamp, the batch code and the note of a late edit
   * are read from.
   */
  source: Text;
  expected_delivery_at: Text;
  fulfillment_status: Text;
  fulfil_from: Text;
  fulfillment_batch_id: Text;
  fulfillment_batch_code: Text;
  batch_assigned_to: Text;
  lifecycle_status: Text;
  payment_method: Text;
  payment_ref: Text;
  /**
   * The till's word. It decides whether the buyer has paid only where `buyer_payment_status` is
   * empty.
   */
  payment_status: Text;
  buyer_payment_status: Text;
  /**
   * When set, it alone decides the state of the outlet's funds; the escrow and payout words are
   * then not consulted for that.
   */
  store_funds_status: Text;
  subtotal_cents: Count;
  tax_cents: Count;
  discount_cents: Count;
  shipping_cents: Count;
  total_cents: Count;
  amount_paid_cents: Count;
  tax_breakdown: Text;
  short_supply_goods_cents: Count;
  short_supply_shipping_cents: Count;
  /**
   * Null means that the sale has no order, and then its escrow word is ignored in working out the
   * funds state.
   */
  order_id: Text;
  order_status: Text;
  escrow_status: Text;
  escrow_cents: Count;
  payout_status: Text;
  /**
   * Only 1 counts as recognized; null and 0 are both no.
   */
  revenue_recognized: Count;
  line_count: number;
}

/**
 * Amounts that the row lacks, such as tax or shipping, become 0. The amount received and the
 * change due may stay null, so a till that noted none can be told from one that noted 0.
 */
export interface SalesRecord {
  id: string;
  storeId: string;
  createdAt: string;
  cashierId: Text;
  cashierName: Text;
  customerId: Text;
  customerName: Text;
  customerPhone: Text;
  institutionName: Text;
  departmentName: Text;
  /** As stored; `parseOrderDeliveryAddress` reads it. */
  deliveryAddress: Text;
  notes: Text;
  visitId: Text;
  metadata: Record<string, unknown>;
  saleChannel: SaleChannel;
  expectedDeliveryAt: Text;
  fulfillmentStatus: Text;
  /** The warehouse from which an order is packed. Null where that is the outlet's floor. */
  fulfilFrom: Text;
  fulfillmentBatchId: Text;
  fulfillmentBatchCode: Text;
  /** Who was given the order. Its cashier is whoever sold it. */
  assigneeId: Text;
  orderStatus: Text;
  lifecycleStatus: Text;
  paymentMethod: Text;
  paymentRef: Text;
  /**
   * Worked out, not the stored word: an ending such as "failed", or else "completed" or "pending".
   */
  paymentStatus: string;
  buyerPaymentStatus: Text;
  /**
   * Stays true for a buyer who paid and was refunded, unless the outlet's funds are noted as never
   * received.
   */
  buyerPaid: boolean;
  subtotalCents: number;
  taxCents: number;
  discountCents: number;
  shippingCents: number;
  totalCents: number;
  taxBreakdown: Record<string, unknown> | null;
  amountReceivedCents: Count;
  changeDueCents: Count;
  amountPaidCents: number;
  creditAppliedCents: number;
  escrowStatus: Text;
  /** What a wallet paid and waits to be paid out, also for what has come back since. */
  heldCents: number;
  storeFundsState: StoreFundsState;
  storeFundsReceived: boolean;
  moneyStatusLabel: string;
  shortSupplyGoodsCents: number;
  shortSupplyShippingCents: number;
  /** Of both, what nobody paid. */
  unpaidShortSupplyCents: number;
  lineItemCount: number;
  /** Set when an edit came too late: a till was packing the order as it had been. */
  packedBeforeEditAt: Text;
}

export function salesRecordOf(row: JoinedSaleRow): SalesRecord {
  const source = readRecord(row.source) ?? {};
  // Without metadata the source is wrapped in the shape that metadata has, so the parser and the
  // credit lookup still find what the source says.
  const metadata = readRecord(row.metadata) ?? { source };
  const parsed = parseTransactionMetadata(metadata);
  // The till's record still names credit that the server has refused since.
  const isCreditKnown = typeof source.creditApplied === 'number';
  // A number stamped on the source is final, even 0: with 0 there and 400 in the metadata, the
  // credit is the source's. Only without such a number does the larger of the two figures count.
  const creditCents = creditAppliedCentsFromMetadata(source);
  const money = moneyOf(
    row,
    source,
    isCreditKnown ? creditCents : Math.max(creditCents, creditAppliedCentsFromMetadata(metadata)),
  );
  // Which record goes first differs by field. Customer names come from the columns before the
  // metadata, while the institution, the expected delivery and the assignee come from the metadata
  // before the columns. The order's own status is shown only while the sale could still be voided;
  // after that the lifecycle word replaces it, so an ended sale doesn't go on looking like an open
  // order.
  return {
    id: row.id,
    storeId: row.store_id,
    createdAt: row.created_at,
    cashierId: row.cashier_id,
    cashierName: row.cashier_name,
    customerId: row.customer_id,
    customerName: row.customer_name ?? filledText(metadata.customerName),
    customerPhone: row.customer_phone ?? filledText(metadata.customerPhone),
    institutionName: parsed.institutionName ?? row.institution_name,
    departmentName: parsed.departmentName,
    deliveryAddress: row.delivery_address,
    notes: row.notes,
    visitId: row.visit_id,
    metadata,
    saleChannel: parsed.saleChannel === 'unknown' ? saleChannelOfRow(row) : parsed.saleChannel,
    expectedDeliveryAt: parsed.expectedDeliveryAt ?? row.expected_delivery_at,
    fulfillmentStatus: coalesceFulfillmentStatus(row.fulfillment_status, parsed.fulfillmentStatus),
    fulfilFrom: row.fulfil_from,
    fulfillmentBatchId: row.fulfillment_batch_id,
    fulfillmentBatchCode: row.fulfillment_batch_code ?? filledText(source.fulfillment_batch_code),
    // A batch doesn't travel, so what a device has of it may be old.
    assigneeId: filledText(metadata.assignedTo) ?? row.batch_assigned_to,
    orderStatus: saleCanBeVoided(row.lifecycle_status)
      ? (row.order_status ?? row.lifecycle_status)
      : row.lifecycle_status,
    lifecycleStatus: row.lifecycle_status,
    paymentRef: row.payment_ref,
    subtotalCents: row.subtotal_cents ?? 0,
    taxCents: row.tax_cents ?? 0,
    discountCents: row.discount_cents ?? 0,
    shippingCents: row.shipping_cents ?? 0,
    taxBreakdown: readRecord(row.tax_breakdown) ?? readRecord(metadata.tax_breakdown),
    amountReceivedCents: parsed.amountReceivedCents,
    changeDueCents: parsed.changeDueCents,
    ...money,
    escrowStatus: row.escrow_status,
    moneyStatusLabel: moneyStatusLabelFor(money),
    shortSupplyGoodsCents: wholeCents(row.short_supply_goods_cents),
    shortSupplyShippingCents: wholeCents(row.short_supply_shipping_cents),
    unpaidShortSupplyCents: unpaidShortSupplyCents(row, source),
    lineItemCount: row.line_count,
    packedBeforeEditAt: filledText(source.packed_before_edit),
  };
}

/**
 * Puts the two columns into the shape of a metadata source, so that the same resolver serves both.
 * The prefix is cut only at the start: "online_shop" becomes "shop". Asking for just these columns
 * lets a query that has no full row use it too.
 */
export const saleChannelOfRow = ({
  origin_platform,
  channel,
}: Pick<JoinedSaleRow, 'origin_platform' | 'channel'>): SaleChannel =>
  resolveSaleChannel({ source: { platform: origin_platform, channel: channel?.replace(/^online_/, '') } });

function moneyOf(row: JoinedSaleRow, source: Record<string, unknown>, creditAppliedCents: number) {
  // The commerce word goes first. `||` rather than `??` lets an empty word pass on to the till's
  // status, which can only yield "paid" or "unpaid".
  const buyerStatus =
    wordOf(row.buyer_payment_status) || (PAID_TILL_STATUSES.includes(wordOf(row.payment_status)) ? 'paid' : 'unpaid');
  // A refund implies an earlier payment, except where the funds word says that the outlet's money
  // never came. An empty funds word doesn't stand against it.
  const hadPaid = ['refunded', 'partially_refunded'].includes(buyerStatus) && row.store_funds_status !== 'not_received';
  const buyerPaid = buyerStatus === 'paid' || hadPaid;
  // A funds word that isn't known gives "not_applicable" and doesn't fall back on escrow. Only an
  // empty one does, and that path needs `buyerPaid`, which is why it is worked out above.
  const storeFundsState = row.store_funds_status
    ? storeFundsStatusToState(row.store_funds_status)
    : resolveStoreFundsState({
        escrowStatus: row.escrow_status,
        payoutStatus: row.payout_status,
        hasOrder: row.order_id !== null,
        buyerPaid,
        revenueRecognized: row.revenue_recognized === 1,
      });
  // A voided sale for which no cancellation legs are found holds nothing any more. Just
  // `heldCents` drops to 0 then; the amount paid is still reported as stored.
  const isMoneyGone = isVoidStatus(row.lifecycle_status) && !cancellationLegs(row.lifecycle_status, source);
  // With a buyer status of "paid" and a funds word of "in_escrow", the payment status is
  // "completed" and the state "held_in_escrow". `storeFundsReceived` is therefore false and the
  // label reads "In escrow". The flag is taken from the state, so both must change together.
  return {
    paymentMethod: row.payment_method,
    paymentStatus: paymentStatusOf(buyerStatus, wordOf(row.payment_status)),
    buyerPaymentStatus: row.buyer_payment_status,
    buyerPaid,
    totalCents: row.total_cents ?? 0,
    amountPaidCents: wholeCents(row.amount_paid_cents),
    heldCents: isMoneyGone
      ? 0
      : heldOf(wholeCents(row.amount_paid_cents), {
          escrowHeldCents: escrowHeldCentsOf({ ...row }),
          storeFundsStatus: row.store_funds_status,
        }),
    creditAppliedCents,
    storeFundsState,
    storeFundsReceived: storeFundsState === 'paid_out',
  };
}

/** An ending counts from either record. Whether it is paid only the commerce record knows: payments on account don't reach the till's. */
function paymentStatusOf(buyerStatus: string, tillStatus: string): string {
  // The till is asked first, so its "failed" stands even beside a buyer status of "refunded". A
  // status from which a sale can't be voided counts as an ending.
  const ending = [tillStatus, buyerStatus].find((status) => status === 'failed' || !saleCanBeVoided(status));
  // Without an ending, only a buyer status of "paid" completes the sale; a part payment remains
  // "pending".
  return ending ?? (buyerStatus === 'paid' ? 'completed' : 'pending');
}

/** A row of `sale_items` or of `transaction_items`. */
export interface SaleItemRow {
  id: string;
  transaction_id: string;
  product_id: Text;
  product_name: Text;
  /**
   * `quantity` is the fallback for `selected_quantity`, the count in the unit chosen at the sale.
   * The base quantity is that count times the conversion factor where none is stored.
   */
  quantity: Count;
  selected_quantity: Count;
  base_quantity: Count;
  conversion_factor: Count;
  selected_uom_id: Text;
  selected_uom_name: Text;
  selected_uom_abbreviation: Text;
  /**
   * Both `uom_` fields are optional, as not every query brings them. The abbreviation is used only
   * for a line that has none of its own and is sold by measure.
   */
  uom_type?: Text;
  uom_abbreviation?: Text;
  unit_price_cents: Count;
  subtotal_cents: Count;
  tax_cents: Count;
  price_source: Text;
  public_unit_price_cents: Count;
  /**
   * Null is kept in the mapped line, so "nothing noted yet" differs from 0 supplied. The
   * unavailable quantity beside it turns null into 0.
   */
  fulfilled_selected_quantity: Count;
  unavailable_selected_quantity: Count;
  short_reason: Text;
  metadata: Text;
  created_at: Text;
}

export function mapItemRow(row: SaleItemRow) {
  const quantity = numberOr(row.quantity, 0);
  // `||` treats a stored 0 like a missing value, here and for the factor, so neither can wipe out
  // the line's quantity.
  const selectedQuantity = numberOr(row.selected_quantity, 0) || quantity;
  const conversionFactor = numberOr(row.conversion_factor, 0) || 1;
  const metadata = readRecord(row.metadata);
  // Either spelling is accepted, the one with underscores first. A minimum stored as text is
  // passed over and leaves null if the other spelling has no number.
  const minimum = [metadata?.min_sell_quantity, metadata?.minSellQuantity].find((value) => typeof value === 'number');
  // A line with 2 selected, a factor of 12 and no stored base quantity gets a base quantity of 24.
  // With only a quantity of 5 it gets 5 selected, a factor of 1 and a base of 5.
  return {
    id: row.id,
    transactionId: row.transaction_id,
    productId: row.product_id,
    productName: row.product_name ?? '',
    quantity,
    selectedQuantity,
    conversionFactor,
    baseQuantity: numberOr(row.base_quantity ?? selectedQuantity * conversionFactor, 0) || selectedQuantity,
    selectedUomId: row.selected_uom_id,
    selectedUomName: row.selected_uom_name,
    // The till names a unit only where there is a choice, but "1.2" says little without its "kg".
    selectedUomAbbreviation:
      row.selected_uom_abbreviation ?? (isMeasureUnit(row) ? (row.uom_abbreviation ?? null) : null),
    isFractional: Boolean(metadata?.is_fractional ?? metadata?.isFractional),
    minSellQuantity: minimum ?? null,
    unitPriceCents: row.unit_price_cents ?? 0,
    subtotalCents: row.subtotal_cents ?? 0,
    taxCents: row.tax_cents ?? 0,
    metadata,
    createdAt: row.created_at,
    fulfilledSelectedQuantity: row.fulfilled_selected_quantity,
    unavailableSelectedQuantity: row.unavailable_selected_quantity ?? 0,
    shortReason: row.short_reason,
  };
}

/**
 * Follows the mapping's return type, so a field added there shows up here without a second
 * declaration.
 */
export type SaleItemLine = ReturnType<typeof mapItemRow> & {
  /** In the unit that was sold. */
  returnedQuantity: number;
  /** Of what was not supplied, how much has been refunded. */
  refundedUnsuppliedQuantity: number;
};

/**
 * The raw rows are kept beside the lines because the mapping drops some columns, such as
 * `price_source` and the public unit price.
 */
export interface SaleDetail extends SalesRecord {
  items: SaleItemLine[];
  itemRows: SaleItemRow[];
}

/** What came back without naming its line is counted on the product's lines in their order. */
export function saleLinesOf(rows: readonly SaleItemRow[], returned: ReadonlyMap<string, number>): SaleItemLine[] {
  // A copy, because the shares are used up from line to line while the caller's map has to stay as
  // it was.
  const unnamed = new Map(returned);
  return rows.map(mapItemRow).map((line) => {
    // The map mixes three kinds of key: a line's id, "product:" with the product's id, and the id
    // made for the unsupplied part of a line.
    const [key, named] = [`product:${line.productId}`, returned.get(line.id) ?? 0];
    // A line takes no more than it has room for beside its named returns. With 4 unnamed and two
    // lines of one product, 3 sold with 1 named and then 5 sold, the first takes 2 and the second
    // the other 2. The outer `Math.max` gives 0 where the named returns already exceed the
    // quantity.
    const share = Math.max(0, Math.min(unnamed.get(key) ?? 0, line.quantity - named));
    // Has to happen before the next line is mapped, or the same returned goods would be counted on
    // each line of the product. What exceeds the room of all its lines appears on none.
    unnamed.set(key, (unnamed.get(key) ?? 0) - share);
    // Kept apart from the returns: goods that were never supplied can't come back, so they take up
    // no room in the share above.
    const refundedUnsuppliedQuantity = returned.get(unsuppliedLineId(line.id)) ?? 0;
    return { ...line, returnedQuantity: named + share, refundedUnsuppliedQuantity };
  });
}
