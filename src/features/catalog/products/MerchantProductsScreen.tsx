/*
 * Lists the products of the active organisation, with filters, figures, a detail pane and the way
 * to deletion. The outer screen checks the right to read, and the inner one holds the status
 * filter and the product waiting to be deleted, while search, catalog filter and paging come from
 * the shared list hook. Loaded products are narrowed to rows, and the rows feed the list, the
 * expanded panel and the open selection, so these agree on what is visible. After a deletion the
 * list is read again.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { useExpandedProduct } from '@/components/catalog/use-expanded-product';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { CompactFilterBar } from '@/components/kit/CompactFilterBar';
import { Hint } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import {
  HorizontalCarouselScrollView,
  type PageHeaderAction,
  ReportScreenLayout,
  SlimMetricsRibbon,
} from '@/components/report';
import { MasterDetailShell, useMasterDetailSplit, useOpenRow } from '@/components/split';
import {
  hasProductStatus,
  isActiveProduct,
  isSelling,
  isUnlisted,
  merchantProductSubtitle,
  merchantProductsListMeta,
} from '@/lib/catalog/merchant-products';
import { productBackHref } from '@/lib/catalog/product-routes';
import { formatCount } from '@/lib/text/count';
import { type CatalogProduct, listMerchantCatalogs } from '@/services/catalog/business-api-service';
import { getThemeAvatarPalette } from '@/theme/avatar-palettes';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { MoreProducts } from '../MoreProducts';
import { useCatalogProducts } from '../use-catalog-products';
import { DeleteProductSheet } from './DeleteProductSheet';
import { ProductDetailPane } from './ProductDetailPane';
import { ProductRow } from './ProductRow';

const TITLE = 'Products';
const STATUSES = [
  { value: 'all', label: 'All' },
  { value: 'active', label: 'Active' },
  { value: 'off', label: 'Off' },
  { value: 'selling', label: 'Selling' },
  { value: 'unlisted', label: 'Unlisted' },
];

/** Every product of the organisation, whichever catalog it is in. */
export function MerchantProductsScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  const rights = useMerchantRights();
  // The key remounts the inner screen when the organisation changes, so filters, search and a
  // pending deletion never carry over to another one. While rights are still loading, the layout
  // below shows its loading state.
  if (merchantId && rights.can('products', 'read')) return <Products key={merchantId} merchantId={merchantId} />;
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} loading={loading || rights.loading}>
      <EmptyState icon="lock-closed-outline" title="Ask a manager for access to the products." />
    </ReportScreenLayout>
  );
}

function Products({ merchantId }: { merchantId: string }) {
  const onBack = useSafeBackHandler();
  const { can } = useMerchantRights();
  // A phone shows the rows first: the figures scroll away with them.
  const { isMobile } = useResponsive();
  const [status, setStatus] = useState('all');
  const list = useCatalogProducts(merchantId, '', '', status);
  // Empty until the names arrive, so the list and the filter bar can be drawn without waiting for
  // them.
  const catalogs = useServerData(`merchant-catalogs:${merchantId}`, () => listMerchantCatalogs(merchantId)).data ?? [];
  const catalogNames = new Map(catalogs.map(({ id, name }) => [id, name]));
  // Holds the whole product, not its id, so the sheet keeps its subject even when a reload or a
  // filter takes the row away.
  const [deleted, setDeleted] = useState<CatalogProduct | null>(null);

  // Before the first page these defaults let the hooks below run on empty lists, which keeps their
  // order the same on each render.
  const { products = [], stores = [], total = 0 } = list.page ?? {};
  // The status also goes to the list hook. Testing it here again keeps out loaded products that do
  // not fit the chosen status.
  const rows = products.filter((product) => hasProductStatus(product, status));
  const expanded = useExpandedProduct(rows.map(({ id }) => id));
  const isListed = (id: string) => rows.some((product) => product.id === id);
  // Presence is judged by the filtered rows, so a loaded product hidden by the status filter
  // counts as not there, both for the open row and for a search.
  const openRow = useOpenRow({
    first: rows[0]?.id,
    isSplit: useMasterDetailSplit(),
    isThere: isListed,
    search: { text: list.filter?.search ?? '', finds: isListed },
  });
  // Undefined when the open id is not among the rows. The shell then has no selection and gets the
  // empty detail instead.
  const selected = rows.find(({ id }) => id === openRow.id);
  // Decides between the two empty states: no match, with a button to show all, or no products at
  // all. A search of only spaces does not count as narrowing.
  const isNarrowed = status !== 'all' || list.catalogId !== '' || list.search.trim() !== '';

  const openProduct = ({ id, catalog_id }: CatalogProduct) =>
    router.push(productBackHref(id, { kind: 'catalog', merchantId, catalogId: catalog_id }));
  const editListings = ({ id, name }: CatalogProduct) =>
    router.push({ pathname: '/merchant/catalog-listings', params: { product: id, search: name } });
  // Has to undo each condition that isNarrowed tests. If one were left out, the button could leave
  // the list just as empty as before.
  const showAll = () => {
    setStatus('all');
    list.setCatalogId('');
    list.setSearch('');
  };
  const actions: PageHeaderAction[] = can('products', 'create')
    ? [
        {
          key: 'add',
          label: 'Add product',
          icon: 'add',
          primary: true,
          onPress: () => router.push('/merchant/add-product'),
        },
      ]
    : [];

  // An empty value means no catalog filter, while 'none' is a choice of its own for products
  // without a catalog. The default values are the same ones that showAll restores.
  const filters = [
    {
      key: 'catalog',
      label: 'Catalog',
      value: list.catalogId,
      defaultValue: '',
      options: [
        { value: '', label: 'All' },
        ...catalogs.map(({ id, name }) => ({ value: id, label: name })),
        { value: 'none', label: 'No catalog' },
      ],
      onChange: list.setCatalogId,
    },
    { key: 'status', label: 'Status', value: status, defaultValue: 'all', options: STATUSES, onChange: setStatus },
  ];
  // The layout does not scroll, because the list inside does its own scrolling and loads more near
  // its end. On a phone the figures sit in the list header, elsewhere in the page header. The
  // extraData names what the rows read besides their own item, so a change of selection, expansion
  // or catalog names redraws them. The delete sheet stands beside the shell, not in the detail
  // pane, so it stays up when the selection changes.
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="All catalogs of the organisation"
      onBack={onBack}
      actions={actions}
      searchQuery={list.search}
      onSearchChange={list.setSearch}
      searchPlaceholder="Search product name, SKU, or barcode…"
      headerExtension={
        <View style={styles.head}>
          <CompactFilterBar filters={filters} />
          {list.page && !isMobile ? <Counts products={products} total={total} /> : null}
        </View>
      }
      scrollable={false}
    >
      {list.page ? (
        <MasterDetailShell
          framed
          master={
            <FlatList
              key={list.rowsKey}
              data={rows}
              extraData={[openRow.id, expanded.expandedId, catalogs]}
              keyExtractor={({ id }) => id}
              keyboardShouldPersistTaps="handled"
              initialNumToRender={10}
              windowSize={5}
              refreshing={list.reading.isRefreshing}
              onRefresh={list.reading.retry}
              onEndReached={list.loadMore}
              onEndReachedThreshold={0.5}
              ItemSeparatorComponent={CrmListDivider}
              ListFooterComponent={<MoreProducts list={list} />}
              ListHeaderComponent={
                <View style={styles.meta}>
                  {isMobile ? <Counts products={products} total={total} /> : null}
                  <Hint>
                    {list.isSearching
                      ? 'Searching…'
                      : merchantProductsListMeta({
                          filteredCount: rows.length,
                          total,
                          loadedCount: products.length,
                        })}
                  </Hint>
                </View>
              }
              ListEmptyComponent={
                <EmptyState
                  icon="pricetags-outline"
                  title={isNarrowed ? 'No products match.' : 'No products yet'}
                  actionLabel={isNarrowed ? 'Show all' : undefined}
                  onAction={showAll}
                />
              }
              renderItem={({ item }) => (
                <ProductRow
                  product={item}
                  subtitle={merchantProductSubtitle(item, catalogNames)}
                  merchantId={merchantId}
                  isSelected={item.id === openRow.id}
                  isExpanded={item.id === expanded.expandedId}
                  onPress={() => openRow.open(item.id)}
                  onToggle={() => expanded.toggle(item.id)}
                  onOpenProduct={() => openProduct(item)}
                />
              )}
            />
          }
          hasSelection={Boolean(selected)}
          detail={
            selected && (
              <ProductDetailPane
                key={selected.id}
                product={selected}
                stores={stores}
                catalogNames={catalogNames}
                onOpen={() => openProduct(selected)}
                onEditListings={can('products', 'update') ? () => editListings(selected) : undefined}
                onDelete={can('products', 'delete') ? () => setDeleted(selected) : undefined}
              />
            )
          }
          emptyDetail={<EmptyState icon="pricetags-outline" title="Select a product to see where it sells." />}
          page={{ title: 'Product', onClose: openRow.close }}
        />
      ) : (
        <Loaded from={list.reading} what="the products">
          {() => null}
        </Loaded>
      )}
      {deleted ? (
        <DeleteProductSheet
          merchantId={merchantId}
          product={deleted}
          stores={stores}
          onClose={() => setDeleted(null)}
          onDeleted={() => {
            setDeleted(null);
            openRow.close();
            // Nothing here takes the product out of the rows by hand; reading the list again does.
            // The sheet and the open row are closed first, so neither waits for that answer.
            list.reading.retry();
          }}
        />
      ) : null}
    </ReportScreenLayout>
  );
}

/** The server counts all products; what they are is known only of those that are here. */
function Counts({ products, total }: { products: readonly CatalogProduct[]; total: number }) {
  const isDark = useThemeColor().mode === 'dark';
  const { isMobile } = useResponsive();
  // The key doubles as the palette name unless another is given, as the total does with
  // 'products'.
  const figure = (
    key: string,
    label: string,
    icon: 'cube-outline' | 'checkmark-circle-outline' | 'storefront-outline' | 'eye-off-outline',
    count: number,
    palette = key,
  ) => ({ key, label, icon, value: String(count), iconColor: getThemeAvatarPalette(palette, isDark).foreground });
  // With 50 of 120 products loaded, the label reads "Active of the first 50". Once all are loaded
  // nothing is added, since the count then covers everything.
  const scope = products.length < total ? ` of the first ${formatCount(products.length)}` : '';
  // The total never shows less than what is loaded: a total of 0 with 3 products here gives 3. The
  // other figures count the loaded products before the local status filter, so they can exceed the
  // number of rows.
  const figures = [
    figure('total', 'Products', 'cube-outline', Math.max(total, products.length), 'products'),
    figure('active', `Active${scope}`, 'checkmark-circle-outline', products.filter(isActiveProduct).length),
    figure('selling', `Selling${scope}`, 'storefront-outline', products.filter(isSelling).length),
    figure('unlisted', `Unlisted${scope}`, 'eye-off-outline', products.filter(isUnlisted).length),
  ];
  const ribbon = <SlimMetricsRibbon twoLineLabels items={figures} />;
  return isMobile ? <HorizontalCarouselScrollView>{ribbon}</HorizontalCarouselScrollView> : ribbon;
}

const styles = StyleSheet.create({
  head: { gap: 8 },
  meta: { gap: 12, paddingHorizontal: 14, paddingVertical: 12 },
});
