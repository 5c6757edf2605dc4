import type { StackEntry } from '../unit-stack';
import { isPositive } from './economics';
import { pluralUnitLabel } from './summaries';

/** The first thing that keeps a product's units from being saved, in words; null when nothing does. */
export function validateUomStackBeforeSave(
  stack: readonly StackEntry[],
  nameOf: (uomId: string) => string | undefined = () => undefined,
  baseUomId?: string | null,
): string | null {
  if (stack.length === 0) return 'Add at least one unit before saving.';
  const baseId = baseUomId?.trim();
  const isBase = (row: StackEntry) => (baseId ? row.uom_id === baseId : row.conversion_factor === 1);
  const problem = baseId
    ? baseProblem(stack, baseId, nameOf)
    : stack.filter(isBase).length !== 1 && 'Exactly one base unit with factor 1 is required.';
  if (problem) return problem;

  const unpriced = stack.find((row) => !isBase(row) && row.allow_selling && row.sell_price_cents == null);
  if (unpriced) {
    const name = nameOf(unpriced.uom_id) || 'Selected unit';
    return `${name} is sellable but has no explicit unit price. Set a sell price before saving.`;
  }
  const sold = stack.filter((row) => row.allow_selling);
  const atTill = sold.filter((row) => row.pos_enabled !== false);
  if (atTill.length > 0 && atTill.filter((row) => row.is_default_pos).length !== 1)
    return 'Choose exactly one POS default unit for the sellable POS-enabled units.';
  const online = sold.filter((row) => row.marketplace_enabled === true);
  if (online.length > 0 && online.filter((row) => row.is_default_marketplace).length !== 1)
    return 'Choose exactly one Marketplace default unit for the sellable marketplace-enabled units.';
  return null;
}

function baseProblem(
  stack: readonly StackEntry[],
  baseId: string,
  nameOf: (uomId: string) => string | undefined,
): string | null {
  const [base, ...more] = stack.filter((row) => row.uom_id === baseId);
  if (!base || more.length > 0) return 'Exactly one base unit is required.';
  if (base.conversion_factor !== 1) return 'The base unit must have a conversion factor of 1.';
  const wrong = stack.find(
    (row) => row !== base && (row.conversion_factor === 1 || !((row.conversion_factor ?? 0) > 0)),
  );
  if (!wrong) return null;
  const name = nameOf(wrong.uom_id) || 'A non-base unit';
  return `${name} has an invalid pack size. Only the base unit can contain exactly 1 base unit, and every unit must contain more than 0.`;
}

/**
 * Half a loaf that was typed as a pack of two: each sale would take two loaves off the stock. Where the outlet charges less
 * for one than the catalog does, a pack may cost less, too.
 */
export function cheapPackProblem(stack: readonly StackEntry[], outletCents = Number.POSITIVE_INFINITY): string | null {
  const sold = stack.filter((row) => row.allow_selling);
  // Who sells whole cartons and keeps the piece off the till needs no right price for it.
  const one = sold.find((row) => row.conversion_factor === 1 && row.pos_enabled !== false);
  const oneCents = Math.min(one?.sell_price_cents ?? 0, outletCents);
  const pack = sold.find(
    ({ conversion_factor: size, sell_price_cents: cents }) => (size ?? 0) >= 2 && isPositive(cents) && cents < oneCents,
  );
  if (!pack) return null;
  const held = `${pack.conversion_factor} ${pluralUnitLabel(one?.display_name ?? '')}`;
  return `One ${pack.display_name || 'pack'} can’t hold ${held} and cost less than one. Check its size and both prices.`;
}
