import { router } from 'expo-router';
import { lazy, Suspense, useDeferredValue, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { usePermission } from '@/components/access/use-permission';
import { AppText } from '@/components/base/Text';
import { TillDayBar } from '@/components/cash-up/CashierDayBar';
import { EmptyState } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { TAB_SCREEN_LIST_PADDING_BOTTOM, useShowsFloatingTabBar } from '@/components/navigation/tab-bar-clearance';
import { showWarningToast } from '@/components/overlays/toast';
import { TillFiscalOutletBanner } from '@/components/receipts/TillFiscalOutletBanner';
import { useScan } from '@/components/shortcuts';
import { NO_SELLING_JOB } from '@/lib/access/may-sell';
import { isSaleInFront } from '@/lib/cart/mid-sale';
import { tillProductColumns } from '@/lib/cart/till-layout';
import { articlesBySku, severalHaveCode } from '@/lib/catalog/product-search';
import { FIELD_STOCK_EMPTY_CATALOG_TITLE, FIELD_STOCK_EMPTY_MESSAGE } from '@/lib/field/field-selling';
import { articleNumber } from '@/lib/intake/library';
import { announce } from '@/platform/screen/announce';
import { closeOpenModals } from '@/platform/screen/modal-dismiss';
import { isTillPaymentProcessing, tillResumed } from '@/services/sales/till/till-session';
import { useCartStore } from '@/stores/cart/cart-store';
import { getObservedPathname } from '@/stores/navigation';
import { useThemeColor } from '@/theme/theme-store';
import { cartNews } from './cart/cart-news';
import type { RegisterScope } from './catalog/read-catalog';
import { ALL_CATEGORIES, filterProducts, similarProducts } from './catalog/register-product';
import { useLiveCatalog } from './catalog/use-live-catalog';
import { CategoryChips } from './chrome/CategoryChips';
import { ModeBanner } from './chrome/ModeBanner';
import { NoSellingNotice } from './chrome/NoSellingNotice';
import { OwnProductsNotice } from './chrome/OwnProductsNotice';
import { PrinterAttentionBanner } from './chrome/PrinterAttentionBanner';
import { RegisterHeader } from './chrome/RegisterHeader';
import { StorefrontSellingFromLine } from './chrome/StorefrontSellingFromLine';
import type { ScanOutcome } from './scanner/BarcodeScannerModal';
import { SellDialogs } from './selling/SellDialogs';
import { createSellActions, type SellDialog, upToDate } from './selling/sell-actions';
import { takeTypedQuantity } from './selling/typed-quantity';
import { ProductGrid } from './tiles/ProductGrid';

const loadScanner = async () => ({ default: (await import('./scanner/BarcodeScannerModal')).BarcodeScannerModal });
const BarcodeScannerModal = lazy(loadScanner);

interface ProductPaneProps extends RegisterScope {
  currencyCode: string;
  /** Set while nothing may be sold. */
  blockMessage: string | null;
  /** A sheet of the sale stands over the register. */
  isCovered: boolean;
  /** It stands beside the products. */
  isCartInSight: boolean;
}

/** Finding products and ringing them up. It doesn't follow the cart: a tap draws its tile and nothing else here. */
export function ProductPane({ currencyCode, blockMessage, isCovered, isCartInSight, ...scope }: ProductPaneProps) {
  const { storeId, userId, isVan, takesOrder } = scope;
  const { height } = useWindowDimensions();
  const hasFloatingBar = useShowsFloatingTabBar();
  const catalog = useLiveCatalog(scope);
  const { status, products, categories } = useStore(catalog.state);
  const [columns, setColumns] = useState(0);
  const [search, setSearch] = useState('');
  const [chosenCategory, setCategory] = useState(ALL_CATEGORIES);
  const [dialog, setDialog] = useState<SellDialog | null>(null);
  const [isScanning, setIsScanning] = useState(false);

  // A counter's scanner types a dozen digits in a moment: the field keeps up, and the grid follows when it can.
  const query = useDeferredValue(search);
  const category = categories.includes(chosenCategory) ? chosenCategory : ALL_CATEGORIES;
  const found = filterProducts(products, query, category);
  const similar = found.length > 0 || category !== ALL_CATEGORIES ? [] : similarProducts(products, query);
  const shown = found.length > 0 ? found : similar;
  const isNarrowed = query.trim() !== '' || category !== ALL_CATEGORIES;
  const isWaiting = status === 'loading' || (status === 'partial' && isNarrowed);
  const showsScanner = isScanning && status === 'ready';

  useEffect(
    () =>
      useCartStore.subscribe((now, before) => {
        // The next customer looks for something else.
        if (before.mark !== null && before.mark !== now.mark) setSearch('');
        const news = cartNews(before, now);
        if (news) announce(news);
      }),
    [],
  );
  const findsNothing = !isWaiting && query.trim() !== '' && shown.length === 0;
  useEffect(() => {
    if (findsNothing) announce('Nothing found');
  }, [findsNothing]);

  const actions = createSellActions(blockMessage, setDialog);
  const actionsRef = useRef(actions);
  useLayoutEffect(() => {
    actionsRef.current = actions;
  });

  const isOfSeveral = (code: string) => articlesBySku(catalog.state.getState().products, code.trim()).length > 1;
  const notFound = (code: string) =>
    isOfSeveral(code) ? severalHaveCode(code) : `No product has the code ${code.trim()}.`;

  function scan(code: string): ScanOutcome {
    const product = catalog.byCode(code);
    if (!product) return { isAdded: false, message: notFound(code) };
    const isAdded = actionsRef.current.scan(product);
    return { isAdded, message: isAdded ? `Added ${product.name}` : `${product.name} was not added.` };
  }

  /**
   * Leaves the field unless there is still something to choose from. A code that finds nothing leaves it too, or the next
   * scan would be typed on to its end.
   */
  async function submitSearch(text: string, { isScanned = false, leaveField = () => {} } = {}): Promise<void> {
    if (!text.trim()) return leaveField();
    setSearch('');
    await tillResumed();
    // What is scanned while the products still load is rung up as soon as they are there.
    if (status !== 'ready' && !(await catalog.whenWhole())) return leaveField();
    const isCode = catalog.byCode(text) !== undefined;
    const { products: all } = catalog.state.getState();
    const [only, ...others] = isCode ? [] : filterProducts(all, text, ALL_CATEGORIES);
    const isSimilar = !isCode && !isScanned && !only && similarProducts(all, text).length > 0;
    // Digits and long codes come from a scanner, which mustn't ring up whatever has them in its name. Whoever goes by its
    // beep is told.
    const isLongCode = articleNumber(text) !== text;
    const isUnknownCode = isScanned || !/\D/.test(text.trim()) || isLongCode || isOfSeveral(text);
    if (isSimilar || (only && (others.length > 0 || isUnknownCode))) {
      setSearch((typedSince) => typedSince || text);
      if (isSimilar || isUnknownCode) showWarningToast(notFound(text));
      return;
    }
    // First: a dialog gives the focus back to where it was.
    leaveField();
    if (only) return actionsRef.current.tap(only);
    const { message } = scan(text);
    if (!isCode) showWarningToast(message);
  }

  useScan(
    async (code) => {
      if (isTillPaymentProcessing()) return showWarningToast(`Money is being taken. Scan ${code} again afterwards.`);
      takeTypedQuantity();
      if (!(await closeOpenModals())) return showWarningToast(`${code} was not added. Close what is open first.`);
      // What has closed may have led away from the sale, as a receipt on a visit does.
      if (!isSaleInFront(getObservedPathname())) return showWarningToast(`${code} was not added.`);
      // A cart's page may stand before a register that was never in front.
      catalog.setInFront(true);
      await submitSearch(code, { isScanned: true });
    },
    { when: () => isSaleInFront(getObservedPathname()), overDialogs: true },
  );

  return (
    <View
      style={styles.pane}
      onLayout={({ nativeEvent: { layout } }) => {
        // A screen behind another has no width, and its grid is to stay as it is.
        if (layout.width > 0) setColumns(tillProductColumns(layout.width));
      }}
    >
      <RegisterHeader
        search={search}
        onSearch={setSearch}
        onSubmit={(text, leaveField) => submitSearch(text, { leaveField })}
        onScan={() => setIsScanning(true)}
        takesKeys={!isCovered && !dialog && !showsScanner}
        currencyCode={currencyCode}
      />
      <TillDayBar storeId={storeId} />
      <ModeBanner isCartInSight={isCartInSight} />
      {blockMessage === NO_SELLING_JOB ? <NoSellingNotice /> : null}
      {isVan || products.length === 0 ? null : <OwnProductsNotice storeId={storeId} />}
      <PrinterAttentionBanner isCovered={isCovered} />
      <TillFiscalOutletBanner mayMove={isCovered} style={styles.fiscal} />
      <StorefrontSellingFromLine storeId={storeId} userId={userId} />
      <CategoryChips categories={categories} selected={category} onSelect={setCategory} />
      {similar.length > 0 && !isWaiting ? (
        <Hint aria-live="polite" style={styles.similar}>
          Nothing has this name. These are similar names:
        </Hint>
      ) : null}
      {status === 'failed' ? (
        <EmptyState
          icon="alert-circle-outline"
          title="Failed to load products"
          actionLabel="Try again"
          onAction={() => catalog.retry()}
        />
      ) : isWaiting || columns === 0 ? (
        <LoadingProducts />
      ) : (
        <ProductGrid
          products={shown}
          query={`${category}\n${query}`}
          columns={columns}
          height={height}
          currencyCode={currencyCode}
          isVan={isVan}
          endRoom={hasFloatingBar ? TAB_SCREEN_LIST_PADDING_BOTTOM : 96}
          actionsRef={actionsRef}
          empty={
            <NoProducts
              isVan={isVan && !takesOrder}
              isSearching={query.trim() !== ''}
              onWiden={category === ALL_CATEGORIES ? undefined : () => setCategory(ALL_CATEGORIES)}
            />
          }
        />
      )}
      {dialog ? (
        <SellDialogs
          dialog={upToDate(dialog, products)}
          actions={actions}
          currencyCode={currencyCode}
          onChange={setDialog}
        />
      ) : null}
      {showsScanner ? (
        <Suspense>
          <BarcodeScannerModal currencyCode={currencyCode} onScan={scan} onClose={() => setIsScanning(false)} />
        </Suspense>
      ) : null}
    </View>
  );
}

function LoadingProducts() {
  const colors = useThemeColor();
  return (
    <View style={styles.loading}>
      <ActivityIndicator aria-hidden size="large" color={colors.primary} />
      <AppText style={{ color: colors.neutral }}>Loading products...</AppText>
    </View>
  );
}

function NoProducts({ isVan, isSearching, onWiden }: { isVan: boolean; isSearching: boolean; onWiden?: () => void }) {
  const mayAdd = usePermission().can('products', 'create');
  if (isVan && !isSearching) {
    return (
      <EmptyState icon="cube-outline" title={FIELD_STOCK_EMPTY_CATALOG_TITLE} description={FIELD_STOCK_EMPTY_MESSAGE} />
    );
  }
  const widen = { actionLabel: 'Search all categories', onAction: onWiden };
  const add = { actionLabel: 'Go to Products', onAction: () => router.navigate('/(tabs)/products') };
  return (
    <EmptyState
      icon="cube-outline"
      title="No Products Found"
      description={
        isSearching ? 'Try adjusting your search query or scan a barcode' : 'Add products to your store to get started'
      }
      {...(mayAdd && !isSearching && !onWiden ? add : widen)}
    />
  );
}

const styles = StyleSheet.create({
  pane: { flex: 1, minWidth: 0 },
  fiscal: { marginHorizontal: 16, marginTop: 8 },
  similar: { paddingHorizontal: 16, paddingTop: 8, paddingBottom: 4 },
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12 },
});
