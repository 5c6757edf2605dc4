/*
 * Lets someone with the update right decide, product by product, which outlets sell it and at what
 * price. After the rights check, Listings pairs a searchable list that loads more as it scrolls
 * with a pane for the open product. Drafts live here and not in the pane, so they outlast a switch
 * to another product. Saving sends one product's changes, works the answer into the loaded list,
 * drops the drafts and then reports the outcome.
 */
import { useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { FlatList } from 'react-native';
import { useManagesMerchant } from '@/components/catalog/use-product-permissions';
import { CrmListDivider } from '@/components/crm';
import { Loaded } from '@/components/data';
import { useEdits } from '@/components/data/use-edits';
import { EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showAlert } from '@/components/overlays/alerts';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { merchantPriceText } from '@/lib/catalog/merchant-products';
import { routeText } from '@/lib/catalog/product-context';
import { formatCatalogProductCount } from '@/lib/organisation/product-counts';
import { hasChanges } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import type { CatalogProduct } from '@/services/catalog/business-api-service';
import { saveListings } from '@/services/catalog/save-at-outlets';
import { watchOutlets } from '@/services/catalog/workspace/kept-prices';
import { MoreProducts } from '../MoreProducts';
import { useCatalogProducts } from '../use-catalog-products';
import { changesOf, type ListingDraft, listingKey, withSavedListings } from './drafts';
import { ListingsPane } from './ListingsPane';
import type { UnitDraft } from './StoreProductSellOptionsSection';

const TITLE = 'Catalog listings';

/** What each outlet has on sale. */
export function CatalogListingsScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  const rights = useMerchantRights();
  const { product, search } = useLocalSearchParams();
  // A route parameter can be missing or come as an array, so both go through routeText; Listings
  // counts on plain strings.
  const start = { product: routeText(product), search: routeText(search) };
  // The key joins merchant and starting product, so a change of either mounts Listings afresh,
  // without the former drafts or open row. The search is not part of it: a new search in the route
  // alone does not remount.
  if (merchantId && rights.can('products', 'update'))
    return <Listings key={merchantId + start.product} merchantId={merchantId} start={start} />;
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} loading={loading || rights.loading}>
      <EmptyState icon="lock-closed-outline" title="Ask the owner or a manager to change what outlets sell." />
    </ReportScreenLayout>
  );
}

/**
 * Two listings with one active read 'Sold at 1 of 2', and with both turned off 'Sold at 0 of 2'.
 * The other sentence is for a product without listings, where there is nothing to turn on.
 */
const soldAt = ({ listings }: CatalogProduct) =>
  listings.length === 0
    ? 'No outlet sells it'
    : `Sold at ${listings.filter(({ is_active }) => is_active).length} of ${listings.length}`;

function Listings({ merchantId, start }: { merchantId: string; start: { product: string; search: string } }) {
  const onBack = useSafeBackHandler();
  const list = useCatalogProducts(merchantId, start.search);
  const managesOutlets = useManagesMerchant(merchantId);
  // One draft for each product and outlet, under listingKey.
  const edits = useEdits<ListingDraft>();
  // Kept apart from the listing drafts because units have their own keys and their own save
  // button. This component only holds them, so that they survive when the pane is replaced.
  const unitEdits = useEdits<UnitDraft>();
  // A single id for the whole list: while one product is being saved, save() ignores a call for
  // any other.
  const [savingId, setSavingId] = useState<string | null>(null);

  // Before the first page arrives these fall back to empty values, so that the hooks below can run
  // on every render.
  const { products = [], stores = [], total = 0 } = list.page ?? {};
  const isListed = (id: string) => products.some((product) => product.id === id);
  // A route without a product gives an empty string, which becomes null here, meaning that no row
  // is asked for. isListed serves twice: to tell whether the open row is there and whether a
  // search finds it.
  const openRow = useOpenRow({
    first: products[0]?.id,
    isSplit: useMasterDetailSplit(),
    isThere: isListed,
    search: { text: list.filter?.search ?? '', finds: isListed },
    start: start.product || null,
  });
  // Undefined when the open id is not among the loaded products, for instance before any page is
  // in. The shell then has no selection and no detail.
  const open = products.find(({ id }) => id === openRow.id);
  // Built from the product's own listings, so it covers each outlet on the product whether or not
  // anything was typed there. The 'Not saved' badge and the clean-up after a save both rely on it.
  const keysOf = ({ id, listings }: CatalogProduct) => listings.map(({ store_id }) => listingKey(id, store_id));
  const isChanged = (product: CatalogProduct) => keysOf(product).some((key) => hasChanges(edits.changes(key)));

  const save = async (product: CatalogProduct) => {
    if (savingId) return;
    setSavingId(product.id);
    try {
      // Has to start before the save: the function it returns is called afterwards, and the two
      // calls together span the change. Started later, it would have nothing from before to
      // compare with.
      const sinceSave = await watchOutlets(merchantId, product.id);
      const saved = await saveListings(merchantId, product.id, changesOf(product, edits));
      // Patch first, then drop. The pane lays drafts over the listings, so the saved values must
      // be underneath by the time the drafts go, or the old ones could show again.
      list.patch(product.id, (shown) => withSavedListings(shown, saved));
      edits.drop(...keysOf(product));
      // The lines that come back are meant to be read, so they get an alert; with none, a passing
      // toast is enough.
      const stays = await sinceSave();
      if (stays.length > 0) showAlert('Store listings updated', stays.join('\n'));
      else showSuccessToast('Store listings updated');
    } catch (error) {
      // If saveListings throws, the drafts have not been dropped yet, so what was typed is still
      // there for another try.
      showErrorToast(messageOr(error, 'Failed to save listings'));
    }
    // Reached after success and failure, since the catch does not throw again. Left set, it would
    // block every later save.
    setSavingId(null);
  };

  // extraData names what the rows show beyond `data`, the open row and the drafts; without it
  // FlatList could leave an old highlight or badge in place. The pane is keyed by product id, so
  // its local state, such as an unfolded section, starts over with each product. Saved units make
  // the list read again, because their answer is not patched into it here.
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={
        list.page
          ? `${formatCatalogProductCount(total)} · what each outlet has on sale`
          : 'What each outlet has on sale'
      }
      onBack={onBack}
      searchQuery={list.search}
      onSearchChange={list.setSearch}
      searchPlaceholder="Search product name, SKU, or barcode…"
      scrollable={false}
    >
      {list.page ? (
        <MasterDetailShell
          framed
          master={
            <FlatList
              key={list.rowsKey}
              data={products}
              extraData={[openRow.id, edits]}
              keyExtractor={({ id }) => id}
              keyboardShouldPersistTaps="handled"
              initialNumToRender={14}
              windowSize={5}
              refreshing={list.reading.isRefreshing}
              onRefresh={list.reading.retry}
              onEndReached={list.loadMore}
              onEndReachedThreshold={0.5}
              ItemSeparatorComponent={CrmListDivider}
              ListFooterComponent={<MoreProducts list={list} />}
              ListEmptyComponent={<EmptyState icon="pricetags-outline" title="No products match." />}
              renderItem={({ item }) => (
                <AvatarListRow
                  variant="inset"
                  title={item.name}
                  subtitle={[merchantPriceText(item), soldAt(item)].join(' · ')}
                  avatarSeed={item.id}
                  avatarImageUrl={item.image_url}
                  trailingBadge={isChanged(item) ? 'Not saved' : undefined}
                  badgeTone="warning"
                  selected={item.id === openRow.id}
                  onPress={() => openRow.open(item.id)}
                />
              )}
            />
          }
          hasSelection={Boolean(open)}
          detail={
            open && (
              <ListingsPane
                key={open.id}
                merchantId={merchantId}
                product={open}
                stores={stores}
                edits={edits}
                unitEdits={unitEdits}
                isChanged={isChanged(open)}
                isSaving={savingId === open.id}
                managesOutlets={managesOutlets}
                onSave={() => void save(open)}
                onUnitsSaved={list.reading.retry}
              />
            )
          }
          emptyDetail={<EmptyState icon="list-outline" title="Select a product to choose where it sells." />}
          page={{ title: TITLE, onClose: openRow.close }}
        />
      ) : (
        <Loaded from={list.reading} what="the products">
          {() => null}
        </Loaded>
      )}
    </ReportScreenLayout>
  );
}
