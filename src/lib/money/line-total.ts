import { payableCents } from './index';

/**
 * Price times quantity in money that there is, halves up: 1.25 kg at 750 francs are 938. Quantities have four places, so the
 * product is taken in whole numbers: 0.29 at 50 is 15, where floating point sees 14.4999.
 */
export const lineTotalCents = (
  unitPriceCents: number,
  quantity: number,
  currencyCode: string | null | undefined,
): number => payableCents((unitPriceCents * Math.round(quantity * 10_000)) / 10_000, currencyCode);
