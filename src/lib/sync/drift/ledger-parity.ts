// Sales are kept in two books, and so is stock. These are the rows of which the server finds that they disagree.

type Figure = number | null;

export interface ParityDetail {
  /** What differs. */
  field: string;
  book?: string;
  message?: string;
}

export const MISSING_ON_OLD = 'Missing on the old book';
export const MISSING_ON_NEW = 'Missing on the new book';

/**
 * Either side, and each record within it, may be absent, which is a different thing from a null
 * figure in a record that is there.
 */
export interface SaleParityRow {
  id: string;
  mismatches: string[];
  old?: {
    transaction?: { total_cents: Figure; payment_status: string | null };
    order?: { total_cents: Figure; status: string | null };
    escrow?: { gross_amount_cents: Figure; escrow_status: string | null };
  };
  new?: {
    sale?: { total_cents: Figure; buyer_payment_status: string | null; lifecycle_status: string | null };
    items?: { count: number };
    payments?: { amount_cents: Figure; count: number };
    escrow?: { gross_cents: Figure; escrow_status: string | null };
  };
  details: ParityDetail[];
}

/**
 * Unlike for a sale, both sides are present in each row, so an unknown figure can only show as
 * null.
 */
export interface StockParityRow {
  product_id: string;
  name: string | null;
  sku: string | null;
  mismatches: string[];
  old: { inventory_quantity: Figure; stock_quantity: Figure };
  new: { floor_balance_quantity: Figure };
  details: ParityDetail[];
}

export interface LedgerParity {
  sales: SaleParityRow[];
  stock: StockParityRow[];
  /**
   * Kept apart from the lists, whose lengths count disagreements: two empty lists with counts of 0
   * don't show that the books agree.
   */
  checked: { sales: number; products: number };
}
