/*
 * Runs the assets setup page of the active organisation. The tab in the route's parameters decides
 * which kinds are listed, and the search, the catalog filter and the page number go into
 * useAssets, whose rows, counts, readings and reload feed the rest. Row actions and the create
 * button don't change data themselves: they open one of the dialogs held in a single state,
 * navigate, or warn. A dialog that has saved something causes a reload. The price books tab keeps
 * the frame and the tabs but replaces the list, the search and the create button.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { ProductOverviewPanel } from '@/components/catalog/overview/ProductOverviewPanel';
import { Loaded } from '@/components/data';
import { useSettled } from '@/components/data/use-settled';
import { Banner, Button, EmptyState, FilterChip } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import { ASSET_TYPE_META, type AssetType } from '@/lib/organisation/asset-types';
import { canDeactivateFromProductsList } from '@/lib/permissions/roles';
import { formatCount } from '@/lib/text/count';
import { catalogProductsHref } from '@/services/catalog/catalog-routes';
import type { MerchantAsset, ProductAsset } from '@/services/organisation/assets';
import { PriceBooksSetupSection } from '../price-books/PriceBooksSetupSection';
import { ProductPager, useProductPages } from '../product-pages';
import { useManySuppliers } from '../suppliers/use-many-suppliers';
import { AssetHubPanel } from './AssetHubPanel';
import type { AssetActions } from './cells';
import { type AssetDraft, AssetForm } from './dialogs/AssetForm';
import { ConfirmQuestion } from './dialogs/ConfirmQuestion';
import {
  ASSET_TYPES,
  CreateAssetModal,
  PickAssetTypeSheet,
  type TypeMadeElsewhere,
} from './dialogs/PickAssetTypeSheet';
import { PackagingSetupSheet } from './PackagingSetupSheet';
import { type Question, removeQuestion, retireQuestion, toggleQuestion } from './questions';
import { type AssetKind, type Assets, useAssets } from './use-assets';

const TITLE = 'Assets setup';
/**
 * The order here is the order of the chips, and the first entry is also where a missing or unknown
 * tab parameter ends up. The words in nothing are for a list that is empty without a search or a
 * filter.
 */
const TABS = [
  { tab: 'catalog', label: 'Catalogs', nothing: 'No catalogs yet' },
  { tab: 'warehouse', label: 'Warehouses', nothing: 'No warehouses yet' },
  { tab: 'supplier', label: 'Suppliers', nothing: 'No suppliers yet' },
  { tab: 'product', label: 'Products', nothing: 'No products yet' },
  { tab: 'all', label: 'All', nothing: 'Nothing here yet' },
] as const;
type Tab = (typeof TABS)[number];
/** Price books are reached through an outlet, with rights of their own, and so aren't among the assets. */
const BOOKS_TAB = 'price-books';

const LISTS: Record<AssetKind, string> = {
  catalog: 'the catalogs',
  warehouse: 'the warehouses',
  supplier: 'the suppliers',
  product: 'the products',
};

/**
 * Spread into can as its resource and action. Catalogs go by the right to create products, and
 * suppliers by the right to update warehouses.
 */
const CREATE_RIGHTS: Record<AssetType, readonly [resource: string, action: string]> = {
  product: ['products', 'create'],
  catalog: ['products', 'create'],
  warehouse: ['warehouse', 'create'],
  supplier: ['warehouse', 'update'],
  staff: ['staff', 'create'],
};

/** Everything that the organisation shares between its outlets, in one place. */
export function AssetHubScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  // The key makes a change of organisation mount a fresh hub, so that a search, a catalog filter
  // or an open dialog of the former one isn't carried over.
  if (merchantId) return <AssetHub key={merchantId} merchantId={merchantId} />;
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} loading={loading}>
      <EmptyState icon="business-outline" title="No organisation yet." />
    </ReportScreenLayout>
  );
}

/**
 * One dialog at a time: opening another replaces it, and null in the state means none. Each kind
 * carries what its dialog needs, so a form can't be open without a draft.
 */
type OpenDialog =
  | { kind: 'pick' }
  | { kind: 'elsewhere'; type: TypeMadeElsewhere }
  | { kind: 'form'; draft: AssetDraft }
  | { kind: 'packaging'; asset: ProductAsset }
  | { kind: 'confirm'; question: Question };

function AssetHub({ merchantId }: { merchantId: string }) {
  const onBack = useSafeBackHandler();
  const params = useLocalSearchParams<{ tab?: string }>();
  const showsBooks = params.tab === BOOKS_TAB;
  // The price books have no entry in TABS, so there tab falls back to catalog. That is why the
  // parts below test showsBooks besides tab; without it the Catalogs chip would look selected as
  // well.
  const { tab, nothing } = TABS.find((one) => one.tab === params.tab) ?? TABS[0];
  const [search, setSearch] = useState('');
  const [catalogId, setCatalogId] = useState('all');
  const pages = useProductPages();
  const [dialog, setDialog] = useState<OpenDialog | null>(null);
  // The field shows the search as typed, while useAssets gets the settled value.
  const wanted = useSettled(search);
  const assets = useAssets(merchantId, { catalogId, search: wanted, page: pages.page, size: pages.size });
  // The total comes out of the same read that the page number went into, so this has to follow
  // useAssets.
  pages.keepWithin(assets.freshTotal);

  const showTab = (next: Tab['tab'] | typeof BOOKS_TAB) => router.setParams({ tab: next });
  const close = () => setDialog(null);
  // For dialogs that changed something; a plain close leaves the data as it was read.
  const finish = () => {
    close();
    assets.reload();
  };
  // Products and staff are made on screens of their own, so they get a dialog that leads there.
  // The other types start a form with just their type filled in.
  const create = (type: AssetType) =>
    setDialog(type === 'product' || type === 'staff' ? { kind: 'elsewhere', type } : { kind: 'form', draft: { type } });
  const { can } = useMerchantRights();
  // These types also fill the picker. Someone whose one right is to create warehouses gets Create
  // under All and New warehouse, but neither New catalog nor New supplier, since a supplier asks
  // for the update right.
  const creatable = ASSET_TYPES.filter((type) => can(...CREATE_RIGHTS[type]));
  const mayCreate = tab === 'all' ? creatable.length > 0 : creatable.includes(tab);
  const manySuppliers = useManySuppliers(merchantId, assets.suppliers, assets.reload);
  const actions = useAssetActions(merchantId, setDialog);

  // Under All the lists follow one another in this order. The first kind also decides the waiting
  // state, the refreshing flag and the icon of an empty list.
  const kinds: readonly AssetKind[] = tab === 'all' ? ['product', 'catalog', 'warehouse', 'supplier'] : [tab];
  const rows = kinds.flatMap((kind): MerchantAsset[] => assets.rows[kind]);
  const [firstKind = 'catalog'] = kinds;
  const first = assets.readings[firstKind];
  // Waiting lasts until the first kind has data or some kind has rows, so under All, warehouses
  // that arrive before the products are shown at once. While waiting, Loaded speaks for the first
  // kind, and Unread is given just the kinds after it.
  const isWaiting = first.data === undefined && rows.length === 0;
  const showsProducts = kinds.includes('product');
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="What your outlets share"
      onBack={onBack}
      scrollable={showsBooks}
      searchQuery={search}
      onSearchChange={
        showsBooks
          ? undefined
          : (text) => {
              // The page number belonged to the former result: page 4 may not exist in a narrower
              // one.
              setSearch(text);
              pages.setPage(1);
            }
      }
      searchPlaceholder="Search by name or code"
      searchAccessory={
        showsProducts && !showsBooks ? (
          <CatalogFilter
            assets={assets}
            catalogId={catalogId}
            onChange={(next) => {
              // Another catalog is another result, so its pages start from 1 too.
              setCatalogId(next);
              pages.setPage(1);
            }}
          />
        ) : undefined
      }
      actions={[
        ...(mayCreate && !showsBooks
          ? [
              {
                key: 'create',
                label: tab === 'all' ? 'Create' : `New ${tab}`,
                icon: 'add',
                primary: true,
                // All names no type, so the picker asks for one first and then hands its choice to
                // create.
                onPress: () => (tab === 'all' ? setDialog({ kind: 'pick' }) : create(tab)),
              } as const,
            ]
          : []),
        ...(tab === 'supplier' && !showsBooks ? manySuppliers.actions : []),
      ]}
      headerExtension={
        <View style={styles.filters}>
          <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
            {TABS.map((one) => (
              <FilterChip
                key={one.tab}
                label={countedLabel(one, assets)}
                selected={one.tab === tab && !showsBooks}
                onPress={() => showTab(one.tab)}
              />
            ))}
            <FilterChip label="Price books" selected={showsBooks} onPress={() => showTab(BOOKS_TAB)} />
          </HorizontalCarouselScrollView>
          {showsBooks ? null : <Unread assets={assets} kinds={isWaiting ? kinds.slice(1) : kinds} />}
        </View>
      }
    >
      {showsBooks ? (
        <PriceBooksSetupSection />
      ) : isWaiting ? (
        <Loaded from={first} what={LISTS[firstKind]}>
          {() => null}
        </Loaded>
      ) : (
        <AssetHubPanel
          kind={tab}
          assets={rows}
          catalogs={assets.catalogs}
          actions={actions}
          refreshing={first.isRefreshing}
          onRefresh={assets.reload}
          renderProductPanel={(asset, isTable) => (
            <ProductOverviewPanel
              context={{ kind: 'catalog', merchantId, catalogId: asset.catalogId }}
              productId={asset.entityId}
              version={asset.version}
              compact={!isTable}
              onOpenProduct={() => router.push(asset.href)}
            />
          )}
          empty={
            <EmptyState
              icon={ASSET_TYPE_META[firstKind].icon}
              title={search || (showsProducts && catalogId !== 'all') ? 'Nothing matches' : nothing}
            />
          }
          footer={showsProducts ? <ProductPager pages={pages} total={assets.productTotal} /> : <View />}
        />
      )}

      {manySuppliers.sheet}
      {dialog?.kind === 'pick' ? <PickAssetTypeSheet types={creatable} onClose={close} onPick={create} /> : null}
      {dialog?.kind === 'elsewhere' ? (
        <CreateAssetModal
          type={dialog.type}
          onClose={close}
          onContinue={() => {
            // The handler holds the dialog of its own render, so the type can still be read after
            // closing.
            close();
            router.push(dialog.type === 'staff' ? '/merchant/team' : '/merchant/add-product');
          }}
        />
      ) : null}
      {dialog?.kind === 'form' ? (
        <AssetForm
          merchantId={merchantId}
          draft={dialog.draft}
          onClose={close}
          onSaved={(type) => {
            // The saved asset may be of another kind than the tab in view: a warehouse made under
            // All moves the user to Warehouses.
            showTab(type);
            assets.reload();
          }}
        />
      ) : null}
      {dialog?.kind === 'packaging' ? (
        <PackagingSetupSheet
          merchantId={merchantId}
          asset={dialog.asset}
          onClose={close}
          onSaved={(count) => {
            // A save can change just the price and add no unit, so 0 has wording of its own.
            showSuccessToast(count === 0 ? 'Price saved.' : count === 1 ? '1 unit added.' : `${count} units added.`);
            finish();
          }}
        />
      ) : null}
      {dialog?.kind === 'confirm' ? (
        <ConfirmQuestion question={dialog.question} onClose={close} onDone={finish} />
      ) : null}
    </ReportScreenLayout>
  );
}

/** What can't be done is refused with its reason, and nothing is asked or sent. */
function useAssetActions(merchantId: string, open: (dialog: OpenDialog) => void): AssetActions {
  const screenExists = useScreenExists();
  const rights = useMerchantRights();
  const { role, gateRole, loading, unresolved } = usePermission();
  // Either right on products is enough for canUpdateOrDelete. The two loading flags go along
  // because the role may not be known yet when this is worked out.
  const mayChangeStatus = canDeactivateFromProductsList({
    salesRepReadOnly: role === 'agent',
    membershipRole: gateRole,
    canUpdateOrDelete: rights.can('products', 'update') || rights.can('products', 'delete'),
    loading,
    unresolved,
  });
  // The question comes as a function so that it is built just when it will be asked. An undefined
  // reason means that nothing stands in the way.
  const askUnless = (reason: string | undefined, question: () => Question) =>
    reason ? showWarningToast(reason) : open({ kind: 'confirm', question: question() });
  return {
    edit: (draft) => open({ kind: 'form', draft }),
    viewProduct: ({ href }) => router.push(href),
    // The id is encoded so that a slash or a question mark in it can't split the path.
    viewWarehouse: ({ entityId }) => router.push(`/merchant/warehouses/${encodeURIComponent(entityId)}`),
    openCatalog: screenExists('/merchant/catalogs') ? (id) => router.push(catalogProductsHref(id)) : undefined,
    setUpPackaging: (asset) => open({ kind: 'packaging', asset }),
    remove(asset) {
      // For products the refusal depends on who asks, for warehouses on the asset itself, which
      // brings its reason along. A product whose status may be changed falls through to undefined,
      // as do catalogs and suppliers.
      const refusal =
        asset.type === 'product' && !mayChangeStatus
          ? 'Only owners and managers can change product status.'
          : asset.type === 'warehouse'
            ? asset.deleteBlockReason
            : undefined;
      askUnless(refusal, () => removeQuestion(merchantId, asset));
    },
    // The reason travels with the asset, whatever its type, and is shown as it stands.
    toggle: (asset) => askUnless(asset.toggleBlockReason, () => toggleQuestion(merchantId, asset)),
    // No reason is looked up for retiring, so the question opens each time.
    retire: (asset) => askUnless(undefined, () => retireQuestion(merchantId, asset)),
  };
}

interface CatalogFilterProps {
  assets: Assets;
  catalogId: string;
  onChange(catalogId: string): void;
}

function CatalogFilter({ assets, catalogId, onChange }: CatalogFilterProps) {
  // A chosen filter of none stays on offer even when the assets report no loose products;
  // otherwise the select would hold a value without an option.
  const hasLoose = assets.hasLooseProducts || catalogId === 'none';
  return (
    <FilterSelect
      label="Catalog"
      value={catalogId}
      active={catalogId !== 'all'}
      options={[
        { value: 'all', label: 'All' },
        ...(hasLoose ? [{ value: 'none', label: 'No catalog' }] : []),
        ...(assets.catalogs ?? []).map(({ id, name }) => ({ value: id, label: name })),
      ]}
      onChange={onChange}
    />
  );
}

function countedLabel({ tab, label }: Tab, { counts }: Assets): string {
  // All has no count. An unknown count leaves the bare label, while a count of 0 is still shown
  // after the name.
  const count = tab === 'all' ? undefined : counts[tab];
  return count === undefined ? label : `${label} · ${formatCount(count)}`;
}

/** Lists that couldn't be read, beside those that were. */
function Unread({ assets, kinds }: { assets: Assets; kinds: readonly AssetKind[] }) {
  // Failures are told list by list, and the button calls the retry of that reading alone.
  return kinds
    .filter((kind) => assets.readings[kind].error)
    .map((kind) => (
      <Banner key={kind} tone="warning" title={`Couldn't load ${LISTS[kind]}`}>
        <Button size="sm" variant="outline" title="Try again" onPress={assets.readings[kind].retry} />
      </Banner>
    ));
}

const styles = StyleSheet.create({
  filters: { gap: 8 },
  chips: { flexDirection: 'row', gap: 8 },
});
