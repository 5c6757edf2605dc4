import {
  formatSellQuantityValue,
  getMaxSellQuantity,
  getMinSellQuantity,
  parseSellQuantityInput,
  roundSellQuantity,
  sellQuantityErrorMessage,
} from '@/lib/cart/sell-quantity';
import { formatQuantity, type SellUnit } from '@/lib/cart/unit-quantity';
import { typedQuantity } from '@/lib/quantities/typed';

export const quickAddLabel = (amount: number): string => `+${formatQuantity(amount)}`;

/** Adds a chip's amount within the unit's rules and the stock; the notice says what held it back. */
export function applyQuickAdd(unit: SellUnit | null, current: number, amount: number, limit: number | null) {
  const min = getMinSellQuantity(unit);
  const max = getMaxSellQuantity(unit) ?? Number.POSITIVE_INFINITY;
  const cap = Math.min(max, limit ?? max);
  const target = Math.max(min, Math.round((current + amount) * 100) / 100);
  const quantity = cap < min ? current : Math.min(target, cap);
  const capText = formatSellQuantityValue(cap);
  const held = cap === max ? `At most ${capText}.` : `Only ${capText} in stock.`;
  return { value: formatSellQuantityValue(quantity), quantity, notice: target <= cap ? null : held };
}

export interface QuantityRefusal {
  title: string;
  message: string;
  /** The field goes back to the last text that could be read. */
  reverts?: boolean;
}

/**
 * The line's quantity that a typed text asks for, on top of what it already has; or why it can't be had. 0 takes the line
 * away.
 */
export function judgeTypedQuantity(
  text: string,
  line: {
    name: string;
    unit: SellUnit | null;
    stockMax: number | null;
    already?: number;
    maySetLimits?: boolean;
    ownText?: string;
  },
): number | QuantityRefusal {
  const { name, unit, stockMax, already = 0 } = line;
  if ((typedQuantity(text) ?? (text.trim() ? 1 : 0)) === 0) return already;
  const parsed = parseSellQuantityInput(text, unit, line.ownText);
  if (!parsed.ok) {
    const reverts = parsed.error === 'whole_only';
    return {
      title: reverts ? 'Whole units only' : 'Invalid quantity',
      message: sellQuantityErrorMessage(parsed.error),
      reverts,
    };
  }
  const quantity = roundSellQuantity(already + parsed.quantity);
  const min = getMinSellQuantity(unit);
  const max = getMaxSellQuantity(unit);
  const wayOn = line.maySetLimits ? ' You can change this in the product’s “Units & selling”.' : '';
  if (quantity < min)
    return { title: 'Quantity too low', message: `Minimum quantity is ${formatSellQuantityValue(min)}.${wayOn}` };
  if (max !== null && quantity > max)
    return { title: 'Quantity too high', message: `Maximum quantity is ${formatSellQuantityValue(max)}.${wayOn}` };
  if (stockMax === null || quantity <= stockMax) return quantity;
  return stockMax <= 0
    ? { title: 'Out of stock', message: `${name} is out of stock.` }
    : { title: 'Quantity too high', message: `Only ${formatSellQuantityValue(stockMax)} available.` };
}
