import { numberOr } from '@/lib/values/server-row';

/** Whole minor units, halves up; what is no number counts as 0. */
export const signedCents = (value: unknown): number => Math.round(numberOr(value, 0)) + 0;

/** The same for an amount that can't be below 0. */
export const wholeCents = (value: unknown): number => Math.max(0, signedCents(value));

export function sumCents<T>(items: readonly T[], centsOf: (item: T) => number): number {
  return items.reduce((sum, item) => sum + centsOf(item), 0);
}
