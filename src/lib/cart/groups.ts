/*
 * Gathers cart lines under their products and works out the labels and totals shown for them.
 * Lines of one product in different units stay separate lines within a group. A group's total is
 * the sum of its line totals, each worked out by itself.
 */
import { lineTotalCents } from '@/lib/money/line-total';
import { addBaseQuantities } from '@/lib/quantities/base';
import { groupBy } from '@/lib/values/group-by';
import type { CartLine } from './records';

/** A product's lines, one for each unit in which it was rung up. */
export interface CartGroup {
  key: string;
  productId: string;
  name: string;
  imageUrl: string | null;
  lines: CartLine[];
}

export function groupCartItemsByProduct(lines: readonly CartLine[]): CartGroup[] {
  // A line without a product id is keyed by its own id, so such lines don't all fall into one
  // group.
  return [...groupBy(lines, (line) => line.product_id || line.id)].map(([productId, own]) => ({
    key: productId,
    productId,
    name: own[0]?.name ?? '',
    imageUrl: own.find((line) => line.image_url)?.image_url ?? null,
    lines: own,
  }));
}

export const getCartLineUnitLabel = (line: CartLine): string | null =>
  line.selected_uom_label?.trim() || line.selected_uom_abbreviation?.trim() || line.selected_uom_name?.trim() || null;

export const cartLineTotalCents = (line: CartLine, currencyCode: string): number =>
  lineTotalCents(line.price_cents, line.quantity, currencyCode);

export const cartGroupTotalCents = ({ lines }: Pick<CartGroup, 'lines'>, currencyCode: string): number =>
  lines.reduce((sum, line) => sum + cartLineTotalCents(line, currencyCode), 0);

/** Quantities added up whatever their units, fractions included. */
export function cartItemCountLabel(lines: readonly CartLine[]): string {
  // Half a kilo and another half add up to 1 and read "1 item"; 2.5 reads "2.5 items".
  const count = addBaseQuantities(lines.map((line) => line.quantity));
  return count === 1 ? '1 item' : `${count} items`;
}

/** On a visit the customer stays. */
export const clearCartConfirmMessage = (hasVisit: boolean): string =>
  hasVisit ? 'Remove all items?' : 'Remove all items and the customer?';
