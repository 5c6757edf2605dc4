/*
 * Shows the stock of one van as a searchable list, read from the device's own tables. A separate
 * hook asks the server to refresh the user's own van; the list itself comes from the local read.
 * The local read is keyed by store, user, rights and chosen van, so a change in one of them asks a
 * new question. The last stock read is held in state and stays on screen until the next arrives,
 * and the search, the counts and the van selector all work on that copy.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import type { IconName } from '@/components/base/Icon';
import { ProductListThumb } from '@/components/catalog/ProductListThumb';
import { Loaded, useIsInFront, useLocalData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { LongList } from '@/components/kit/LongList';
import { Hint } from '@/components/kit/Words';
import { ReportScreenLayout } from '@/components/report';
import {
  canSeeEveryFieldStock,
  FIELD_STOCK_EMPTY_CATALOG_TITLE,
  FIELD_STOCK_EMPTY_MESSAGE,
  FIELD_STOCK_UNASSIGNED_MESSAGE,
} from '@/lib/field/field-selling';
import {
  displayVanInventoryName,
  filterVanStockBySearch,
  vanStockCountsLabel,
  vanStockRowSubtitle,
  vanStockUnitCount,
} from '@/lib/field/van-inventory';
import { loadVanStock, refreshOwnVan } from '@/services/stock/vans/van-stock';
import { useAuthStore } from '@/stores/auth-store';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

const TITLE = 'Van Inventory';
const TABLES = ['inventory_locations', 'inventory_balances', 'products', 'product_uom_stacks'];

/** What the rep's van holds. Who looks after all vans and has none sees them one at a time. */
export function FieldStockScreen() {
  const storeId = useAuthStore((auth) => auth.currentStoreId ?? '');
  const userId = useAuthStore((auth) => auth.user?.id ?? '');
  const isField = useWorkspaceModeStore((workspace) => workspace.mode === 'field');
  const { can, role, loading } = usePermission();
  const seesAll = canSeeEveryFieldStock(can);
  // One of three grounds is enough: field mode, the agent role, or the right to see every van. The
  // same flag gates the server refresh and the local read, so neither runs for someone who may not
  // look.
  const mayView = isField || role === 'agent' || seesAll;
  const [chosenId, setChosenId] = useState<string | null>(null);
  const [query, setQuery] = useState('');
  const own = useOwnVanRefresh(mayView ? storeId : '');
  const question = { storeId, userId, seesAll, chosenId };
  // The key carries every input of loadVanStock, chosenId included, so choosing another van
  // changes the key. It is null until store, user and permission are all there.
  const key = storeId && userId && mayView ? JSON.stringify(question) : null;
  const read = useLocalData(key, TABLES, () => loadVanStock(question));
  // What is shown stays while another van is read.
  const [shownStock, setShownStock] = useState(read.data);
  // State is set during render, which React allows for a component's own state as long as a
  // condition ends it. Here the comparison does: on the next pass both sides are the same object.
  // Without it the component would render without end.
  if (read.data && read.data !== shownStock) setShownStock(read.data);
  const stock = read.data ?? shownStock;

  // This return has to stay below the hooks, since React needs them called in the same order on
  // each render. While the permission is still loading the layout stays blank, so a person who
  // turns out to be allowed doesn't first see a refusal.
  if (!mayView)
    return (
      <ReportScreenLayout title={TITLE}>
        {loading ? null : (
          <WhatToDo
            icon="lock-closed-outline"
            title="Van Inventory unavailable"
            sentence="You don’t have permission to view Van Inventory."
          />
        )}
      </ReportScreenLayout>
    );

  // Before the first stock arrives both lists default to empty. The search field and the van
  // selector then stay hidden, because they need at least one line and at least two choices.
  const { van, choices = [], lines = [] } = stock ?? {};
  // The search narrows only the rows. The counts in the subtitle come from the full list and don't
  // move while someone types.
  const shown = filterVanStockBySearch(lines, query);
  // What has run out is listed, and not counted.
  const held = lines.filter((line) => line.quantity_base > 0);
  // With quantities 5, 0 and 2, held has two lines, so the label is built from 2 products,
  // although the list still shows three rows.
  const counts = vanStockCountsLabel(held.length, vanStockUnitCount(held));
  const name = (of: { name: string | null }) => displayVanInventoryName(of.name);
  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={van ? `${name(van)} · ${counts}` : ' '}
      searchQuery={query}
      onSearchChange={lines.length > 0 ? setQuery : undefined}
      searchPlaceholder="Search products…"
      headerExtension={
        choices.length > 1 ? (
          <FilterSelect
            label="Van"
            value={van?.id ?? ''}
            options={choices.map((choice) => ({ value: choice.id, label: name(choice) }))}
            onChange={setChosenId}
          />
        ) : null
      }
      scrollable={false}
    >
      {stock ? (
        <LongList
          rows={shown}
          keyOf={(line) => line.product_id}
          refreshing={own.isRefreshing}
          onRefresh={own.refresh}
          empty={<Nothing hasVan={Boolean(van)} hasLines={lines.length > 0} />}
          renderRow={(item) => (
            <AvatarListRow
              variant="inset"
              title={item.product_name || 'Product'}
              subtitle={vanStockRowSubtitle(item) ?? undefined}
              leading={
                <ProductListThumb
                  name={item.product_name}
                  seed={item.product_id}
                  size={40}
                  imageUrl={item.image_url}
                  thumbnailUrl={item.image_thumbnail_url}
                  localPath={item.image_path}
                />
              }
              trailingValue={item.heldLabel}
            />
          )}
        />
      ) : (
        <Loaded from={read} what="Van Inventory">
          {() => null}
        </Loaded>
      )}
    </ReportScreenLayout>
  );
}

/** The server is asked on each way in: what it knows is kept here for the road. */
function useOwnVanRefresh(storeId: string) {
  // Being in front is a dependency of the effect, so coming back to the screen asks again even
  // though the store is the same. An empty store id skips the request.
  const isInFront = useIsInFront();
  const [isRefreshing, setIsRefreshing] = useState(false);
  useEffect(() => {
    if (isInFront && storeId) void refreshOwnVan(storeId);
  }, [isInFront, storeId]);
  // Only a pull by hand shows the spinner; the request made on entry runs silently. The finally
  // clause takes the spinner away after a failure as well as after a success.
  const refresh = () => {
    setIsRefreshing(true);
    void refreshOwnVan(storeId).finally(() => setIsRefreshing(false));
  };
  return { isRefreshing, refresh };
}

/**
 * The order of the checks matters: if the van has lines, an empty list can only come from the
 * search. Only after that is a van with nothing in it told apart from having no van at all.
 */
function Nothing({ hasVan, hasLines }: { hasVan: boolean; hasLines: boolean }) {
  if (hasLines) return <EmptyState icon="search-outline" title="No matching products" />;
  return hasVan ? (
    <WhatToDo icon="cube-outline" title={FIELD_STOCK_EMPTY_CATALOG_TITLE} sentence={FIELD_STOCK_EMPTY_MESSAGE} />
  ) : (
    <WhatToDo icon="car-outline" title="No Van Inventory" sentence={FIELD_STOCK_UNASSIGNED_MESSAGE} />
  );
}

/** Reps work on phones, where an empty state leaves out its description. */
function WhatToDo({ icon, title, sentence }: { icon: IconName; title: string; sentence: string }) {
  return (
    <View>
      <EmptyState icon={icon} title={title} style={styles.state} />
      <Hint style={styles.sentence}>{sentence}</Hint>
    </View>
  );
}

const styles = StyleSheet.create({
  state: { paddingBottom: 8 },
  sentence: { alignSelf: 'center', maxWidth: 320, paddingHorizontal: 16, paddingBottom: 24, textAlign: 'center' },
});
