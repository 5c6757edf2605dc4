/*
 * Works out which receipt stands behind a cheque and turns a stored sale into the
 * ReceiptTransaction that receipts are built from. mapSaleDetailToTransaction does the conversion,
 * and saleLookTransaction adds the buyer, the tax breakdown and the sale record itself on top of
 * it.
 */
import { wholeCents } from '@/lib/sales/cents';
import type { SaleDetail } from '@/lib/sales/sale-record';
import { wordOf } from '@/lib/values/words';
import type { ReceiptTransaction } from './receipt-data';

/** The receipt behind a cheque: of the sale that it paid, or of a payment onto the customer's account. */
export type ChequeSourceReceiptRequest =
  | { kind: 'sale'; saleId: string }
  | { kind: 'collection'; creditTransactionId: string; customerId: string; recordedByName?: string | null };

type Kind = ChequeSourceReceiptRequest['kind'];

/**
 * Anchored at both ends, so "unpaid" doesn't pass for "paid". A partly refunded sale counts as
 * completed; a status not listed here, or none, becomes pending.
 */
const SETTLED = /^(completed|paid|succeeded|settled|partially_refunded|partial[_-]refund)$/;

/**
 * An id of nothing but blanks counts as no sale.
 */
export const chequeSourceReceiptKind = (saleId?: string | null): Kind => (saleId?.trim() ? 'sale' : 'collection');

export const chequeSourceReceiptLabel = (kind: Kind): string =>
  kind === 'sale' ? 'Open sale receipt' : 'Open collection receipt';

export function mapSaleDetailToTransaction(detail: SaleDetail): ReceiptTransaction {
  // What the checkout noted of its taxes no longer holds once the order was edited.
  const { receiptType: _stored, subtotal_cents: _atCheckout, ...metadata } = detail.metadata;
  // Items and `itemRows` are matched by position, so both must be in the same order; where a row
  // is missing, its price fields stay undefined. The minus binds before the `||`: a return line
  // with no subtotal and goods worth 2500 gets -2500, and one worth nothing gets 0. The receipt
  // type taken out above comes back only for a return, and the subtotal is the sale's current one.
  return {
    id: detail.id,
    store_id: detail.storeId,
    cashier_id: detail.cashierId ?? '',
    cashier_name: detail.cashierName ?? undefined,
    transaction_date: Date.parse(detail.createdAt),
    total_amount_cents: detail.totalCents,
    subtotal_cents: detail.subtotalCents,
    tax_cents: detail.taxCents,
    discount_cents: detail.discountCents,
    payment_method: detail.paymentMethod ?? '',
    status: SETTLED.test(wordOf(detail.paymentStatus)) ? 'completed' : 'pending',
    items: detail.items.map((line, at) => ({
      product_id: line.productId ?? '',
      product_name: line.productName,
      quantity: line.selectedQuantity,
      selected_quantity: line.selectedQuantity,
      base_quantity: line.baseQuantity,
      conversion_factor: line.conversionFactor,
      selected_uom_id: line.selectedUomId,
      selected_uom_name: line.selectedUomName,
      selected_uom_abbreviation: line.selectedUomAbbreviation,
      unit_price_cents: line.unitPriceCents,
      // The line of a return has no subtotal, only what its goods were worth.
      subtotal_cents: line.subtotalCents || 0 - wholeCents(line.metadata?.valueCents),
      price_source: detail.itemRows[at]?.price_source,
      public_unit_price_cents: detail.itemRows[at]?.public_unit_price_cents,
      returned_quantity: line.returnedQuantity,
      unsupplied_quantity: line.unavailableSelectedQuantity,
      metadata: line.metadata,
    })),
    metadata: metadata.type === 'return' ? { ...metadata, receiptType: 'return' } : metadata,
  };
}

/** The same, naming the buyer also where the sale's own metadata doesn't. */
export function saleLookTransaction(detail: SaleDetail): ReceiptTransaction {
  const transaction = mapSaleDetailToTransaction(detail);
  const { metadata } = transaction;
  // An empty text in the metadata gives way to the sale's own value as well. The breakdown is
  // taken from the sale without asking the metadata.
  const buyer = {
    customerName: metadata?.customerName || detail.customerName,
    customerId: metadata?.customerId || detail.customerId,
    institutionName: metadata?.institutionName || detail.institutionName,
    tax_breakdown: detail.taxBreakdown,
  };
  // `buyer` is spread last so that its values hold over those in the metadata, the tax breakdown
  // noted there included.
  return {
    ...transaction,
    record: detail,
    customer_phone: detail.customerPhone || undefined,
    metadata: { ...metadata, ...buyer },
  };
}
