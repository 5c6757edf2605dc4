/*
 * Turns a row of the order report into the data of a delivery receipt. The row is first rewritten
 * as a sale transaction, buildReprintReceiptData makes a receipt of that, and the parts particular
 * to a delivery are then laid over it. What a sale has no field for, such as the delivery's status
 * and settlement, goes along in the metadata.
 */
import { storeInstantMillis } from '@/lib/dates/store-instant';
import { deliveryAddressSummary, parseOrderDeliveryAddress } from '@/lib/orders/delivery-address';
import type { OrderReportRow } from '@/lib/orders/report/row';
import { isOnAccountPaymentMethod } from '@/lib/sales/payment-methods';
import { isTenderId } from '@/lib/sales/tenders';
import { wordOf } from '@/lib/values/words';
import type { ReceiptData, ReceiptTransaction } from './receipt-data';
import { buildReceiptAppInfo } from './receipt-rules';
import { buildReprintReceiptData, type ReceiptOutlet } from './sale-receipt';

/**
 * Brings the spellings of a payment method down to one tender id. The comparisons are in lower
 * case, and a method that nothing matches becomes cash.
 */
function tenderOf(method: string): string {
  // Takes "mobile money", "mobile_money", "mobile-money" and "momo", but only as the whole word.
  if (/^(mobile[_ -]money|momo)$/.test(method)) return 'mobile_money';
  if (method === 'check') return 'cheque';
  // Asked before isTenderId, so that every on-account method ends up under the one id.
  if (isOnAccountPaymentMethod(method)) return 'on_account';
  return isTenderId(method) ? method : 'cash';
}

/** The delivery fee never enters the total: it travels in the metadata. */
export function buildDeliveryReceiptData(
  row: OrderReportRow,
  outlet: ReceiptOutlet | null,
  phone?: string | null,
): ReceiptData {
  const { customerId, customerName, institutionName, departmentName, shippingCents, totalCents } = row;
  // Several fields fall back on zero as well as on a missing value. A discount of 0 gives way to
  // the coupon's, and the two are never added together. A selected quantity of 0 becomes the plain
  // quantity, and a date that can't be read becomes the current time. A payment status outside the
  // three listed is shown as pending.
  const transaction: ReceiptTransaction = {
    id: row.id,
    store_id: row.storeId,
    cashier_id: row.cashierId ?? 'system',
    cashier_name: row.cashierName,
    transaction_date: storeInstantMillis(row.orderDate) || Date.now(),
    subtotal_cents: row.subtotalCents,
    tax_cents: row.taxCents,
    discount_cents: row.discountCents || row.couponDiscountCents,
    total_amount_cents: totalCents,
    payment_method: tenderOf(wordOf(row.paymentMethod)),
    status: ['failed', 'cancelled', 'completed'].includes(row.paymentStatus) ? row.paymentStatus : 'pending',
    customer_phone: row.customerPhone,
    record: row,
    items: row.items.map((item) => ({
      product_id: item.productId ?? item.id,
      product_name: item.productName,
      quantity: item.quantity,
      selected_quantity: item.selectedQuantity || item.quantity,
      base_quantity: item.baseQuantity,
      conversion_factor: item.conversionFactor,
      selected_uom_name: item.selectedUomName,
      selected_uom_abbreviation: item.selectedUomAbbreviation,
      unit_price_cents: item.unitPriceCents,
      subtotal_cents: item.subtotalCents,
      unsupplied_quantity: item.unavailableSelectedQuantity,
      metadata: { sku: item.metadata?.sku },
    })),
    metadata: {
      customerId,
      customerName,
      institutionName,
      departmentName,
      expectedDeliveryAt: row.expectedDeliveryAt,
      deliveryStatus: row.displayStatusLabel,
      source: 'delivery_schedule_report',
      shippingCents,
      deliverySettlement: row.deliverySettlement,
      deliveryPaymentStatus: row.deliveryPaymentStatus,
      goodsTotalCents: totalCents,
    },
  };
  // The spread has to come first: the app, the receipt type and the customer below replace those
  // of the reprint. A customer without an id counts as a walk-in, even when the row has a name,
  // and that name is still passed on.
  return {
    ...buildReprintReceiptData(transaction, outlet, { phone }),
    app: buildReceiptAppInfo(),
    receiptType: 'Delivery Receipt',
    customer: {
      id: customerId ?? undefined,
      name: customerName ?? undefined,
      phone: row.customerPhone ?? undefined,
      institutionName: institutionName ?? undefined,
      departmentName: departmentName ?? undefined,
      address: deliveryAddressSummary(parseOrderDeliveryAddress(row.deliveryAddress)) ?? undefined,
      isWalkIn: !customerId,
    },
  };
}
