import { useRouter } from 'expo-router';
import { Platform, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useCartOfOpenOutlet } from '@/components/cart/use-cart-of-open-outlet';
import { RegisterSaleModals, useRegisterSaleFlow, useSaleShortcuts } from '@/components/checkout';
import { useLocalData } from '@/components/data';
import { Banner } from '@/components/kit';
import { useShortcut } from '@/components/shortcuts';
import { ScreenHeader } from '@/components/workspace/ScreenHeader';
import { shouldSplitTillPatternC } from '@/lib/cart/till-layout';
import { canOpenFieldRegister, shouldScopeRegisterToVanInventory } from '@/lib/field/field-selling';
import { loadWorkspaceJobRole } from '@/services/session/landing';
import { useAuthStore } from '@/stores/auth-store';
import { useCartStore } from '@/stores/cart';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { useAppSettingsStore } from '@/theme/app-settings-store';
import { CartSidebar } from './cart/CartSidebar';
import { StoreFloatingCartBar } from './cart/StoreFloatingCartBar';
import type { RegisterScope } from './catalog/read-catalog';
import { ProductPane } from './ProductPane';

/** The register. A sales rep gets it only inside a visit. */
export function POSScreen() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const userId = useAuthStore((auth) => auth.user?.id ?? null);
  const isFieldWorkspace = useWorkspaceModeStore((workspace) => workspace.mode === 'field');
  const visit = useCartStore((cart) => cart.activeVisit);
  const role = useLocalData(storeId && `${storeId}:${userId}`, ['store_members'], () =>
    loadWorkspaceJobRole({ storeId, userId }),
  );

  if (!storeId) return null;
  if (!canOpenFieldRegister({ isFieldWorkspace, memberRole: role.data, ...visit })) return <VisitRequired />;
  const isVan = shouldScopeRegisterToVanInventory({ isFieldWorkspace, visitId: visit?.visitId });
  return <Register storeId={storeId} userId={userId} isVan={isVan} />;
}

function Register({ storeId, userId, isVan }: RegisterScope) {
  useCartOfOpenOutlet();
  const sale = useRegisterSaleFlow();
  const router = useRouter();
  useSaleShortcuts(sale);
  useShortcut('openCart', () => router.push('/cart'), { enabled: sale.transactionItems.length > 0 });
  const { width } = useWindowDimensions();
  const forceMobileMode = useAppSettingsStore((settings) => settings.forceMobileMode);
  const isSplit = shouldSplitTillPatternC({ isWeb: Platform.OS === 'web', forceMobileMode, width });
  return (
    <View style={styles.screen}>
      <ProductPane
        key={`${storeId}:${userId}:${isVan}`}
        storeId={storeId}
        userId={userId}
        isVan={isVan}
        currencyCode={sale.currencyCode}
        blockMessage={sale.salesBlocked ? sale.salesBlockMessage : null}
        isCovered={sale.isSheetOpen}
      />
      {isSplit ? <CartSidebar sale={sale} /> : <StoreFloatingCartBar currencyCode={sale.currencyCode} />}
      {/* A tablet that is turned during a payment keeps its sheet. */}
      {isSplit || sale.isSheetOpen ? <RegisterSaleModals sale={sale} /> : null}
    </View>
  );
}

function VisitRequired() {
  return (
    <View>
      <ScreenHeader title="Till" />
      <Banner title="Sales reps sell during a customer visit" style={styles.notice}>
        No visit is open, so the till stays closed. To sell at the counter, ask a manager for a cashier’s job.
      </Banner>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, flexDirection: 'row' },
  notice: { marginHorizontal: 16, maxWidth: 560 },
});
