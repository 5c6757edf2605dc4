/*
 * Words product counts for display, with one clean-up behind both the digits and the choice of
 * singular.
 */
import { inGroups } from '@/lib/text/grouping';

/**
 * 2.9 becomes 2, -4 becomes 0, and NaN or Infinity becomes 0 instead of being printed.
 */
const whole = (count: number) => (Number.isFinite(count) ? Math.max(0, Math.trunc(count)) : 0);
const shown = (count: number) => inGroups(whole(count).toLocaleString());

/** Digits are grouped as the device does it. */
export function formatCatalogProductCount(count: number): string {
  return `${shown(count)} ${whole(count) === 1 ? 'product' : 'products'}`;
}

export const formatActiveHereCount = (count: number): string => `${shown(count)} active here`;

export const formatCatalogCountWithActive = (products: number, active: number): string =>
  `${formatCatalogProductCount(products)} · ${formatActiveHereCount(active)}`;
