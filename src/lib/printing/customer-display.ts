import { lineTotalCents } from '@/lib/money/line-total';

/** What the customer's screen reads of a cart line. */
export interface DisplayedLine {
  name: string;
  quantity?: number | null;
  price_cents?: number | null;
  selected_quantity?: number | null;
  selected_unit_price_cents?: number | null;
  selected_uom_abbreviation?: string | null;
  selected_uom_label?: string | null;
}

export interface DisplayedStore {
  name?: string | null;
  logo_url?: string | null;
  currency_code?: string | null;
}

export interface CustomerDisplayState {
  mode: 'cart' | 'idle';
  storeName: string;
  logoUrl: string | null;
  currencyCode: string;
  items: { name: string; quantity: number; lineTotalCents: number; unitLabel: string | null }[];
  totalCents: number;
}

export function buildCustomerDisplayState(
  lines: readonly DisplayedLine[],
  store: DisplayedStore | null,
): CustomerDisplayState {
  const currencyCode = store?.currency_code?.trim() || 'GHS';
  const items = lines.map((line) => {
    const quantity = line.selected_quantity ?? line.quantity ?? 0;
    return {
      name: line.name,
      quantity,
      lineTotalCents: lineTotalCents(line.selected_unit_price_cents ?? line.price_cents ?? 0, quantity, currencyCode),
      unitLabel: line.selected_uom_abbreviation || line.selected_uom_label || null,
    };
  });
  return {
    mode: items.length ? 'cart' : 'idle',
    storeName: store?.name?.trim() || 'Welcome',
    logoUrl: store?.logo_url?.trim() || null,
    currencyCode,
    items,
    totalCents: items.reduce((sum, item) => sum + item.lineTotalCents, 0),
  };
}
