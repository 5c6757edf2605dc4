/** Where the money story of one sale is told. */
export function orderTimelineHref(saleId: string, storeId?: string | null): string {
  const [sale, outlet] = [saleId.trim(), storeId?.trim()];
  if (!sale) return '/(tabs)/home';
  return `/timeline/${encodeURIComponent(sale)}${outlet ? `?storeId=${encodeURIComponent(outlet)}` : ''}`;
}
