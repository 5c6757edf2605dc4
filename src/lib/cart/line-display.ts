import { getMaxQuantityFromStock, getMaxSellQuantity } from '@/lib/cart/sell-quantity';
import type { CartLine } from './records';

/** The most that a line may hold beside the product's other lines; null for no limit. */
export function getCartLineMaxQuantity(
  line: CartLine,
  siblings: readonly CartLine[] = [],
  ignoreStockCap = false,
): number | null {
  const own = getMaxSellQuantity(line);
  if (ignoreStockCap || line.stock_quantity === null || line.stock_quantity < 0) return own;
  const taken = siblings
    .filter((other) => other.product_id === line.product_id && other.id !== line.id)
    .reduce((sum, other) => sum + other.base_quantity, 0);
  const fromStock = getMaxQuantityFromStock(line, Math.max(0, line.stock_quantity - taken));
  return own === null || fromStock === null ? (own ?? fromStock) : Math.min(own, fromStock);
}

/** The price that an agreed one replaced; null when there is nothing to strike through. */
export function cartLineStruckOriginalCents(line: CartLine): number | null {
  const prior = line.price_source === 'agreed' ? Math.round(line.prior_unit_price_cents ?? Number.NaN) : Number.NaN;
  return Number.isFinite(prior) && prior !== Math.round(line.price_cents) ? prior : null;
}
