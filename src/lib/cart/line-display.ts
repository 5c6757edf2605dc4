import type { CartLine } from './records';

/** The price that an agreed one replaced; null when there is nothing to strike through. */
export function cartLineStruckOriginalCents(line: CartLine): number | null {
  const prior = line.price_source === 'agreed' ? Math.round(line.prior_unit_price_cents ?? Number.NaN) : Number.NaN;
  return Number.isFinite(prior) && prior !== Math.round(line.price_cents) ? prior : null;
}
