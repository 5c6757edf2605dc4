/*
 * Shows one product, in a store or in the catalog, from the route's parameters down to the sheets
 * that edit it. The route part waits for an id and a context; the screen then loads the page,
 * checks what the person may see and cuts their rights down in the read-only view. Data, rights,
 * reload and the sheet opener are bundled into one workspace object, which the summary, the open
 * tab and the editing sheets receive. The open tab lives in the route, while the open sheet is
 * state of the screen.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useKeptPrices } from '@/components/catalog/use-kept-prices';
import { useProductContext } from '@/components/catalog/use-product-context';
import { useProductWorkspacePermissions } from '@/components/catalog/use-product-permissions';
import { WhatStaysBanner } from '@/components/catalog/WhatStays';
import { Loaded, useLocalData, useServerData } from '@/components/data';
import { useIsInFront } from '@/components/data/in-front';
import { EmptyState } from '@/components/kit';
import { safeGoBack } from '@/components/navigation/safe-back';
import { showAlert } from '@/components/overlays/alerts';
import { PlaceOf, useProductPlace } from '@/components/place';
import { PrintPriceLabelModal } from '@/components/receipts/PrintPriceLabelModal';
import { type PageHeaderAction, ReportScreenLayout } from '@/components/report';
import { type ProductContext, routeText } from '@/lib/catalog/product-context';
import { mapDetailPermissions, productWorkspaceSections } from '@/lib/catalog/product-permissions';
import { canDeleteProducts, NO_DELETE_RIGHT } from '@/services/catalog/product-service/retire';
import { overviewCacheKey } from '@/services/catalog/workspace/overview-cache';
import { loadProductPage, PRODUCT_PAGE_TABLES } from '@/services/catalog/workspace/product-page';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';
import { ProductSummary } from './ProductSummary';
import { ImagesTab } from './photos/ImagesTab';
import { PriceSheet } from './price/PriceSheet';
import { PricesTab } from './price/PricesTab';
import { CategorySheet } from './sheets/CategorySheet';
import { DeleteSheet } from './sheets/DeleteSheet';
import { DetailsSheet } from './sheets/DetailsSheet';
import { StatusSheet } from './sheets/StatusSheet';
import { AvailabilityTab } from './tabs/AvailabilityTab';
import { DetailsTab } from './tabs/DetailsTab';
import { StockTab } from './tabs/StockTab';
import { openUnitsEditor, UnitsTab } from './tabs/UnitsTab';
import { WorkspaceTabBar } from './WorkspaceTabBar';
import type { SheetName, Workspace } from './workspace';
import { isSalesRepCatalogReadOnly, resolveWorkspaceTab, visibleWorkspaceTabs } from './workspace-tabs';

/**
 * Looked up with the key that resolveWorkspaceTab returns and with no fallback, so a tab key
 * without an entry here would leave nothing to render.
 */
const TABS = {
  details: DetailsTab,
  stock: StockTab,
  units: UnitsTab,
  prices: PricesTab,
  availability: AvailabilityTab,
  images: ImagesTab,
};

const leave = () => safeGoBack({ fallback: '/(tabs)/products' });

export function ProductDetailRoute() {
  const { id, tab } = useLocalSearchParams();
  const context = useProductContext();
  const productId = routeText(id);
  if (!productId || !context) return null;
  // The key ties the screen to one product in one context. When either changes, React mounts a new
  // screen, so an open sheet or half-typed input can't carry over to another product.
  return <ProductDetailScreen key={overviewCacheKey(context, productId)} {...{ productId, context, tab }} />;
}

/** The step back of a dialog that has just closed would take the tab back too. */
const showTab = (tab: string) => router.setParams({ tab });

export function ProductDetailScreen({
  productId,
  context,
  tab,
}: {
  productId: string;
  context: ProductContext;
  tab?: unknown;
}) {
  // The hooks run on every render, before the early returns below, and so have to cope with a page
  // that isn't loaded yet.
  const access = usePermission();
  const page = useProductPage(context, productId);
  const granted = useProductWorkspacePermissions(context, page.data?.model);
  // Until the page has loaded there is no model; the empty object makes both names undefined
  // instead of throwing.
  const { listings, product } = page.data?.model ?? {};
  const place = useProductPlace(context, listings, product?.currency_code);
  const workspaceMode = useWorkspaceModeStore((workspace) => workspace.mode);
  // One name, so two sheets can't be open together. A sheet is mounted only while its name stands
  // here, and so starts afresh each time it is opened.
  const [sheet, openSheet] = useState<SheetName | null>(null);

  // Comes before the check for data, so that somebody without the right gets the lock and not the
  // product or a loading error. Only a store is held back here; a catalog context goes on.
  if (context.kind === 'store' && !granted.canViewInventory) {
    return (
      <Frame loading={access.loading}>
        <EmptyState icon="lock-closed-outline" title="Ask a manager for access to the products." />
      </Frame>
    );
  }
  // Whatever the reason for having no data, it ends here, so the code below can count on
  // page.data.
  if (!page.data) {
    return (
      <Frame>
        <Loaded from={page} what="this product">
          {() => (
            <EmptyState icon="pricetags-outline" title="Product not found" actionLabel="Go back" onAction={leave} />
          )}
        </Loaded>
      </Frame>
    );
  }
  const isReadOnly = isSalesRepCatalogReadOnly({ memberRole: access.role, workspaceMode });
  // The read-only view starts from what mapDetailPermissions gives for null and keeps just
  // canViewInventory from the real grants. This has to happen before the sections are worked out,
  // because they decide which buttons and tabs appear.
  const permissions = isReadOnly
    ? { ...mapDetailPermissions(null), canViewInventory: granted.canViewInventory }
    : granted;
  const sections = productWorkspaceSections(context, permissions);
  // The page's data is spread first, so the names listed after it win over any of the same name in
  // it.
  const workspace = {
    ...page.data,
    context,
    permissions,
    sections,
    isReadOnly,
    reload: page.retry,
    openSheet,
  };
  return (
    <PlaceOf place={place}>
      <ProductWorkspace workspace={workspace} tab={tab} sheet={sheet} />
    </PlaceOf>
  );
}

/**
 * Both readers are called on each render, as the rules of hooks demand, and the one that doesn't
 * fit the context gets null for its key. A store's product is read through useLocalData with the
 * tables it depends on, a catalog's through useServerData.
 */
function useProductPage(context: ProductContext, productId: string) {
  const key = overviewCacheKey(context, productId);
  const read = () => loadProductPage(context, productId);
  const local = useLocalData(context.kind === 'store' ? key : null, PRODUCT_PAGE_TABLES, read);
  const server = useServerData(context.kind === 'catalog' ? key : null, read);
  // The units editor may have changed a catalog's product while this page was behind it.
  const isInFront = useIsInFront();
  // An effect event calls the latest retry without being a dependency, so a new retry function
  // doesn't set the effect off.
  const readAgain = useEffectEvent(server.retry);
  useEffect(() => {
    if (!isInFront) readAgain();
  }, [isInFront]);
  return context.kind === 'store' ? local : server;
}

/**
 * The page's shell for the states that have no product to name in the title.
 */
function Frame({ loading, children }: { loading?: boolean; children: ReactNode }) {
  return (
    <ReportScreenLayout title="Product" onBack={leave} loading={loading}>
      {children}
    </ReportScreenLayout>
  );
}

interface ProductWorkspaceProps {
  workspace: Workspace;
  /**
   * The raw route value, which may be missing, a list or an unknown word; it isn't used as a key
   * of TABS before resolveWorkspaceTab has turned it into one.
   */
  tab: unknown;
  sheet: SheetName | null;
}

/**
 * Mounted only once the product is there, so its hooks can read product.id without a guard.
 */
function ProductWorkspace({ workspace, tab, sheet }: ProductWorkspaceProps) {
  const { context, product, sections, isReadOnly, openSheet, reload } = workspace;
  // The list may be from when they still had the right.
  const kept = useKeptPrices(sections.canEditPrice ? context : null, product.id);
  const outlet = useAuthStore((auth) => auth.selectedStore);
  const actions = useHeaderActions(workspace);
  const tabs = visibleWorkspaceTabs({ sections, salesRepCatalogView: isReadOnly });
  const active = resolveWorkspaceTab(tab, tabs);
  // The capital letter matters: JSX takes a lowercase name for a built-in element. Another active
  // tab is another component, so React drops the old tab's local state on a switch.
  const Tab = TABS[active];
  return (
    <ReportScreenLayout
      title={product.name}
      subtitle={sections.isCatalog ? 'Catalog product, for every outlet' : (outlet?.name ?? undefined)}
      onBack={leave}
      actions={actions}
      headerStyle={styles.page}
      bodyStyle={[styles.page, styles.body]}
      banner={
        kept.length > 0 ? (
          <WhatStaysBanner
            context={context}
            productId={product.id}
            kept={kept}
            onChangeUnit={(uomId) => openUnitsEditor(workspace, uomId)}
            onFollowed={reload}
          />
        ) : null
      }
    >
      <ProductSummary {...workspace} />
      <WorkspaceTabBar tabs={tabs} active={active} onChange={showTab} />
      <Tab {...workspace} />

      {sheet === 'details' ? <DetailsSheet {...workspace} /> : null}
      {sheet === 'category' ? <CategorySheet {...workspace} /> : null}
      {sheet === 'price' ? <PriceSheet {...workspace} /> : null}
      {sheet === 'status' ? <StatusSheet {...workspace} /> : null}
      {sheet === 'delete' ? <DeleteSheet {...workspace} onDeleted={leave} /> : null}
      {sheet === 'label' ? <PrintPriceLabelModal visible products={[product]} onClose={() => openSheet(null)} /> : null}
    </ReportScreenLayout>
  );
}

function useHeaderActions({ sections, isReadOnly, openSheet }: Workspace): PageHeaderAction[] {
  const { role, grantCache } = usePermission();
  const actions: PageHeaderAction[] = [];
  if (sections.showPrintLabel && !isReadOnly) {
    actions.push({ key: 'label', label: 'Print label', icon: 'print-outline', onPress: () => openSheet('label') });
  }
  if (sections.showDelete && sections.canEditDetails) {
    // The right to delete is tested on the press. Somebody without it still sees the button and is
    // told why it does nothing for them.
    const onPress = () =>
      canDeleteProducts(role, grantCache) ? openSheet('delete') : showAlert('Permission required', NO_DELETE_RIGHT);
    actions.push({ key: 'delete', label: 'Delete', icon: 'trash-outline', onPress });
  }
  return actions;
}

/**
 * With 1400 points to fill, the page is 1120 wide with 140 free on either side; with 390 it takes
 * all 390.
 */
const styles = StyleSheet.create({
  page: { width: '100%', maxWidth: 1120, alignSelf: 'center' },
  body: { gap: 12 },
});
