/*
 * Words quantities for a count, in the product's own units when the product is known, and compares
 * names for sorting.
 */
import { formatObservedQuantity } from '@/lib/quantities/base';
import { type StockloomProduct, stockDetailLabel } from '../workspace';

export function quantityText(product: StockloomProduct | undefined, qty: number): string {
  // The minus goes in front of the finished text, so the formatters below never get an amount
  // under zero.
  if (qty < 0) return `-${quantityText(product, -qty)}`;
  // A narrow column must not part a number from its unit.
  return product ? stockDetailLabel(product, qty).replace(/(\d) (?!·)/g, '$1\u00a0') : formatObservedQuantity(qty);
}

export const signedQuantityText = (product: StockloomProduct | undefined, qty: number): string =>
  qty === 0 ? '0' : (qty > 0 ? '+' : '') + quantityText(product, qty);

const NAME_ORDER = new Intl.Collator();

export const byName = (a: { name: string }, b: { name: string }) => NAME_ORDER.compare(a.name, b.name);
