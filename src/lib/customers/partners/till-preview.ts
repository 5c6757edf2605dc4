/*
 * Turns the rows of a price grid into a preview of what a partner's members pay, one row per unit
 * in the same order. The price itself comes from resolvePosUnitPriceCents, which gets the book
 * price along with the public one.
 */
import { resolvePosUnitPriceCents } from '@/lib/pricing/unit-price';

interface PricedUnit {
  product_id: string;
  uom_id: string;
  name: string;
  unit_label: string;
  book_price_cents?: number | null;
  public_price_cents?: number | null;
}

export interface TillPreviewRow {
  key: string;
  name: string;
  unitLabel: string;
  publicCents: number | null;
  /**
   * Null only if neither price is a finite number; otherwise cut to whole cents.
   */
  partnerCents: number | null;
  /** The partner's book has a price for this unit. */
  fromBook: boolean;
}

/**
 * Lets 0 through, as a free item has a price.
 */
const isPrice = (cents: number | null | undefined): cents is number =>
  typeof cents === 'number' && Number.isFinite(cents);

export function gridToPreviewRows(rows: readonly PricedUnit[]): TillPreviewRow[] {
  return rows.map(({ product_id, uom_id, name, unit_label, book_price_cents: book, public_price_cents: open }) => ({
    key: `${product_id}:${uom_id}`,
    name,
    unitLabel: unit_label,
    publicCents: isPrice(open) ? open : null,
    partnerCents:
      isPrice(book) || isPrice(open)
        ? Math.trunc(
            resolvePosUnitPriceCents({ product: { price_cents: open ?? 0 }, partnerBookUnitPriceCents: book })
              .unitPriceCents,
          )
        : null,
    fromBook: book != null,
  }));
}
