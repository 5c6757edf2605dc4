import { stableUuidFromSeed } from '@/lib/ids/stable-ids';
import { roundBaseQuantity } from '@/lib/quantities/base';
import { applyQuantityToCartLine } from './line-pricing';
import type { CartLine } from './records';

export const CART_PAID_MESSAGE = 'This cart has been paid.';
const CART_PAID_DETAIL = 'It was sold in another tab, or just before a restart. The till is ready for the next sale.';

export interface CountedGoods {
  product_id: string;
  selected_uom_id?: string | null;
  quantity: number;
}

const goodsOf = ({ product_id, selected_uom_id }: CountedGoods) => `${product_id}:${selected_uom_id ?? ''}`;

/** What is left of each line's quantity when the other lines, of the same goods in the same unit, are taken off it. */
export function quantitiesBeyond(lines: readonly CountedGoods[], others: readonly CountedGoods[]): number[] {
  return lines.map((line) => {
    const taken = others
      .filter((other) => goodsOf(other) === goodsOf(line))
      .reduce((sum, { quantity }) => sum + quantity, 0);
    return Math.max(0, roundBaseQuantity(line.quantity - taken));
  });
}

export const holdsMoreThan = (lines: readonly CountedGoods[], others: readonly CountedGoods[]): boolean =>
  quantitiesBeyond(lines, others).some((quantity) => quantity > 0);

export interface SaleGoods {
  items: CartLine[];
  mark: string | null;
}

export interface CartCopy extends SaleGoods {
  changedAt: number;
}

/** What was paid of a cart. No goods is all of them. */
export interface PaidCart {
  goods: readonly CountedGoods[] | null;
  /** The last change of the cart, where all of it was paid. */
  changedAt?: number;
}

/**
 * What a payment takes out of its cart. An earlier state, which a crash brought back, holds what the customer put back before
 * paying, and goes whole, unless the payment was for other goods.
 */
export function paidGoodsOf({ items, changedAt }: CartCopy, paid: PaidCart): PaidCart['goods'] {
  const isEarlier = changedAt <= (paid.changedAt ?? -1);
  const left = quantitiesBeyond(items, paid.goods ?? []);
  const sharesGoods = items.some(({ quantity }, index) => left[index] !== quantity);
  return isEarlier && sharesGoods ? null : paid.goods;
}

/** It follows from the sale's own, so that the rest, too, is sold once by however many tabs show it. */
export const restMark = (mark: string): string => stableUuidFromSeed(`rest of ${mark}`);

/** What a sale still holds once these goods are paid; null is all of them. */
export function unpaidRest({ items, mark }: SaleGoods, paid: readonly CountedGoods[] | null): SaleGoods {
  const left = paid && quantitiesBeyond(items, paid);
  const rest = items.flatMap((line, index) => {
    const quantity = left?.[index] ?? 0;
    if (quantity === line.quantity) return line;
    return quantity > 0 ? applyQuantityToCartLine(line, quantity) : [];
  });
  return { items: rest, mark: mark && rest.length > 0 ? restMark(mark) : null };
}

const goodsText = (lines: readonly Pick<CartLine, 'quantity' | 'name'>[]): string =>
  lines.map(({ quantity, name }) => `${quantity} × ${name}`).join(', ');

/** Null unless some of the goods were paid, and some weren't. */
export function partPaidText(before: SaleGoods, rest: SaleGoods): string | null {
  const taken = quantitiesBeyond(before.items, rest.items);
  const paid = before.items.flatMap(({ name }, index) => {
    const quantity = taken[index] ?? 0;
    return quantity > 0 ? { name, quantity } : [];
  });
  return paid.length > 0 && rest.items.length > 0
    ? `Paid: ${goodsText(paid)}. Still to be paid: ${goodsText(rest.items)}.`
    : null;
}

export const paidCartNotice = (partPaid: string | null, more?: string) => ({
  title: partPaid ? 'Part of this cart is paid' : CART_PAID_MESSAGE,
  message: [partPaid ?? (more ? null : CART_PAID_DETAIL), more].filter(Boolean).join(' '),
});
