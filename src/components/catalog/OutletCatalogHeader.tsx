/*
 * Shows an outlet's catalog header as one line of text, read from the local database and tied to
 * the 'stores' table.
 */
import { AppText } from '@/components/base/Text';
import { useLocalData } from '@/components/data';
import { readOutletCatalogHeader } from '@/services/catalog/catalog-header';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';

/** Null until it is known. */
export function useOutletCatalogHeader(storeId?: string | null): string | null {
  const openStoreId = useAuthStore((auth) => auth.selectedStore?.id);
  // The outlet asked for comes before the open one, and an empty id counts as none. With neither,
  // the key is null.
  const outletId = storeId || openStoreId || null;
  return useLocalData(outletId, ['stores'], () => readOutletCatalogHeader(outletId ?? '')).data ?? null;
}

export function OutletCatalogHeader({ storeId }: { storeId?: string | null }) {
  const colors = useThemeColor();
  const text = useOutletCatalogHeader(storeId);
  // Takes no room while the text is unknown or empty.
  if (!text) return null;
  return (
    <AppText variant="sm" weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
      {text}
    </AppText>
  );
}
