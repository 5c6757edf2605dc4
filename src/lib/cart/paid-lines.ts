import { roundBaseQuantity } from '@/lib/quantities/base';

export const CART_PAID_MESSAGE = 'This cart has been paid.';
export const CART_PAID_DETAIL =
  'It was sold in another tab, or just before a restart. The till is ready for the next sale.';

interface Counted {
  product_id: string;
  selected_uom_id?: string | null;
  quantity: number;
}

const goodsOf = ({ product_id, selected_uom_id }: Counted) => `${product_id}:${selected_uom_id ?? ''}`;

/** What is left of each line's quantity when the other lines, of the same goods in the same unit, are taken off it. */
export function quantitiesBeyond(lines: readonly Counted[], others: readonly Counted[]): number[] {
  return lines.map((line) => {
    const taken = others
      .filter((other) => goodsOf(other) === goodsOf(line))
      .reduce((sum, { quantity }) => sum + quantity, 0);
    return Math.max(0, roundBaseQuantity(line.quantity - taken));
  });
}

export const holdsMoreThan = (lines: readonly Counted[], others: readonly Counted[]): boolean =>
  quantitiesBeyond(lines, others).some((quantity) => quantity > 0);
