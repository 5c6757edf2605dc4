import { addBaseQuantities, exceedsAvailable, partTolerance, roundBaseQuantity } from '@/lib/quantities/base';
import { groupBy } from '@/lib/values/group-by';
import type { ActiveVisit, CartCheckout, CartLine } from './records';
import { getMaxQuantityFromStock, getMaxSellQuantity, getMinSellQuantity, getSellRuleSummary } from './sell-quantity';

// A van sale is capped while lines are added. Any other may be rung up past the stock figure: taken now it is stopped at
// the checkout, and booked for later it goes through.

export interface SellingMode {
  fieldWorkspace?: boolean;
  activeVisit?: Partial<Pick<ActiveVisit, 'visitId' | 'hubAction'>> | null;
  checkout?: Partial<Pick<CartCheckout, 'fulfillmentMode'>> | null;
}

/** In base units. */
export interface StockShortfall {
  productId: string;
  name: string;
  needed: number;
  available: number;
}

type Lines = readonly CartLine[];

/** Its goods come from the outlet's floor or a warehouse: what the van holds says nothing of them. */
export const isTakingOrder = ({ activeVisit }: SellingMode) => activeVisit?.hubAction === 'take_order';

export const isVanSale = (mode: SellingMode): boolean =>
  (mode.fieldWorkspace === true || Boolean(mode.activeVisit?.visitId?.trim())) && !isTakingOrder(mode);

export const cartIgnoresStockCap = (mode: SellingMode): boolean => !isVanSale(mode);

export const isStockAdvisory = (mode: SellingMode): boolean =>
  isTakingOrder(mode) || mode.checkout?.fulfillmentMode === 'deliver_later';

const stockOf = ({ stock_quantity }: Pick<CartLine, 'stock_quantity'>): number | null =>
  Number.isFinite(stock_quantity) ? roundBaseQuantity(Number(stock_quantity)) : null;

const baseQuantityOf = (lines: Lines) => addBaseQuantities(lines.map((line) => line.base_quantity ?? line.quantity));

const toleranceOf = (lines: Lines) =>
  partTolerance(
    lines.map((line) => ({
      factor: line.conversion_factor,
      isFractional: line.is_fractional,
      isWeighed: line.is_weighed,
    })),
  );

const takenByOtherLines = (line: CartLine, lines: Lines) =>
  baseQuantityOf(lines.filter((other) => other.product_id === line.product_id && other.id !== line.id));

export function getProductsExceedingStock(lines: Lines): StockShortfall[] {
  return [...groupBy(lines, (line) => line.product_id || line.id)].flatMap(([productId, ofProduct]) => {
    const needed = baseQuantityOf(ofProduct);
    const available = ofProduct.map(stockOf).findLast((stock) => stock !== null);
    return available !== undefined && exceedsAvailable(needed, available, toleranceOf(ofProduct))
      ? { productId, name: ofProduct[0]?.name ?? '', needed, available }
      : [];
  });
}

/** Those that are there, but not beside what is kept for others. */
export const getProductsKeptForOthers = (lines: Lines, kept: ReadonlyMap<string, number>): StockShortfall[] =>
  getProductsExceedingStock(
    lines
      .filter(({ product_id }) => kept.has(product_id))
      .map((line) => ({ ...line, stock_quantity: (stockOf(line) ?? Number.NaN) - (kept.get(line.product_id) ?? 0) })),
  );

export const getBlockingStockShortfalls = (lines: Lines, mode: SellingMode): StockShortfall[] =>
  isStockAdvisory(mode) ? [] : getProductsExceedingStock(lines);

export const blockingStockProductIds = (lines: Lines, mode: SellingMode): Set<string> =>
  new Set(getBlockingStockShortfalls(lines, mode).map(({ productId }) => productId));

export const lineIsOutOfStock = (line: Pick<CartLine, 'stock_quantity'>): boolean => (stockOf(line) ?? 1) <= 0;

/** Here a figure below 0 is a figure like any other. */
export function wouldOversellStock(line: CartLine, quantity: number, lines: Lines): boolean {
  const stock = stockOf(line);
  const needed = addBaseQuantities([takenByOtherLines(line, lines), quantity * (line.conversion_factor ?? 1)]);
  return stock !== null && exceedsAvailable(needed, stock, toleranceOf([line]));
}

/** The most of its unit that the line may hold beside the product's other lines; null is no limit. */
export function getCartLineMaxQuantity(line: CartLine, lines: Lines, ignoreStock = false): number | null {
  const stock = ignoreStock ? null : stockOf(line);
  const free =
    stock !== null && stock >= 0 ? Math.max(0, roundBaseQuantity(stock - takenByOtherLines(line, lines))) : null;
  const limits = [getMaxSellQuantity(line), getMaxQuantityFromStock(line, free)].filter((limit) => limit !== null);
  return limits.length > 0 ? Math.min(...limits) : null;
}

/** The quantity that the line gets when this one is asked for; 0 removes or refuses it. */
export function normalizeCartQuantity(line: CartLine, requested: number, lines: Lines, ignoreStock = false): number {
  if (!Number.isFinite(requested)) return line.quantity;
  const rounded = roundBaseQuantity(requested);
  const wanted = line.is_fractional ? rounded : Math.ceil(rounded);
  const quantity = Math.min(wanted, getCartLineMaxQuantity(line, lines, ignoreStock) ?? wanted);
  return quantity < getMinSellQuantity(line) ? 0 : quantity;
}

/** Why the line can't be paid for. What its unit allows may have changed since it was rung up. */
export function unsellableReason(line: CartLine): string | null {
  if (line.unavailable_reason) return line.unavailable_reason;
  if (normalizeCartQuantity(line, line.quantity, [line], true) === line.quantity) return null;
  const rules = getSellRuleSummary(line);
  return line.is_fractional || Number.isInteger(line.quantity)
    ? `Change the quantity${rules ? `: ${rules}` : ''}`
    : 'Sold in whole units only: change the quantity';
}

export function overStockAddWarning(name: string, available: string | null | undefined, mode: SellingMode): string {
  const stock = available && available !== '0' ? `Only ${available} of ${name} in stock.` : `${name} has no stock.`;
  return `${stock} ${isStockAdvisory(mode) ? 'This deliver-later order can still be booked.' : 'Choose Deliver later at checkout to book it.'}`;
}

/** Each with its quantity, as "2 ctn of Milk". */
export function keptForOthersMessage(goods: readonly string[]): string {
  const isOne = goods.length === 1 && /^1 (\D+ )?of /.test(goods[0] ?? '');
  const [are, them] = isOne ? ['is', 'it'] : ['are', 'them'];
  return `${goods.join(', ')} ${are} kept for a customer who has paid for ${them}. Sell ${them} all the same?`;
}

/** `left` says how much of it there is: "6 bales · 4 pc". */
export function takeNowStockShortMessage(shortfalls: readonly { name: string; left?: string | null }[]): string {
  const some = shortfalls.flatMap(({ name, left }) => (left ? `${left} of ${name}` : []));
  const none = shortfalls.flatMap(({ name, left }) => (left ? [] : name));
  const facts = [
    some.length > 0 && `Only ${some.join(', ')} in stock.`,
    none.length === 1 && `${none[0]} is out of stock.`,
    none.length > 1 && `These items are out of stock: ${none.join(', ')}.`,
    shortfalls.length === 1
      ? 'Remove it or reduce the quantity, or choose Deliver later to book it and pack it when stock arrives.'
      : 'Remove them or reduce quantities, or choose Deliver later to book them and pack them when stock arrives.',
  ];
  return facts.filter(Boolean).join(' ');
}
