const whole = (count: number) => (Number.isFinite(count) ? Math.max(0, Math.trunc(count)) : 0);

/** Digits are grouped as the device does it. */
export function formatCatalogProductCount(count: number): string {
  const products = whole(count);
  return `${products.toLocaleString()} ${products === 1 ? 'product' : 'products'}`;
}

export const formatActiveHereCount = (count: number): string => `${whole(count).toLocaleString()} active here`;

export const formatCatalogCountWithActive = (products: number, active: number): string =>
  `${formatCatalogProductCount(products)} · ${formatActiveHereCount(active)}`;
