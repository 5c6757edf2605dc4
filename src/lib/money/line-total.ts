/**
 * Price times quantity in whole minor units, halves up. Quantities have four places, so the product is taken in whole
 * numbers: 0.29 at 50 is 15, where floating point sees 14.4999.
 */
export const lineTotalCents = (unitPriceCents: number, quantity: number): number =>
  Math.round((unitPriceCents * Math.round(quantity * 10_000)) / 10_000);
