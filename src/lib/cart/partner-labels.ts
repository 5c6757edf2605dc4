/*
 * Puts a partner's price book into words and into a sale's metadata: the label on a line, the
 * message about a minimum order not yet reached, and the ids stored with the sale.
 */
import { formatCurrency } from '@/lib/money';
import { evaluatePartnerMinimumOrder } from '@/lib/pricing/partner-book';
import { isRecord } from '@/lib/values/guards';
import type { PartnerPricing } from './records';

type Book = Pick<PartnerPricing, 'customerId' | 'partnerId' | 'priceBookId' | 'priceBookName'> | null | undefined;

interface PricedLine {
  price_source?: string | null;
  metadata?: unknown;
}

/**
 * A book without a usable name still gives "Partner price"; lines priced in another way get null.
 */
export const cartLinePartnerPriceLabel = (line: PricedLine, book: Book): string | null =>
  line.price_source === 'price_book' ? book?.priceBookName?.trim() || 'Partner price' : null;

/** A stored line names the book that it was priced from, whatever book is loaded now. */
export function resolvePartnerBookLineLabel(line: PricedLine, book: Book): string | null {
  const stored = isRecord(line.metadata) ? line.metadata.price_book_label : null;
  // A blank stored label counts as none, and the loaded book's name is used.
  return (typeof stored === 'string' && stored.trim()) || cartLinePartnerPriceLabel(line, book);
}

/** Null when the sale reaches the partner's minimum order. */
export function partnerMinimumMessage(
  pricing: PartnerPricing | null,
  orderTotalCents: number,
  currencyCode?: string | null,
): string | null {
  const order = evaluatePartnerMinimumOrder({
    minimumOrderCents: pricing?.effectiveMinimumOrderCents,
    orderTotalCents,
  });
  // Without partner pricing there is no minimum to report.
  if (!pricing || order.ok) return null;
  const money = (cents: number) => formatCurrency(cents, currencyCode);
  return `The minimum order for ${pricing.partnerName} is ${money(order.minimum_order_cents)}. Add ${money(order.remaining_cents)} more.`;
}

/** A book counts only for the customer that it was loaded for. */
export function mergePartnerBookSaleMetadata<Sale extends object>(
  metadata: Sale,
  book: Book,
  customerId: string | null | undefined,
  chosenPartnerId: string | null | undefined,
): Sale & { partner_id?: string; price_book_id?: string; price_book_name?: string } {
  // Without a customer neither partner nor book is added, even if a partner was chosen.
  if (!customerId) return { ...metadata };
  // With another customer's book, or none, only the chosen partner is recorded, so the sale
  // doesn't name a book that didn't price it.
  if (book?.customerId !== customerId) return { ...metadata, ...(chosenPartnerId && { partner_id: chosenPartnerId }) };
  const name = book.priceBookName?.trim();
  // A blank book name adds no field, rather than an empty one.
  return {
    ...metadata,
    partner_id: book.partnerId,
    price_book_id: book.priceBookId,
    ...(name && { price_book_name: name }),
  };
}
