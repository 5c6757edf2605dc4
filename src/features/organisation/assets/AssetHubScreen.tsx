import { router, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { ProductOverviewPanel } from '@/components/catalog/overview/ProductOverviewPanel';
import { Loaded } from '@/components/data';
import { Banner, Button, EmptyState, FilterChip } from '@/components/kit';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { ConfirmDeleteModal } from '@/components/organisation/dialogs/ConfirmDeleteModal';
import { CreateCatalogModal } from '@/components/organisation/dialogs/CreateCatalogModal';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { HorizontalCarouselScrollView, ReportScreenLayout } from '@/components/report';
import { ASSET_TYPE_META, type AssetType } from '@/lib/organisation/asset-types';
import { canDeactivateFromProductsList } from '@/lib/permissions/roles';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import {
  createMerchantCatalog,
  createMerchantSupplier,
  updateMerchantCatalog,
  updateMerchantSupplier,
} from '@/services/catalog/business-api-service';
import { catalogProductsHref } from '@/services/catalog/catalog-routes';
import { triggerForegroundSync } from '@/services/local-write';
import {
  type MerchantAsset,
  type ProductAsset,
  removeAsset,
  removeLabelOf,
  retireProductAsset,
  toggleWarehouseAsset,
} from '@/services/organisation/assets';
import { createWarehouse, updateWarehouse } from '@/services/stock/warehouses';
import { applyRetiredCatalogProductLocally } from '@/services/sync/sync-apply/retired-products';
import { useResponsive } from '@/theme/responsive';
import { ProductPager, useProductPages, useSettled } from '../product-pages';
import { AssetHubPanel } from './AssetHubPanel';
import type { AssetActions } from './cells';
import { CreateSupplierModal } from './dialogs/CreateSupplierModal';
import { CreateWarehouseModal } from './dialogs/CreateWarehouseModal';
import { CreateAssetModal, PickAssetTypeSheet, type TypeMadeElsewhere } from './dialogs/PickAssetTypeSheet';
import { PackagingSetupSheet } from './PackagingSetupSheet';
import { type AssetKind, type Assets, useAssets } from './use-assets';

const TITLE = 'Assets setup';
const TABS = [
  ['catalog', 'Catalogs'],
  ['warehouse', 'Warehouses'],
  ['supplier', 'Suppliers'],
  ['product', 'Products'],
  ['all', 'All'],
] as const;
type Tab = (typeof TABS)[number][0];

const NOTHING: Record<AssetKind, string> = {
  catalog: 'No catalogs yet',
  warehouse: 'No warehouses yet',
  supplier: 'No suppliers yet',
  product: 'No products yet',
};
const LISTS: Record<AssetKind, string> = {
  catalog: 'the catalogs',
  warehouse: 'the warehouses',
  supplier: 'the suppliers',
  product: 'the products',
};

/** Everything that the organisation shares between its outlets, in one place. */
export function AssetHubScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  if (merchantId) return <AssetHub key={merchantId} merchantId={merchantId} />;
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} loading={loading}>
      <EmptyState icon="business-outline" title="No organisation yet." />
    </ReportScreenLayout>
  );
}

/** What is being made or edited; without an asset it is new. */
type Form = { type: Exclude<AssetKind, 'product'>; asset?: MerchantAsset };
type Open =
  | { kind: 'pick' }
  | { kind: 'elsewhere'; type: TypeMadeElsewhere }
  | { kind: 'packaging'; asset: ProductAsset }
  | { kind: 'confirm'; question: Question };

interface Question {
  title: string;
  message: string;
  label: string;
  isHarmless?: boolean;
  code?: string;
  failure: string;
  /** Gives the words for what was done. */
  run(): Promise<string>;
}

/** Letters and digits that nobody takes for another. */
const CODE_SIGNS = 'ACDEFHJKLMNPRTUVWXY34679';
const newCode = () =>
  Array.from({ length: 5 }, () => CODE_SIGNS[Math.floor(Math.random() * CODE_SIGNS.length)]).join('');

function AssetHub({ merchantId }: { merchantId: string }) {
  const onBack = useSafeBackHandler();
  const params = useLocalSearchParams<{ tab?: string }>();
  const tab: Tab = TABS.find(([id]) => id === params.tab)?.[0] ?? 'catalog';
  const [search, setSearch] = useState('');
  const [catalogId, setCatalogId] = useState('all');
  const pages = useProductPages();
  const [form, setForm] = useState<Form | null>(null);
  const [open, setOpen] = useState<Open | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  const { isMobile } = useResponsive();
  const screenExists = useScreenExists();
  const rights = useMerchantRights();
  const permission = usePermission();
  const wanted = useSettled(search);
  const assets = useAssets(merchantId, { catalogId, search: wanted, page: pages.page, size: pages.size });
  pages.keepWithin(assets.freshTotal);

  const showTab = (next: Tab) => router.setParams({ tab: next });
  const close = () => setOpen(null);
  const ask = (question: Question) => setOpen({ kind: 'confirm', question });
  const confirm = async ({ run, failure }: Question) => {
    setIsBusy(true);
    try {
      showSuccessToast(await run());
      close();
      assets.reload();
    } catch (error) {
      showWarningToast(messageOr(error, failure));
    }
    setIsBusy(false);
  };
  const mayChangeStatus = () =>
    canDeactivateFromProductsList({
      salesRepReadOnly: permission.role === 'agent',
      membershipRole: permission.role,
      canUpdateOrDelete: rights.can('products', 'update') || rights.can('products', 'delete'),
      loading: permission.loading,
      unresolved: permission.unresolved,
    });

  const actions: AssetActions = {
    view: (asset) => (asset.type === 'product' ? router.push(asset.href) : setForm({ type: asset.type, asset })),
    viewWarehouse: ({ entityId }) => router.push(`/merchant/warehouses/${encodeURIComponent(entityId)}`),
    openCatalog: screenExists('/merchant/catalogs') ? (id) => router.push(catalogProductsHref(id)) : undefined,
    setUpPackaging: (asset) => setOpen({ kind: 'packaging', asset }),
    remove(asset) {
      const label = removeLabelOf(asset);
      const reason = asset.type === 'warehouse' ? asset.deleteBlockReason : undefined;
      if (reason) return showWarningToast(reason);
      if (asset.type === 'product' && !mayChangeStatus())
        return showWarningToast('Only owners and managers can change product status.');
      ask({
        title: `${label} ${asset.name}?`,
        message: REMOVE_MESSAGES[asset.type === 'product' && !asset.isActive ? 'activate' : asset.type],
        label,
        isHarmless: label === 'Activate',
        failure: 'Delete failed.',
        run: () => removeAsset(merchantId, asset),
      });
    },
    toggle(asset) {
      if (asset.toggleBlockReason) return showWarningToast(asset.toggleBlockReason);
      ask({
        title: `${asset.isActive ? 'Disable' : 'Enable'} ${asset.name}?`,
        message: asset.isActive
          ? 'It stays in this library. Receiving, transfers in, and new outlet links skip it until you enable it again.'
          : 'It can receive stock and be linked to outlets again.',
        label: asset.isActive ? 'Disable' : 'Enable',
        isHarmless: !asset.isActive,
        failure: 'Could not update warehouse.',
        run: () => toggleWarehouseAsset(merchantId, asset),
      });
    },
    retire: (asset) =>
      ask({
        title: `Delete ${asset.name}?`,
        message: 'It leaves the catalog and every outlet, with its stock. This can’t be undone. Past sales keep it.',
        label: 'Delete',
        code: newCode(),
        failure: 'Could not delete product.',
        async run() {
          const message = await retireProductAsset(merchantId, asset);
          await applyRetiredCatalogProductLocally(asset.entityId, 'local-write').catch((error) =>
            console.warn('[AssetHub] Local retire apply failed', error),
          );
          triggerForegroundSync().catch((error) =>
            console.warn('[AssetHub] Foreground sync after retire failed', error),
          );
          return message;
        },
      }),
  };

  const create = (type: AssetType) => {
    if (type === 'product' || type === 'staff') setOpen({ kind: 'elsewhere', type });
    else setForm({ type });
  };
  /** Tells how it went; a failure leaves the form open with what was typed. */
  const save = async (type: Form['type'], work: Promise<{ name: string }>) => {
    const done = form?.asset ? 'updated' : 'created';
    const { name } = await work.catch((error) => {
      showWarningToast(messageOr(error, `Could not ${form?.asset ? 'update' : 'create'} ${type}.`));
      throw error;
    });
    showSuccessToast(`${ASSET_TYPE_META[type].label} “${name}” ${done}.`);
    showTab(type);
    assets.reload();
  };
  const closeForm = () => setForm(null);
  const id = form?.asset?.entityId;

  const kinds: readonly AssetKind[] = tab === 'all' ? ['product', 'catalog', 'warehouse', 'supplier'] : [tab];
  const rows = kinds.flatMap((kind): MerchantAsset[] => assets.rows[kind]);
  const first = assets.readings[kinds[0] ?? 'catalog'];
  const showsProducts = kinds.includes('product');

  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="What your outlets share"
      onBack={onBack}
      scrollable={false}
      searchQuery={search}
      onSearchChange={(text) => {
        setSearch(text);
        pages.setPage(1);
      }}
      searchPlaceholder="Search by name or code"
      searchAccessoryPlacement={isMobile ? 'below' : 'beside'}
      searchAccessory={
        showsProducts ? (
          <FilterSelect
            label="Catalog"
            value={catalogId}
            active={catalogId !== 'all'}
            options={[
              { value: 'all', label: 'All' },
              ...(assets.hasLooseProducts || catalogId === 'none' ? [{ value: 'none', label: 'No catalog' }] : []),
              ...(assets.catalogs ?? []).map(({ id: value, name }) => ({ value, label: name })),
            ]}
            onChange={(next) => {
              setCatalogId(next);
              pages.setPage(1);
            }}
          />
        ) : undefined
      }
      actions={[
        {
          key: 'create',
          label: tab === 'all' ? 'Create' : `New ${tab}`,
          icon: 'add',
          primary: true,
          onPress: () => (tab === 'all' ? setOpen({ kind: 'pick' }) : create(tab)),
        },
      ]}
      headerExtension={
        <View style={styles.filters}>
          <HorizontalCarouselScrollView contentContainerStyle={styles.chips}>
            {TABS.map(([key, label]) => (
              <FilterChip
                key={key}
                label={countedLabel(label, key === 'all' ? undefined : assets.counts[key])}
                selected={key === tab}
                onPress={() => showTab(key)}
              />
            ))}
          </HorizontalCarouselScrollView>
          <Unread assets={assets} kinds={kinds.slice(1)} />
        </View>
      }
    >
      {first.data === undefined && rows.length === 0 ? (
        <Loaded from={first} what={LISTS[kinds[0] ?? 'catalog']}>
          {() => null}
        </Loaded>
      ) : (
        <AssetHubPanel
          kind={tab}
          assets={rows}
          catalogs={assets.catalogs}
          actions={actions}
          isRefreshing={first.isRefreshing}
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
              icon={ASSET_TYPE_META[tab === 'all' ? 'catalog' : tab].icon}
              title={search || catalogId !== 'all' ? 'Nothing matches' : NOTHING[tab === 'all' ? 'catalog' : tab]}
            />
          }
          footer={showsProducts ? <ProductPager pages={pages} total={assets.productTotal} /> : <View />}
        />
      )}

      {open?.kind === 'pick' ? <PickAssetTypeSheet onClose={close} onPick={create} /> : null}
      {open?.kind === 'elsewhere' ? (
        <CreateAssetModal
          type={open.type}
          onClose={close}
          onContinue={() => {
            close();
            router.push(open.type === 'staff' ? '/merchant/team' : '/merchant/add-product');
          }}
        />
      ) : null}
      {open?.kind === 'packaging' ? (
        <PackagingSetupSheet
          merchantId={merchantId}
          asset={open.asset}
          currency={assets.catalogs?.find(({ id: own }) => own === open.asset.catalogId)?.currency_code ?? null}
          onClose={close}
          onSaved={(count) => {
            close();
            showSuccessToast(count === 1 ? '1 unit added.' : `${count} units added.`);
            assets.reload();
          }}
        />
      ) : null}
      {open?.kind === 'confirm' ? (
        <ConfirmDeleteModal
          title={open.question.title}
          message={open.question.message}
          confirmLabel={open.question.label}
          isHarmless={open.question.isHarmless}
          busy={isBusy}
          confirmPhrase={open.question.code}
          confirmAsCode
          onClose={close}
          onConfirm={() => void confirm(open.question)}
        />
      ) : null}
      {form?.type === 'catalog' ? (
        <CreateCatalogModal
          visible
          initial={form.asset?.type === 'catalog' ? form.asset.record : undefined}
          onClose={closeForm}
          onCreate={(draft) =>
            save(
              'catalog',
              id ? updateMerchantCatalog(merchantId, id, draft) : createMerchantCatalog(merchantId, draft),
            )
          }
        />
      ) : null}
      {form?.type === 'warehouse' ? (
        <CreateWarehouseModal
          initial={form.asset?.type === 'warehouse' ? form.asset.record : undefined}
          onClose={closeForm}
          onGpsError={(message) => showWarningToast(message)}
          onCreate={(draft) => {
            const fields = { ...draft, merchant_id: merchantId };
            return save('warehouse', id ? updateWarehouse(id, fields) : createWarehouse(fields));
          }}
        />
      ) : null}
      {form?.type === 'supplier' ? (
        <CreateSupplierModal
          initial={form.asset?.type === 'supplier' ? form.asset.record : undefined}
          onClose={closeForm}
          onCreate={(draft) =>
            save(
              'supplier',
              id ? updateMerchantSupplier(merchantId, id, draft) : createMerchantSupplier(merchantId, draft),
            )
          }
        />
      ) : null}
    </ReportScreenLayout>
  );
}

const REMOVE_MESSAGES = {
  product: 'No outlet sells it until you activate it again.',
  activate: 'Outlets that list it can sell it again.',
  catalog: 'No outlet can be given this catalog any more.',
  warehouse: 'It leaves the library for good.',
  supplier: 'It leaves the library for good. Past deliveries keep its name.',
};

const countedLabel = (label: string, count?: number) =>
  count === undefined ? label : `${label} · ${formatCount(count)}`;

/** Lists that couldn't be read, beside those that were. */
function Unread({ assets, kinds }: { assets: Assets; kinds: readonly AssetKind[] }) {
  return kinds
    .filter((kind) => assets.readings[kind].error && assets.readings[kind].data === undefined)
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
