/*
 * Shows the active merchant's catalogs and lets people with the create right add one. The screen
 * first settles who is asking: without a merchant id or the read right it shows a locked state in
 * place of the list. Otherwise the rows go to CatalogList, which draws a table on desktop and a
 * list elsewhere, and a press on a row routes to that catalog's products. After a successful
 * creation the reading is asked to run again, so the new catalog arrives from the server instead
 * of being added locally.
 */
import { router } from 'expo-router';
import { type ReactElement, useState } from 'react';
import { Loaded, useServerData } from '@/components/data';
import { EmptyState, StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { LongList, LongTable, type LongTableColumn, RowText } from '@/components/kit/LongList';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { type CatalogDraft, CreateCatalogModal } from '@/components/organisation/dialogs/CreateCatalogModal';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showAlert } from '@/components/overlays/alerts';
import { ReportScreenLayout } from '@/components/report';
import { formatCatalogProductCount } from '@/lib/organisation/product-counts';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import {
  createMerchantCatalog,
  listMerchantCatalogs,
  type MerchantCatalog,
} from '@/services/catalog/business-api-service';
import { catalogProductsHref } from '@/services/catalog/catalog-routes';
import { useResponsive } from '@/theme/responsive';

const TITLE = 'Catalogs';

/** What the organisation's outlets can sell, in one list or in several. */
export function CatalogsScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  const rights = useMerchantRights();
  const mayRead = rights.can('products', 'read');
  // The key stays null until there is both a merchant and the right to read. The hook stands above
  // the early return because hooks have to run in the same order on every render, and that is also
  // why merchantId still needs its fallback here.
  const reading = useServerData(merchantId && mayRead ? `merchant-catalogs:${merchantId}` : null, () =>
    listMerchantCatalogs(merchantId ?? ''),
  );
  const [isCreating, setIsCreating] = useState(false);

  // Also taken while the merchant or the rights are still loading, which is why the layout gets
  // both loading flags. Below this point merchantId is a non-empty string, and the closures rely
  // on that.
  if (!merchantId || !mayRead) {
    return (
      <ReportScreenLayout title={TITLE} onBack={onBack} loading={loading || rights.loading}>
        <EmptyState icon="lock-closed-outline" title="Ask a manager for access to the catalogs." />
      </ReportScreenLayout>
    );
  }
  const mayCreate = rights.can('products', 'create');
  // Shows the alert itself and then throws again, so that the modal which awaits it can tell a
  // failed creation from a finished one. The list is read again only after a success.
  const create = async (draft: CatalogDraft) => {
    try {
      await createMerchantCatalog(merchantId, draft);
    } catch (error) {
      showAlert('Error', messageOr(error, 'Could not create catalog'));
      throw error;
    }
    reading.retry();
  };
  const open = () => setIsCreating(true);
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle="What your outlets can sell"
      onBack={onBack}
      actions={
        mayCreate ? [{ key: 'new', label: 'New catalog', icon: 'add', primary: true, onPress: open }] : undefined
      }
      scrollable={false}
    >
      {reading.data ? (
        <CatalogList
          catalogs={reading.data}
          empty={
            <EmptyState
              icon="albums-outline"
              title="No catalogs yet"
              description="A catalog holds the products that one or more outlets sell."
              actionLabel={mayCreate ? 'New catalog' : undefined}
              onAction={open}
            />
          }
        />
      ) : (
        <Loaded from={reading} what="the catalogs">
          {() => null}
        </Loaded>
      )}
      <CreateCatalogModal visible={isCreating} onClose={() => setIsCreating(false)} onCreate={create} />
    </ReportScreenLayout>
  );
}

/**
 * Two outlets give `A · B`. An empty array joins to an empty string, which is falsy, so the
 * sentence takes its place and the result is never blank.
 */
const soldBy = ({ assigned_stores }: MerchantCatalog) =>
  assigned_stores.map(({ name }) => name).join(' · ') || 'No outlet sells from it';
/**
 * Being archived outweighs being the default: an inactive catalog reads 'Archived' even with
 * is_default set. An active one that is not the default gives undefined, which leaves the badge
 * out.
 */
const stateOf = ({ is_active, is_default }: MerchantCatalog) =>
  is_active ? (is_default ? 'Default' : undefined) : 'Archived';

/**
 * Has to stay below soldBy, because the array is built when the module loads and reads that
 * constant at once. stateOf is different: it is only looked up when a cell renders.
 */
const COLUMNS: readonly LongTableColumn<MerchantCatalog>[] = [
  {
    label: 'Catalog',
    width: 220,
    isKept: true,
    render: (catalog) => {
      const state = stateOf(catalog);
      return (
        <>
          <RowText weight="semiBold">{catalog.name}</RowText>
          {state ? <StatusBadge label={state} tone={catalog.is_active ? 'primary' : 'neutral'} /> : null}
        </>
      );
    },
  },
  { label: 'Code', width: 90, render: ({ code }) => code || '—' },
  { label: 'Outlets', width: 320, render: soldBy },
  {
    label: 'Products',
    width: 110,
    isFigure: true,
    isKept: true,
    render: ({ product_count }) => formatCount(product_count),
  },
];

/**
 * The empty state is passed in ready-made, because whether it offers a button depends on the
 * create right, which the screen has worked out. Both layouts share keyOf and open, so a row
 * behaves alike in either.
 */
function CatalogList({ catalogs, empty }: { catalogs: readonly MerchantCatalog[]; empty: ReactElement }) {
  const { isDesktop } = useResponsive();
  const open = ({ id }: MerchantCatalog) => router.push(catalogProductsHref(id));
  const keyOf = ({ id }: MerchantCatalog) => id;
  if (isDesktop) return <LongTable rows={catalogs} keyOf={keyOf} columns={COLUMNS} onRowPress={open} empty={empty} />;
  // A narrow row has no columns, so the product count and the outlets share the subtitle, and the
  // catalog's code is left out. The subtitle may wrap because the list of outlet names has no
  // upper length.
  return (
    <LongList
      rows={catalogs}
      keyOf={keyOf}
      empty={empty}
      renderRow={(catalog) => (
        <AvatarListRow
          variant="inset"
          title={catalog.name}
          titleBadge={stateOf(catalog)}
          subtitle={[formatCatalogProductCount(catalog.product_count), soldBy(catalog)].join(' · ')}
          subtitleWraps
          avatarSeed={catalog.id}
          avatarIcon="albums-outline"
          showChevron
          onPress={() => open(catalog)}
        />
      )}
    />
  );
}
