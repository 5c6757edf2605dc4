/*
 * Turns a payment request from the checkout into the input for the sale writer. The request's
 * metadata is split in two: the cart lines become the items one by one, while the rest supplies
 * the header fields and is also kept as the sale's metadata. A caller has to handle a null result
 * before it books anything.
 */
import { lineTotalCents } from '@/lib/money/line-total';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { trimmedText } from '@/lib/values/words';
import { wholeCents } from '../cents';
import type { PaymentRequest } from '../tenders';
import type { CheckoutRecord, LineRecord } from './checkout-record';
import type { SaleLineInput } from './sale-lines';

// From the checkout's record to what the sale writer takes.

export interface SaleContext {
  storeId: string;
  cashierId: string | null;
  /**
   * The named customer's id comes first; the id that a walk-in can carry too is read only when
   * that one gives null.
   */
  customerId: string | null;
  partnerId: string | null;
  priceBookId: string | null;
  subtotalCents: number;
  taxCents: number;
  totalCents: number;
  discountCents: number;
  amountReceivedCents: number;
  changeDueCents: number;
  paymentRef: string | null;
  notes: string | null;
  /** Without the lines. */
  metadata: Omit<CheckoutRecord, 'cartItems'>;
  /** Never empty. */
  items: SaleLineInput[];
  agreedPriceApproval: CheckoutRecord['agreed_price_approval'] | null;
}

/** Null without an outlet or without lines. */
export function extractSaleContext({ amount, currency, metadata }: PaymentRequest): SaleContext | null {
  if (!metadata) return null;
  // Taking the lines out here keeps them from travelling twice, as items and inside the metadata.
  const { cartItems, ...sale } = metadata;
  const storeId = trimmedText(sale.store_id);
  if (!storeId || cartItems.length === 0) {
    console.warn(`[paymentService] Missing ${storeId ? 'cart items' : 'store identifier'} in cash payment metadata`);
    return null;
  }

  // Without a counted amount, the request's own amount is taken as received. An explicit 0 stands,
  // because only null and undefined fall through. The pair goes into the context and its metadata
  // alike.
  const cash = { amountReceivedCents: sale.amountReceived ?? amount, changeDueCents: sale.change ?? 0 };
  return {
    storeId,
    cashierId: trimmedText(sale.cashier_id),
    customerId: trimmedText(sale.customer_id) ?? trimmedText(sale.customerId),
    partnerId: trimmedText(sale.partner_id),
    priceBookId: trimmedText(sale.price_book_id),
    subtotalCents: sale.subtotal_cents,
    taxCents: sale.tax_cents,
    totalCents: sale.total_cents,
    discountCents: wholeCents(sale.coupon_discount_cents),
    ...cash,
    paymentRef: trimmedText(sale.payment_ref),
    notes: trimmedText(sale.notes),
    metadata: { ...cash, ...sale },
    items: cartItems.map((line) => lineOf(line, currency)),
    agreedPriceApproval: sale.agreed_price_approval ?? null,
  };
}

function lineOf(line: LineRecord, currency: string): SaleLineInput {
  const { quantity, selected_quantity: selectedQuantity = quantity, unit_price_cents: unitPriceCents } = line;
  // A factor of 0 or below becomes 1, so it can't wipe out the base quantity. Selling 2 of a unit
  // with factor 12 gives a base quantity of 24, unless the line brings its own. A missing subtotal
  // is priced on the selected 2, not on the 24.
  const factor = line.conversion_factor ?? 1;
  const conversionFactor = factor > 0 ? factor : 1;
  return {
    productId: trimmedText(line.product_id),
    productName: trimmedText(line.product_name) ?? 'POS Item',
    quantity,
    selectedQuantity,
    conversionFactor,
    baseQuantity: roundBaseQuantity(line.base_quantity ?? selectedQuantity * conversionFactor),
    selectedUomId: trimmedText(line.selected_uom_id),
    selectedUomName: trimmedText(line.selected_uom_name),
    selectedUomAbbreviation: trimmedText(line.selected_uom_abbreviation),
    unitPriceCents,
    subtotalCents: line.subtotal_cents ?? lineTotalCents(unitPriceCents, selectedQuantity, currency),
    taxCents: line.tax_cents ?? 0,
    priceSource: line.price_source ?? null,
    publicUnitPriceCents: line.public_unit_price_cents ?? undefined,
    priorUnitPriceCents: line.prior_unit_price_cents ?? undefined,
    unitCostCents: line.unit_cost_cents ?? undefined,
    agreedApproverUserId: trimmedText(line.agreed_approver_user_id),
    agreedApprovedAt: trimmedText(line.agreed_approved_at),
    metadata: line.metadata ?? null,
  };
}
