import { useRouter } from 'expo-router';
import { Platform, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useCartOfOpenOutlet } from '@/components/cart/use-cart-of-open-outlet';
import { RegisterSaleModals, useRegisterSaleFlow, useSaleShortcuts } from '@/components/checkout';
import { useLocalData } from '@/components/data';
import { backToStop } from '@/components/field';
import { useTabScreenHeight } from '@/components/navigation/tab-bar-clearance';
import { useShortcut } from '@/components/shortcuts';
import { shouldSplitTillPatternC } from '@/lib/cart/till-layout';
import { canOpenFieldRegister, shouldScopeRegisterToVanInventory } from '@/lib/field/field-selling';
import { loadWorkspaceJobRole } from '@/services/session/landing';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { CategoryPrompt } from './CategoryPrompt';
import { CartSidebar } from './cart/CartSidebar';
import { StoreFloatingCartBar } from './cart/StoreFloatingCartBar';
import type { RegisterScope } from './catalog/read-catalog';
import { ProductPane } from './ProductPane';
import { useFieldRegisterGuard } from './use-field-register-guard';

/** The register. A sales rep gets it only inside a visit. */
export function POSScreen() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const userId = useAuthStore((auth) => auth.user?.id ?? null);
  const isFieldWorkspace = useWorkspaceModeStore((workspace) => workspace.mode === 'field');
  const visit = useCartStore((cart) => cart.activeVisit);
  const role = useLocalData(storeId && `${storeId}:${userId}`, ['store_members'], () =>
    loadWorkspaceJobRole({ storeId, userId }),
  );

  const isOpen = canOpenFieldRegister({ isFieldWorkspace, memberRole: role.data, ...visit });
  useFieldRegisterGuard(storeId === null || role.status === 'loading' ? null : !isOpen);

  if (!storeId || !isOpen) return null;
  const isVan = shouldScopeRegisterToVanInventory({ isFieldWorkspace, visitId: visit?.visitId });
  const takesOrder = isVan && visit?.hubAction === 'take_order';
  return <Register storeId={storeId} userId={userId} isVan={isVan} takesOrder={takesOrder} />;
}

function Register(scope: RegisterScope) {
  const { storeId, userId, isVan, takesOrder } = scope;
  useCartOfOpenOutlet();
  const sale = useRegisterSaleFlow({ onSaleClosed: backToStop });
  const router = useRouter();
  useSaleShortcuts(sale);
  useShortcut('openCart', () => router.push('/cart'), { enabled: sale.transactionItems.length > 0 });
  const { width } = useWindowDimensions();
  const forceMobileMode = useAppSettingsStore((settings) => settings.forceMobileMode);
  const isSplit = shouldSplitTillPatternC({
    isWeb: Platform.OS === 'web',
    forceMobileMode,
    width,
    height: useTabScreenHeight(),
  });
  return (
    <View style={styles.screen}>
      <ProductPane
        key={`${storeId}:${userId}:${isVan}:${takesOrder}`}
        {...scope}
        currencyCode={sale.currencyCode}
        blockMessage={sale.salesBlocked ? sale.salesBlockMessage : null}
        isCovered={sale.isSheetOpen}
        isCartInSight={isSplit}
      />
      <CategoryPrompt storeId={storeId} isSelling={sale.transactionItems.length > 0 || sale.isSheetOpen} />
      {isSplit ? <CartSidebar sale={sale} /> : <StoreFloatingCartBar currencyCode={sale.currencyCode} />}
      {/* A tablet that is turned during a payment keeps its sheet. */}
      {isSplit || sale.isSheetOpen ? <RegisterSaleModals sale={sale} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1, flexDirection: 'row' } });
