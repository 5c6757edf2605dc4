import { leftOutAtTheDoorCents } from '@/lib/orders/cod-tender';
import { isRecord } from '@/lib/values/guards';
import { signedCents, sumCents, wholeCents } from './cents';
import { isCodPaymentMethodName } from './payment-methods';
import { shortSupplyCentsOf } from './sale-due';

// A sale keeps its total where goods weren't supplied. What of them nobody paid for counts as neither received nor owed.

/** What `transactions`, `sales` and the server's own rows have in common. */
interface SaleRow {
  total_cents?: unknown;
  payment_method?: unknown;
  short_supply_goods_cents?: unknown;
  short_supply_shipping_cents?: unknown;
}

/** What was paid for and turned out to be missing isn't among it: that is refunded. */
export function unpaidShortSupplyCents(sale: SaleRow, source: unknown): number {
  const shortCents = Math.min(shortSupplyCentsOf(sale), wholeCents(sale.total_cents));
  return isCodPaymentMethodName(sale.payment_method)
    ? Math.min(shortCents, leftOutAtTheDoorCents(source) ?? shortCents)
    : 0;
}

export interface SoldRow extends SaleRow {
  source?: unknown;
}

/** What was sold: less than the total, where goods were missing and nobody paid for them. */
export const soldCentsOf = (sale: SoldRow): number =>
  signedCents(sale.total_cents) - unpaidShortSupplyCents(sale, sale.source);

export interface TaxedRow extends SoldRow {
  tax_cents?: unknown;
  /** The lines of an order that came short, or their JSON. */
  short_lines?: unknown;
}

/** The part of its tax that is on goods which nobody paid for. As in a return, it goes by the lines, where they have a tax. */
export function unpaidTaxCentsOf(sale: TaxedRow, unpaidCents = unpaidShortSupplyCents(sale, sale.source)): number {
  if (unpaidCents === 0) return 0;
  const stored: unknown = typeof sale.short_lines === 'string' ? JSON.parse(sale.short_lines) : sale.short_lines;
  const lines = Array.isArray(stored) ? stored.filter(isRecord) : [];
  const taxCents = sumCents(lines, (line) => Number(line.tax_cents));
  const missingTaxCents = lines.reduce((sum, line) => {
    const ordered = Number(line.selected_quantity ?? line.quantity);
    return ordered > 0 ? sum + (Number(line.tax_cents) * Number(line.unavailable_selected_quantity)) / ordered : sum;
  }, 0);
  const share =
    taxCents > 0
      ? (missingTaxCents / taxCents) * (unpaidCents / shortSupplyCentsOf(sale))
      : unpaidCents / wholeCents(sale.total_cents);
  return signedCents(wholeCents(sale.tax_cents) * Math.min(1, share));
}
