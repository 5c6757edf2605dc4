/*
 * Reads the loosely typed metadata of a payment request into a typed sale with its lines. Values
 * are looked up under several spellings of a key, in order of preference, by stringFrom for texts
 * and numberFrom for numbers. normalizeCartItems finds the cart and lineOf turns each entry into a
 * line. Missing amounts get defaults, but without an outlet or lines the result is null, so
 * callers must handle that case.
 */
import { lineTotalCents } from '@/lib/money/line-total';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { isRecord } from '@/lib/values/guards';
import { numberOr } from '@/lib/values/server-row';
import { trimmedText } from '@/lib/values/words';
import type { CheckoutMetadata, PaymentRequest } from '../tenders';
import type { SaleLineInput } from './sale-lines';

// From the checkout's loose record to what the sale writer takes.

export interface SaleContext {
  storeId: string;
  cashierId: string | null;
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
  metadata: CheckoutMetadata;
  /** Never empty. */
  items: SaleLineInput[];
  agreedPriceApproval: CheckoutMetadata | null;
}

/** The first of the keys that holds a text, trimmed. */
export function stringFrom(record: CheckoutMetadata, keys: readonly string[]): string | null {
  for (const key of keys) {
    const text = trimmedText(record[key]);
    // A blank text doesn't end the search, so a later spelling can still supply the value.
    if (text) return text;
  }
  return null;
}

/** The first of the keys that holds a number, also as text. */
export function numberFrom(record: CheckoutMetadata, keys: readonly string[]): number | undefined {
  for (const key of keys) {
    const value = record[key];
    // The NaN fallback matters: Number(null) is 0, and a missing value would pass for a real zero.
    // "12" gives 12, while "12 kg" gives NaN and the next key is tried. A stored 0 counts as
    // found.
    const number = typeof value === 'number' ? value : Number(trimmedText(value) ?? Number.NaN);
    if (!Number.isNaN(number)) return number;
  }
  return undefined;
}

/** Null without an outlet or without lines. */
export function extractSaleContext({ amount, currency, metadata }: PaymentRequest): SaleContext | null {
  if (!isRecord(metadata)) return null;
  const text = (...keys: string[]) => stringFrom(metadata, keys);
  const number = (...keys: string[]) => numberFrom(metadata, keys);
  const storeId = text('store_id', 'storeId');
  const lines = normalizeCartItems(metadata, currency);
  if (!storeId || lines.length === 0) {
    // When both are missing, the warning names the store only.
    console.warn(`[paymentService] Missing ${storeId ? 'cart items' : 'store identifier'} in cash payment metadata`);
    return null;
  }

  // Without a received amount, the payment is taken as exact: the full amount was received, with
  // no change.
  const cash = {
    amountReceivedCents: number('amountReceived', 'amount_received_cents', 'amount_received') ?? amount,
    changeDueCents: number('change', 'changeDue', 'change_cents', 'changeDueCents') ?? 0,
  };
  // Takes the cart out under each of its three names, since the lines are returned as items and
  // would otherwise be stored twice.
  const { cartItems, items, transactionItems, ...kept } = metadata;
  // The payment's amount stands in for a missing subtotal or total. A discount is cut to whole
  // cents and can't be negative: 12.9 becomes 12 and -5 becomes 0. In the metadata, the record's
  // own keys are spread last, so they win over the worked-out cash figures of the same name.
  return {
    storeId,
    cashierId: text('cashier_id', 'cashierId'),
    customerId: text('customer_id', 'customerId'),
    partnerId: text('partner_id', 'partnerId'),
    priceBookId: text('price_book_id', 'priceBookId'),
    subtotalCents: number('subtotal_cents', 'subtotalCents') ?? amount,
    taxCents: number('tax_cents', 'taxCents') ?? 0,
    totalCents: number('total_cents', 'totalCents', 'total') ?? amount,
    discountCents: Math.max(0, Math.trunc(numberOr(metadata.coupon_discount_cents ?? metadata.discountCents, 0))),
    ...cash,
    paymentRef: text('payment_ref', 'paymentRef', 'reference'),
    notes: text('notes', 'note', 'comments'),
    metadata: { ...cash, ...kept },
    items: lines,
    agreedPriceApproval: isRecord(metadata.agreed_price_approval) ? metadata.agreed_price_approval : null,
  };
}

export function normalizeCartItems(metadata: CheckoutMetadata, currency: string): SaleLineInput[] {
  // The first list that isn't null or undefined is taken, even an empty one; the lists are not
  // merged. Anything but an array yields no lines, and entries that aren't records are skipped.
  const list = metadata.cartItems ?? metadata.items ?? metadata.transactionItems;
  return Array.isArray(list) ? list.filter(isRecord).map((item) => lineOf(item, currency)) : [];
}

const PRICE_SOURCES = ['price_book', 'public', 'agreed'] as const;
/**
 * In order of preference: the price of the selected unit comes first, because the subtotal
 * multiplies it by the selected quantity.
 */
const UNIT_PRICE_KEYS = [
  'selected_unit_price_cents',
  'selectedUnitPriceCents',
  'unit_price_cents',
  'unitPriceCents',
  'price_cents',
  'priceCents',
];

function lineOf(item: CheckoutMetadata, currency: string): SaleLineInput {
  const text = (...keys: string[]) => stringFrom(item, keys);
  const number = (...keys: string[]) => numberFrom(item, keys);
  const quantity = number('quantity', 'qty') ?? 1;
  const selectedQuantity = number('selected_quantity', 'selectedQuantity') ?? quantity;
  const factor = number('conversion_factor', 'conversionFactor') ?? 1;
  // A factor of 0 or below would make the base quantity zero or negative, so it counts as 1.
  const conversionFactor = factor > 0 ? factor : 1;
  const unitPriceCents = number(...UNIT_PRICE_KEYS) ?? 0;
  // Spreading false adds nothing, so only fields that are present get in. The item's own SKU and
  // barcode override those in its metadata.
  const metadata = {
    ...(isRecord(item.metadata) && item.metadata),
    ...(typeof item.sku === 'string' && { sku: item.sku }),
    ...(typeof item.barcode === 'string' && { barcode: item.barcode }),
  };
  // The item's id, SKU or barcode can stand in for a missing product id. If the id does, it begins
  // with itself and the line's id below becomes null. With product "p1", the id "p1-box" is
  // dropped too, while "line-7" is kept.
  const productId = text('product_id', 'productId', 'id', 'sku', 'barcode');
  // A given base quantity wins; otherwise 2 selected units with a factor of 12 make 24. A given
  // subtotal likewise goes before price times selected quantity. The public, prior and cost prices
  // stay undefined when missing, so they can be told from 0. An unlisted price source becomes
  // null.
  return {
    // An id made of the product's, as the cart's are, is none of this line: the next sale would have it too.
    id: typeof item.id === 'string' && !item.id.startsWith(productId ?? '') ? item.id : null,
    productId,
    productName: text('product_name', 'productName', 'name') ?? 'POS Item',
    quantity,
    selectedQuantity,
    conversionFactor,
    baseQuantity: roundBaseQuantity(number('base_quantity', 'baseQuantity') ?? selectedQuantity * conversionFactor),
    selectedUomId: text('selected_uom_id', 'selectedUomId'),
    selectedUomName: text('selected_uom_name', 'selectedUomName'),
    selectedUomAbbreviation: text('selected_uom_abbreviation', 'selectedUomAbbreviation'),
    unitPriceCents,
    subtotalCents:
      number('subtotal_cents', 'subtotalCents') ?? lineTotalCents(unitPriceCents, selectedQuantity, currency),
    taxCents: number('tax_cents', 'taxCents') ?? 0,
    priceSource: PRICE_SOURCES.find((source) => source === item.price_source) ?? null,
    publicUnitPriceCents: number('public_unit_price_cents', 'publicUnitPriceCents'),
    priorUnitPriceCents: number('prior_unit_price_cents', 'priorUnitPriceCents'),
    unitCostCents: number('unit_cost_cents', 'unitCostCents'),
    agreedApproverUserId: text('agreed_approver_user_id', 'agreedApproverUserId'),
    agreedApprovedAt: text('agreed_approved_at', 'agreedApprovedAt'),
    metadata: Object.keys(metadata).length > 0 ? metadata : null,
  };
}
