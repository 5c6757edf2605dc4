/*
 * Shows one catalog a page at a time and lets many of its products be chosen for unit rules,
 * prices or a move. CatalogScreen checks the rights and hands over to Catalog, which owns the
 * state: the search, the page, the chosen ids and the open sheet. The search, page and size make
 * up the key of the products reading, and its result is kept as the shown page until the next
 * arrives. ProductList and ChosenBar hold no state and report presses back to Catalog.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { Loaded, useServerData } from '@/components/data';
import { Button, EmptyState, StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { LongList, LongTable, type LongTableColumn, RowText } from '@/components/kit/LongList';
import { Pager } from '@/components/kit/Pager';
import { Label } from '@/components/kit/Words';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { type CatalogDraft, CreateCatalogModal } from '@/components/organisation/dialogs/CreateCatalogModal';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showAlert } from '@/components/overlays/alerts';
import { type PageHeaderAction, ReportScreenLayout } from '@/components/report';
import { isActiveProduct, merchantPriceText } from '@/lib/catalog/merchant-products';
import { routeText } from '@/lib/catalog/product-context';
import {
  DEFAULT_PRODUCT_LIST_PAGE_SIZE,
  isProductListPageSize,
  PRODUCT_LIST_PAGE_SIZES,
  productListOffset,
  productListPageCount,
} from '@/lib/catalog/product-list';
import { productBackHref } from '@/lib/catalog/product-routes';
import { formatCatalogProductCount } from '@/lib/organisation/product-counts';
import { countOf } from '@/lib/text/count';
import type { Changes } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import {
  type CatalogProduct,
  getCatalogDetail,
  getMerchantCatalog,
  type MerchantCatalogPage,
  updateMerchantCatalog,
} from '@/services/catalog/business-api-service';
import { addProductMasterHref, catalogProductsHref } from '@/services/catalog/catalog-routes';
import { priceUpdateRoute } from '@/stores/products-to-price';
import { useResponsive } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { reviewProducts } from '../unit-review/chosen-products';
import { useTypedSearch } from '../use-catalog-products';
import { MoveProductsSheet } from './MoveProductsSheet';

/**
 * The refusal below is also what is rendered while the merchant or the rights are still being
 * read, so `loading` has to cover both. Otherwise people with access would be told to ask for it.
 */
export function CatalogScreen() {
  const catalogId = routeText(useLocalSearchParams().id);
  const onBack = useSafeBackHandler('/merchant/catalogs');
  const { merchantId, loading } = useActiveMerchantId();
  const rights = useMerchantRights();
  // The key gives each catalog a fresh component, so a page, a choice or an open sheet can't carry
  // over from one catalog to the next.
  if (merchantId && catalogId && rights.can('products', 'read'))
    return <Catalog key={catalogId} merchantId={merchantId} catalogId={catalogId} />;
  return (
    <ReportScreenLayout title="Catalog" onBack={onBack} loading={loading || rights.loading}>
      <EmptyState icon="lock-closed-outline" title="Ask a manager for access to the catalogs." />
    </ReportScreenLayout>
  );
}

/**
 * A move carries the ids as they were when its button was pressed. An empty list is valid too: the
 * sheet then opens with no products picked.
 */
type OpenSheet = 'edit' | { moves: readonly string[] };

/** One catalog's products, a page at a time, and what can be done to many of them at once. */
function Catalog({ merchantId, catalogId }: { merchantId: string; catalogId: string }) {
  const onBack = useSafeBackHandler('/merchant/catalogs');
  const { can } = useMerchantRights();
  const screenExists = useScreenExists();
  const { isMobile } = useResponsive();
  const { search, setSearch, asked } = useTypedSearch();
  const [size, setSize] = useState(DEFAULT_PRODUCT_LIST_PAGE_SIZE);
  // A new search begins at its first page.
  const [at, setAt] = useState({ asked, page: 1 });
  // The page counts only for the search it was set under. On page 3 of "tea", typing "milk" gives
  // page 1 in that same render, so page 3 of "milk" is never requested.
  const page = at.asked === asked ? at.page : 1;
  // Null means nobody is choosing, while an empty set means choosing has begun with nothing picked
  // yet. An empty set is truthy, so `chosen ?` tests for the mode and `chosen.size` for a choice.
  // The ids outlast a change of page or search, so products can be gathered from several pages.
  const [chosen, setChosen] = useState<ReadonlySet<string> | null>(null);
  const [sheet, setSheet] = useState<OpenSheet | null>(null);

  // The catalog and its products are read apart, so turning a page or searching doesn't ask for
  // the catalog's name and counts again.
  const detail = useServerData(`catalog:${catalogId}`, () => getCatalogDetail(merchantId, catalogId));
  const products = useServerData(JSON.stringify(['catalog-page', catalogId, asked, page, size]), () =>
    getMerchantCatalog(merchantId, { catalogId, search: asked, limit: size, offset: productListOffset(page, size) }),
  );
  // Moving products changes both the catalog's count and the rows, so both are read again.
  const reload = () => {
    detail.retry();
    products.retry();
  };
  // The last page stays until the next one is there.
  const [shown, setShown] = useState<MerchantCatalogPage>();
  // Setting state while rendering is allowed here because the comparison ends it: on the next pass
  // `shown` is the same object and nothing is set.
  if (products.data && products.data !== shown) setShown(products.data);

  // Products that were moved away may have been the last page.
  const last = products.data ? productListPageCount(products.data.total, size) : page;
  if (page > last) setAt({ asked, page: last });

  const mayUpdate = can('products', 'update');
  const catalog = detail.data;
  // Works on a copy, because React wouldn't notice a change inside the same set. `delete` returns
  // true if the id was there, so the id is added only when there was nothing to remove.
  const toggle = ({ id }: CatalogProduct) => {
    const next = new Set(chosen);
    if (!next.delete(id)) next.add(id);
    setChosen(next);
  };
  // The ids are handed over before the route opens, as the address names only the catalog. Null
  // stands for all of its products.
  const review = (productIds: readonly string[] | null) => {
    reviewProducts(catalogId, productIds);
    router.push(`${catalogProductsHref(catalogId)}/unit-rules`);
  };
  // Sends only the changed fields. The error is shown here and then thrown on, so that the dialog
  // that called this also learns that saving failed and doesn't take it for a success.
  const save = async (_: CatalogDraft, changes: Changes<CatalogDraft>) => {
    try {
      await updateMerchantCatalog(merchantId, catalogId, changes);
    } catch (error) {
      showAlert('Error', messageOr(error, 'Could not save this catalog'));
      throw error;
    }
    // The products keep their reading, as only the catalog's own details were saved.
    detail.retry();
  };

  // While products are being chosen the header offers no actions, and the bar below the list takes
  // over. Editing and choosing need the right to update, adding needs the right to create, so
  // someone may see either without the other.
  const actions: PageHeaderAction[] = [];
  if (mayUpdate && !chosen) {
    actions.push(
      { key: 'edit', label: 'Edit catalog', icon: 'create-outline', onPress: () => setSheet('edit') },
      { key: 'choose', label: 'Change many', icon: 'checkbox-outline', onPress: () => setChosen(new Set()) },
    );
  }
  if (can('products', 'create') && !chosen) {
    actions.push({
      key: 'add',
      label: 'Add product',
      icon: 'add',
      primary: true,
      onPress: () => router.push(addProductMasterHref(catalogId, merchantId)),
    });
  }
  // Taken from the shown page, not from the current reading, so the pager stays in place while the
  // next page loads.
  const total = shown?.total ?? 0;
  // The kept page is hidden only when the current reading failed and has no data. Loaded then
  // takes its place, since old rows under a new page number or search would mislead. A failed
  // refresh that still has its data keeps the rows. Loaded also covers the first reading, when
  // there is no page to show yet.
  return (
    <ReportScreenLayout
      title={catalog?.name ?? 'Catalog'}
      subtitle={
        catalog &&
        [
          formatCatalogProductCount(catalog.counts.products),
          // Beside the buttons a phone has no room for several names.
          isMobile && catalog.outlets.length > 1
            ? countOf(catalog.outlets.length, 'outlet')
            : catalog.outlets.map(({ name }) => name).join(' · ') || 'No outlet sells from it',
        ].join(' · ')
      }
      onBack={onBack}
      actions={actions}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search product name, SKU, or barcode…"
      scrollable={false}
    >
      {shown && !(products.error && !products.data) ? (
        <>
          <ProductList
            page={shown}
            chosen={chosen}
            onPress={(product) =>
              chosen
                ? toggle(product)
                : router.push(productBackHref(product.id, { kind: 'catalog', merchantId, catalogId }))
            }
            empty={
              <EmptyState
                icon="pricetags-outline"
                title={asked ? 'No products match.' : 'Nothing in this catalog yet'}
              />
            }
          />
          {chosen ? (
            <ChosenBar
              count={chosen.size}
              onChooseAll={() => setChosen(new Set([...chosen, ...shown.products.map(({ id }) => id)]))}
              onReview={() => review(chosen.size > 0 ? [...chosen] : null)}
              onMove={() => setSheet({ moves: [...chosen] })}
              onDone={() => setChosen(null)}
              onPrices={
                screenExists('/merchant/price-update')
                  ? () => router.push(priceUpdateRoute([...chosen], catalogProductsHref(catalogId)))
                  : undefined
              }
            />
          ) : null}
          {total > PRODUCT_LIST_PAGE_SIZES[0] ? (
            <View style={styles.pages}>
              <Pager
                page={page}
                pageCount={productListPageCount(total, size)}
                onChange={(next) => setAt({ asked, page: next })}
              />
              <FilterSelect
                label="Rows"
                value={String(size)}
                options={PRODUCT_LIST_PAGE_SIZES.map((rows) => ({ value: String(rows), label: String(rows) }))}
                onChange={(rows) => {
                  // The select hands back text, so it is checked before it becomes a size: "100"
                  // gives 100 and any other accepted value gives 50. The page returns to 1,
                  // because the same page number would begin at another product under the new
                  // size.
                  if (isProductListPageSize(Number(rows))) setSize(Number(rows) === 100 ? 100 : 50);
                  setAt({ asked, page: 1 });
                }}
              />
            </View>
          ) : null}
        </>
      ) : (
        <Loaded from={products} what="the products">
          {() => null}
        </Loaded>
      )}
      <CreateCatalogModal
        visible={sheet === 'edit' && catalog !== undefined}
        initial={catalog}
        onClose={() => setSheet(null)}
        onCreate={save}
      />
      {sheet && sheet !== 'edit' ? (
        <MoveProductsSheet
          merchantId={merchantId}
          catalogId={catalogId}
          productIds={sheet.moves}
          onClose={() => setSheet(null)}
          onMoved={() => {
            // Choosing ends before the lists are read again, as the chosen products may no longer
            // belong to this catalog. If the open page is gone afterwards, the check against the
            // last page moves back.
            setSheet(null);
            setChosen(null);
            reload();
          }}
        />
      ) : null}
    </ReportScreenLayout>
  );
}

/**
 * The list doesn't know what a press leads to. Its owner decides: a tick while choosing, otherwise
 * the product's own screen.
 */
interface ProductListProps {
  page: MerchantCatalogPage;
  /** While products are being chosen. */
  chosen: ReadonlySet<string> | null;
  onPress(product: CatalogProduct): void;
  empty: ReactElement;
}

/**
 * Counts the active listings against all of them: five listings of which three are active give "3
 * of 5", and a product without listings gives "0 of 0".
 */
const soldAt = ({ listings }: CatalogProduct) =>
  `${listings.filter(({ is_active }) => is_active).length} of ${listings.length}`;

/**
 * Desktops get a table and smaller screens a list of rows. Both take the same rows, keys and empty
 * state from `list`, so the two layouts can't differ in what they contain.
 */
function ProductList({ page: { products }, chosen, onPress, empty }: ProductListProps) {
  const { isDesktop } = useResponsive();
  const list = { rows: products, keyOf: ({ id }: CatalogProduct) => id, empty };
  if (!isDesktop) {
    return (
      <LongList
        {...list}
        renderRow={(product) => (
          <AvatarListRow
            variant="inset"
            title={product.name}
            subtitle={`${merchantPriceText(product)} · Sold at ${soldAt(product)}`}
            avatarSeed={product.id}
            avatarImageUrl={product.image_url}
            leading={chosen ? <Tick isChecked={chosen.has(product.id)} /> : undefined}
            trailingBadge={isActiveProduct(product) ? undefined : 'Off'}
            badgeTone="danger"
            showChevron={!chosen}
            accessibilityLabel={
              chosen ? `${chosen.has(product.id) ? 'Leave out' : 'Choose'} ${product.name}` : undefined
            }
            onPress={() => onPress(product)}
          />
        )}
      />
    );
  }
  const columns: LongTableColumn<CatalogProduct>[] = [
    {
      label: 'Product',
      width: 300,
      isKept: true,
      // While choosing, the tick takes the place of the picture, and the row itself stays the
      // thing to press.
      render: (product) => (
        <>
          {chosen ? (
            <Tick isChecked={chosen.has(product.id)} />
          ) : (
            <ProductListThumb name={product.name} seed={product.id} imageUrl={product.image_url} />
          )}
          <RowText weight="semiBold">{product.name}</RowText>
          {isActiveProduct(product) ? null : <StatusBadge label="Off" tone="danger" />}
        </>
      ),
    },
    { label: 'SKU', width: 120, render: ({ sku }) => sku || '—' },
    { label: 'Barcode', width: 130, render: ({ barcode }) => barcode || '—' },
    { label: 'Units sold', width: 90, isFigure: true, render: ({ sellable_unit_count }) => sellable_unit_count },
    { label: 'Outlets selling', width: 110, isFigure: true, render: soldAt },
    {
      label: 'Price',
      width: 150,
      isFigure: true,
      isKept: true,
      render: merchantPriceText,
    },
  ];
  // Outside choosing `isChecked` is undefined instead of a function that returns false, so that
  // rows aren't presented as unchecked boxes.
  return (
    <LongTable
      {...list}
      columns={columns}
      onRowPress={onPress}
      isChecked={chosen ? ({ id }) => chosen.has(id) : undefined}
    />
  );
}

/**
 * Only draws the state. It takes no presses, as the row around it handles them.
 */
function Tick({ isChecked }: { isChecked: boolean }) {
  const { primary, neutralSubtle } = useThemeColor();
  return (
    <Icon name={isChecked ? 'checkbox' : 'square-outline'} size={22} color={isChecked ? primary : neutralSubtle} />
  );
}

interface ChosenBarProps {
  count: number;
  onChooseAll(): void;
  onReview(): void;
  onMove(): void;
  onDone(): void;
  /**
   * Left out where the price screen doesn't exist, and the button with it.
   */
  onPrices?: () => void;
}

/**
 * An empty choice is still useful here. Unit rules then apply to the whole catalog and the move
 * begins with no products, which is why both buttons change their titles. Only the price update
 * needs at least one product. "All on this page" adds to the choice, so with 3 chosen elsewhere
 * and 50 new ones on this page the count becomes 53.
 */
function ChosenBar({ count, onChooseAll, onReview, onMove, onDone, onPrices }: ChosenBarProps) {
  const isNone = count === 0;
  return (
    <View style={styles.bar}>
      <Label>{isNone ? 'Choose products' : `${count} chosen`}</Label>
      <Button size="sm" variant="ghost" title="All on this page" onPress={onChooseAll} />
      <View style={styles.grow} />
      <Button size="sm" variant="outline" title={isNone ? 'Unit rules of all' : 'Unit rules'} onPress={onReview} />
      {onPrices ? (
        <Button size="sm" variant="outline" title="Update prices" disabled={isNone} onPress={onPrices} />
      ) : null}
      <Button size="sm" variant="outline" title={isNone ? 'Move a category' : 'Move'} onPress={onMove} />
      <Button size="sm" variant="secondary" title="Done" onPress={onDone} />
    </View>
  );
}

const styles = StyleSheet.create({
  pages: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 12,
    paddingBottom: 12,
  },
  bar: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8, paddingBottom: 12 },
  grow: { flexGrow: 1 },
});
