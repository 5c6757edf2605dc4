/** A product is open either at an outlet, from this device's tables, or as the master of a catalog, from the server. */
export type ProductContext =
  | { kind: 'store'; storeId: string; merchantId: string | null }
  | { kind: 'catalog'; merchantId: string; catalogId: string | null };

/** A route parameter as trimmed text; of one that is given several times, the first. */
export function routeText(value: unknown): string {
  const first: unknown = Array.isArray(value) ? value[0] : value;
  return typeof first === 'string' ? first.trim() : '';
}

export function parseProductContext(
  params: { mode?: unknown; merchantId?: unknown; catalogId?: unknown },
  store: { id: string; merchant_id?: string | null } | null,
): ProductContext | null {
  const mode = routeText(params.mode);
  const merchantId = routeText(params.merchantId);
  if ((mode === 'master' || mode === 'catalog') && merchantId) {
    return { kind: 'catalog', merchantId, catalogId: routeText(params.catalogId) || null };
  }
  return store && { kind: 'store', storeId: store.id, merchantId: store.merchant_id || merchantId || null };
}
