/*
 * Shows a store's products with search, filters, counts and the actions the user may take. The
 * outer component checks the context and the permission, and only then mounts the inner one, which
 * reads the list for that store. Search and filters live in the list's hook; the controls write to
 * them and the table draws the rows that come back. What an empty list says depends on whether it
 * was narrowed and, if not, on whether the catalog already has products.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { CategorySetupBanner } from '@/components/catalog/CategorySetupPrompt';
import { OutletCatalogHeader } from '@/components/catalog/OutletCatalogHeader';
import { useProductContext } from '@/components/catalog/use-product-context';
import { useLocalData, useServerData } from '@/components/data';
import { Banner, Button, EmptyState, FilterBar, FilterChip, FiltersChip } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { safeGoBack } from '@/components/navigation/safe-back';
import { useIsLowOverTabBar } from '@/components/navigation/tab-bar-clearance';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { type PageHeaderAction, ReportScreenLayout } from '@/components/report';
import type { ProductContext } from '@/lib/catalog/product-context';
import { outletProductPermissions } from '@/lib/catalog/product-permissions';
import { passesCatalogImportGate } from '@/lib/intake/gates';
import { getMerchantCatalog } from '@/services/catalog/business-api-service';
import { STORE_TILL_CREATE_PRODUCT_HREF } from '@/services/catalog/catalog-routes';
import { categoryOnboardingService } from '@/services/settings/category-onboarding';
import { useAuthStore } from '@/stores/auth-store';
import { Hint, layout } from '../parts';
import {
  formatStoreProductsMetaTitle,
  productsKpiChipLabel,
  STORE_PRODUCTS_ACTIVITY_FILTERS,
  STORE_PRODUCTS_KPI_CHIPS,
  STORE_PRODUCTS_STOCK_FILTERS,
  toggleProductsKpiFilter,
} from './row-texts';
import { StoreProductsTable } from './StoreProductsTable';
import { useStoreProducts } from './use-store-products';

const BULK_UPLOAD_HREF = '/merchant/bulk';
const LISTINGS_HREF = '/merchant/catalog-listings';
/**
 * Shared by the refusal and the list, so the head stays the same between them. The page itself
 * does not scroll, because the table brings its own list.
 */
const HEAD = { title: 'Products', subtitle: 'Store catalog', onBack: () => safeGoBack(), scrollable: false };

export function StoreProductsScreen() {
  const context = useProductContext();
  const access = usePermission();
  // Both a store context and the right to view inventory are needed. The key remounts the list
  // when the store changes, so filters, search and a closed banner don't carry over to another
  // store.
  if (context?.kind === 'store' && outletProductPermissions(access, false).canViewInventory) {
    return <Products key={context.storeId} context={context} />;
  }
  return (
    <ReportScreenLayout {...HEAD} loading={access.loading}>
      <EmptyState icon="lock-closed-outline" title="Ask a manager for access to the products." />
    </ReportScreenLayout>
  );
}

function Products({ context }: { context: Extract<ProductContext, { kind: 'store' }> }) {
  const { can, gateRole } = usePermission();
  const screenExists = useScreenExists();
  const isLow = useIsLowOverTabBar();
  const list = useStoreProducts(context.storeId);
  const { rows, total, stockFilter, setStockFilter, activityFilter, kpiCounts } = list;
  const [filtersOpen, setFiltersOpen] = useState(false);
  // Kept in memory only: the banner returns when the screen is mounted again, if setup is still
  // due.
  const [isBannerClosed, setIsBannerClosed] = useState(false);
  // The key is null for users who can't update products, who couldn't act on the banner. It
  // includes the store's id, which keeps the answers of two stores apart.
  const setup = useLocalData(
    can('products', 'update') ? `category-setup:${context.storeId}` : null,
    ['products', 'transactions'],
    () => categoryOnboardingService.isSetupDue(context.storeId),
  );
  // The resting state is all stock levels but active products only, so "active" does not count as
  // a filter.
  const isFiltered = stockFilter !== 'all' || activityFilter !== 'active';
  // A search of spaces alone doesn't narrow the list.
  const isNarrowed = isFiltered || list.search.trim() !== '';
  // The permission is not enough: the screen has to exist as well, or the button would lead
  // nowhere.
  const mayAdd = can('products', 'create') && screenExists(STORE_TILL_CREATE_PRODUCT_HREF);

  const add = () => router.push(STORE_TILL_CREATE_PRODUCT_HREF);
  // All three have to be reset, or isNarrowed stays true and the empty list keeps offering "Show
  // all".
  const showAll = () => {
    list.setSearch('');
    setStockFilter('all');
    list.setActivityFilter('active');
  };
  // The number on the filters chip, from 0 to 2. The search isn't counted, as its text is in view
  // anyway.
  const narrowing = [stockFilter !== 'all', activityFilter !== 'active'].filter(Boolean).length;
  // Made anew here, what the catalog has already would stand in it twice.
  const { merchantId } = context;
  const catalogId = useAuthStore(({ selectedStore }) => selectedStore?.catalog_id);
  // Rows not yet loaded give undefined, not 0, so the catalog is asked about only once the list is
  // known to be empty without any narrowing.
  const mayList = rows?.length === 0 && !isNarrowed && can('products', 'update') && screenExists(LISTINGS_HREF);
  const inCatalog = useServerData(mayList && merchantId && catalogId ? `in-catalog:${catalogId}` : null, () =>
    getMerchantCatalog(merchantId ?? '', { catalogId, limit: 1 }),
  );
  // Only the total is used, hence the limit of 1 in the request. While it is unknown or 0, the
  // text suggests creating a product; without the right to add one, that text has no button label.
  const whileEmpty = inCatalog.data?.total
    ? {
        title: 'Nothing is on sale here. Your catalog has products: choose which of them this outlet sells.',
        actionLabel: 'Catalog listings',
        onAction: () => router.push(LISTINGS_HREF),
      }
    : {
        title: 'Create a product to see it here.',
        actionLabel: mayAdd ? 'Add a product' : undefined,
        onAction: add,
      };
  // Filled in the order shelves, bulk upload, add. Each depends on its own check, so the array can
  // also stay empty.
  const actions: PageHeaderAction[] = [];
  if (can('products', 'update')) {
    actions.push({
      key: 'shelves',
      label: 'Shelves',
      icon: 'albums-outline',
      onPress: () => router.push('/categories'),
    });
  }
  if (passesCatalogImportGate(gateRole, can) && screenExists(BULK_UPLOAD_HREF)) {
    actions.push({
      key: 'bulk',
      label: 'Bulk upload',
      icon: 'cloud-upload-outline',
      onPress: () => router.push({ pathname: BULK_UPLOAD_HREF, params: { catalogId } }),
    });
  }
  if (mayAdd) actions.push({ key: 'add', label: 'Add product', icon: 'add', primary: true, onPress: add });

  // The chips and the stock select below write the same filter, so a change in one shows in the
  // other. Until the counts arrive a chip has its bare label.
  const chips = (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      horizontal
      role="toolbar"
      aria-label="Product KPIs"
      showsHorizontalScrollIndicator={false}
      contentContainerStyle={styles.chips}
    >
      {STORE_PRODUCTS_KPI_CHIPS.map(({ filter, label }) => (
        <FilterChip
          key={filter}
          label={kpiCounts ? productsKpiChipLabel(label, kpiCounts[filter]) : label}
          selected={stockFilter === filter}
          onPress={() => setStockFilter(toggleProductsKpiFilter(stockFilter, filter))}
        />
      ))}
    </ScrollView>
  );
  const filters = (
    <View style={layout.wrap}>
      <FilterSelect
        label="Stock"
        options={STORE_PRODUCTS_STOCK_FILTERS}
        value={stockFilter}
        active={stockFilter !== 'all'}
        onChange={setStockFilter}
      />
      <FilterSelect
        label="Status"
        options={STORE_PRODUCTS_ACTIVITY_FILTERS}
        value={activityFilter}
        active={activityFilter !== 'active'}
        onChange={list.setActivityFilter}
      />
    </View>
  );
  // Built once and placed in one of two spots: in the banner when the window is low, otherwise
  // above the table. The blank stands in for the total until it is known, so the line has text
  // from the start.
  const catalog = (
    <View style={layout.row}>
      <View style={layout.fill}>
        <OutletCatalogHeader storeId={context.storeId} />
      </View>
      <Hint>{total === undefined ? ' ' : formatStoreProductsMetaTitle(total, false)}</Hint>
    </View>
  );
  // The filter panel stays open while a filter is set, even if the chip is pressed to close it, so
  // a narrowed list shows why. Loading ends with the first rows or a failure. If a failure comes
  // while rows are there, the banner appears above them and they stay.
  return (
    <ReportScreenLayout
      {...HEAD}
      hasHeadInList={rows !== undefined}
      actions={actions}
      searchQuery={list.search}
      onSearchChange={list.setSearch}
      searchPlaceholder="Search product name, SKU, or barcode…"
      searchAccessory={
        <FilterBar>
          <FiltersChip count={narrowing} onPress={() => setFiltersOpen(!filtersOpen)} />
        </FilterBar>
      }
      headerExtension={chips}
      banner={isLow ? catalog : null}
      collapsiblePanel={filtersOpen || isFiltered ? filters : null}
      chromeBlockGap={8}
      loading={!rows && !list.hasFailed}
      loadingLabel={formatStoreProductsMetaTitle(0, true)}
      bodyStyle={layout.tight}
    >
      {list.hasFailed ? (
        <Banner tone="danger" title="Couldn't load the products">
          <Button title="Try again" variant="outline" size="sm" onPress={list.retry} />
        </Banner>
      ) : null}
      {rows ? (
        <>
          {setup.data && !isBannerClosed ? (
            <CategorySetupBanner
              onSetupNow={() => router.push('/products/classify')}
              onDismiss={() => setIsBannerClosed(true)}
            />
          ) : null}
          {isLow ? null : catalog}
          <StoreProductsTable
            rowsKey={list.rowsKey}
            rows={rows}
            productContext={context}
            onEndReached={list.loadMore}
            empty={
              <EmptyState
                icon="pricetags-outline"
                {...(isNarrowed
                  ? {
                      title: 'Try clearing filters or another search term.',
                      actionLabel: 'Show all',
                      onAction: showAll,
                    }
                  : whileEmpty)}
              />
            }
          />
        </>
      ) : null}
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({ chips: { gap: 8, paddingVertical: 4 } });
