// No caller yet.

export function hasMultipleStoresInSameMerchant(
  stores: readonly { id: string; merchantId?: string | null }[],
  merchantId: string | null | undefined,
): boolean {
  const wanted = merchantId?.trim();
  if (!wanted) return false;
  const ids = stores.filter((store) => store.merchantId?.trim() === wanted).map(({ id }) => id.trim());
  // A set, so an outlet that is listed twice counts once; blank ids don't count at all.
  return new Set(ids.filter(Boolean)).size > 1;
}
