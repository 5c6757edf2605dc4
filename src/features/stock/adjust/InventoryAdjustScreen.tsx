/*
 * Decides whether the stock of the product named in the route can be adjusted, and opens the form
 * for it. The store, the product id and the rights have to be known first, and the product is then
 * read from the device. Until then a spinner is shown, and if something is lacking a page says
 * what. Somebody without the right also gets an alert that leads back.
 */
import { useEffect } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useIsInFront, useLocalData } from '@/components/data';
import { EmptyState, FormScreenLayout } from '@/components/kit';
import { safeGoBack } from '@/components/navigation/safe-back';
import { showInfo } from '@/components/overlays/alerts';
import { Note } from '@/components/payments/Note';
import { useRouteText } from '@/components/stock/use-route-text';
import { INVENTORY_ROUTE } from '@/lib/stock/inventory-paths';
import { ADJUSTABLE_PRODUCT_TABLES, loadAdjustableProduct } from '@/services/stock/adjustable-product';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { StockAdjustmentForm } from './StockAdjustmentForm';
import { useFloorGuidance } from './use-floor-guidance';

/**
 * One of these rights is enough to open the form. What can be done in it is narrowed further by
 * the transfer and count rights passed along below.
 */
const ADJUSTING = [
  ['products', 'create'],
  ['products', 'update'],
  ['products', 'delete'],
  ['inventory', 'adjust'],
] as const;

const goBack = () => safeGoBack({ fallback: INVENTORY_ROUTE });

export function InventoryAdjustScreen() {
  const colors = useThemeColor();
  const productId = useRouteText('productId');
  // Any other intent, or none, means an ordinary adjustment.
  const isOpening = useRouteText('intent') === 'opening';
  const storeId = useAuthStore((auth) => auth.selectedStore?.id);
  const isSignedIn = useAuthStore((auth) => auth.isAuthenticated && auth.user !== null);
  const isInFront = useIsInFront();
  const { can, canAny, loading } = usePermission(storeId);
  // Stays false while rights are loading, so nobody is turned away before they are known.
  const isReadOnly = !loading && !canAny(ADJUSTING);
  // Null when the store or the product is missing, as there is then nothing to read.
  const key = storeId && productId ? `adjust:${storeId}:${productId}` : null;
  const read = useLocalData(key, ADJUSTABLE_PRODUCT_TABLES, () =>
    loadAdjustableProduct(storeId ?? '', productId ?? ''),
  );
  const guidance = useFloorGuidance({
    ...{ storeId, productId, isOpening, mayRead: can('inventory', 'read') },
    stack: read.data?.stack,
  });

  // Behind the lock nobody has any right, and the alert would greet whoever unlocks.
  const isRefused = isReadOnly && isSignedIn && isInFront && Boolean(storeId);
  // Depends on the refusal alone, so the alert comes once each time it begins and not on every
  // render. Closing the alert goes back.
  useEffect(() => {
    if (isRefused) showInfo('Read-only access', 'You do not have permission to adjust stock at this outlet.', goBack);
  }, [isRefused]);

  // Without a key no reading will finish, so its status is left out. Waiting for it could hide the
  // message about the missing product or store.
  const isLoading = loading || (key !== null && read.status === 'loading');
  // The key of the form holds the intent as well as the product. Going from adjusting to opening
  // stock therefore starts a new form, with its own starting mode and empty fields.
  if (!isLoading && !isReadOnly && read.data) {
    return (
      <StockAdjustmentForm
        key={`${key}:${isOpening}`}
        {...read.data}
        intent={isOpening ? 'opening' : 'adjust'}
        guidanceText={guidance}
        canTransfer={can('inventory', 'transfer') || can('warehouse', 'transfer_out')}
        canCount={can('inventory', 'count')}
        onClose={goBack}
      />
    );
  }

  // Called only once loading is over. The order matters: a missing right is named first, and a
  // missing product or store before the result of a reading that never began.
  const whyNot = () => {
    if (isReadOnly) return 'You do not have permission to adjust stock.';
    if (!productId) return 'No product selected.';
    if (!storeId) return 'No store selected.';
    return read.status === 'failed' ? 'Could not load product for adjustment.' : 'Product not found in this store.';
  };
  return (
    <FormScreenLayout title={isOpening ? 'Opening stock' : 'Adjust stock'} onBack={goBack}>
      {isLoading ? (
        <View style={styles.waiting}>
          <ActivityIndicator color={colors.primary} accessibilityLabel="Loading" />
          <Note>{isOpening ? 'Opening stock…' : 'Opening Adjust Stock…'}</Note>
        </View>
      ) : (
        <EmptyState icon="cube-outline" title={whyNot()} actionLabel="Back to Inventory" onAction={goBack} />
      )}
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({ waiting: { alignItems: 'center', gap: 12, padding: 24 } });
