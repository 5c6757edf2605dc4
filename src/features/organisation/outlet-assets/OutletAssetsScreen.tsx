/*
 * Lists the merchant's outlets with the catalog each sells from, and lets the open one be given
 * another. Outlets and catalogs are read together, and the link between them is worked out from
 * the stores that a catalog names, not from the outlet. The open row decides which outlet the
 * detail edits. A save there asks first, writes the change and then has the reading done again,
 * which is how the list gets the new catalog name.
 */
import { useState } from 'react';
import { FlatList } from 'react-native';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { isMerchantDark } from '@/components/organisation/chrome/tokens';
import { confirmCatalogChange } from '@/components/organisation/confirm-catalog-change';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { showAlert } from '@/components/overlays/alerts';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { changesSince } from '@/lib/values/changes';
import { messageOr } from '@/lib/values/error-message';
import { listMerchantCatalogs, type MerchantCatalog, putOutletAssets } from '@/services/catalog/business-api-service';
import { loadMerchantOutlets, type OutletSummary } from '@/services/organisation/outlets';
import { rememberStoreCatalog } from '@/services/sync/store-catalog';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { CatalogAssignmentPane } from './CatalogAssignmentPane';

/**
 * Takes the first catalog that names the outlet, and gives undefined when none does. The list, the
 * count and the detail all go through it, so they agree.
 */
const catalogOf = (catalogs: readonly MerchantCatalog[], outletId: string) =>
  catalogs.find(({ assigned_stores }) => assigned_stores.some(({ id }) => id === outletId));

/** Which outlet sells from which catalog. */
export function OutletAssetsScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId } = useActiveMerchantId();
  const reading = useServerData(merchantId && `outlet-assets:${merchantId}`, async () => {
    // Either call failing fails the whole reading, as outlets and catalogs can't be matched with
    // half of it.
    const [{ outlets }, catalogs] = await Promise.all([
      loadMerchantOutlets(merchantId),
      listMerchantCatalogs(merchantId ?? ''),
    ]);
    return { outlets, catalogs };
  });
  // Empty lists stand in until the data is there, because the row hook and the count below run on
  // every render, loaded or not.
  const { outlets = [], catalogs = [] } = reading.data ?? {};
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const openRow = useOpenRow({
    first: outlets[0]?.id,
    isSplit,
    isThere: (id) => outlets.some((one) => one.id === id),
    search: null,
  });
  const open = outlets.find(({ id }) => id === openRow.id);
  const without = outlets.filter(({ id }) => !catalogOf(catalogs, id)).length;

  return (
    <ReportScreenLayout
      title="Outlet assets"
      subtitle={without > 0 ? `${without} without a catalog` : 'Which catalog each outlet sells from'}
      onBack={onBack}
      scrollable={false}
    >
      <Loaded from={reading} what="the outlets">
        {() => (
          <MasterDetailShell
            {...PATTERN_B}
            framed
            master={
              <FlatList
                data={outlets}
                keyboardShouldPersistTaps="handled"
                keyExtractor={({ id }) => id}
                ItemSeparatorComponent={CrmListDivider}
                renderItem={({ item }) => (
                  <AvatarListRow
                    variant="inset"
                    title={item.name}
                    subtitle={catalogOf(catalogs, item.id)?.name ?? 'No catalog'}
                    selected={item.id === open?.id}
                    showChevron
                    onPress={() => openRow.open(item.id)}
                  />
                )}
                ListEmptyComponent={<EmptyState icon="storefront-outline" title="No outlets yet" />}
              />
            }
            hasSelection={Boolean(open)}
            detail={
              open &&
              merchantId && (
                <Assignment
                  key={open.id}
                  merchantId={merchantId}
                  outlet={open}
                  catalogs={catalogs}
                  onSaved={reading.retry}
                />
              )
            }
            emptyDetail={<EmptyState icon="git-network-outline" title="Select an outlet to choose its catalog." />}
            page={{ title: open?.name ?? '', onClose: openRow.close }}
          />
        )}
      </Loaded>
    </ReportScreenLayout>
  );
}

interface AssignmentProps {
  merchantId: string;
  outlet: OutletSummary;
  catalogs: readonly MerchantCatalog[];
  onSaved: () => void;
}

/**
 * Mounted with the outlet's id as its key, so opening another outlet starts afresh, with nothing
 * of the former one's choice carried over.
 */
function Assignment({ merchantId, outlet, catalogs, onSaved }: AssignmentProps) {
  const isDark = isMerchantDark(useThemeColor());
  const savedId = catalogOf(catalogs, outlet.id)?.id ?? '';
  // Null means that nothing was picked yet, which '' couldn't say, as that stands for an outlet
  // without a catalog. With 'a' saved, the pane shows 'a' and can't save; picking 'b' gives it an
  // `onSave`, and picking 'a' again takes it away.
  const [chosenId, setChosenId] = useState<string | null>(null);
  const [saving, setSaving] = useState(false);
  const catalogId = chosenId ?? savedId;

  const save = async () => {
    // Its question takes a call or two to prepare.
    setSaving(true);
    // A refused question returns from inside the `try`, so `finally` still ends the saving state.
    // Noting the catalog for the open till has a `catch` of its own: by then `putOutletAssets` has
    // gone through, and a failure to note it shouldn't be reported as a failed save.
    try {
      if (!(await confirmCatalogChange(merchantId, outlet.id, catalogId))) return;
      await putOutletAssets(merchantId, outlet.id, changesSince({ catalog_id: savedId }, { catalog_id: catalogId }));
      // The open till shouldn't sell from the old list until its next sync.
      if (useAuthStore.getState().selectedStore?.id === outlet.id)
        await rememberStoreCatalog(outlet.id, catalogId).catch((error) =>
          console.warn('[OutletAssets] The new catalog could not be noted here', error),
        );
      showAlert('Saved', 'Outlet catalog updated');
      onSaved();
    } catch (error) {
      showAlert('Error', messageOr(error, 'Could not save'));
    } finally {
      setSaving(false);
    }
  };

  // An inactive catalog isn't offered unless it is the current choice, which has to stay in the
  // list to be shown as checked. `loading` is false because the catalogs are already read when
  // this is mounted.
  return (
    <CatalogAssignmentPane
      outletName={outlet.name}
      isDark={isDark}
      loading={false}
      saving={saving}
      catalogs={catalogs.filter(({ id, is_active }) => is_active || id === catalogId)}
      catalogId={catalogId}
      onCatalogId={setChosenId}
      onSave={catalogId === savedId ? undefined : () => void save()}
    />
  );
}
