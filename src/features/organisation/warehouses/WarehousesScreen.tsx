/*
 * Shows the merchant's warehouses as a searchable list beside the details of the one that is open.
 * Libraries that arrive from the loader are merged into what is already shown, and the list, the
 * search and the open warehouse are all derived from that merged result. The details pane reports
 * a change by asking for a new read, which runs through the same merge. If the answer is partial,
 * a banner says so and offers another try.
 */
import { router } from 'expo-router';
import { useRef, useState } from 'react';
import { FlatList } from 'react-native';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { Banner, Button, EmptyState } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { ReportScreenLayout } from '@/components/report';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { formatCount } from '@/lib/text/count';
import { textSearch } from '@/lib/values/fold';
import {
  type LibraryWarehouse,
  loadWarehouseLibrary,
  mergeLibraryWarehouses,
  type WarehouseLibrary,
} from '@/services/organisation/warehouse-library';
import { WarehouseDetailPane } from './WarehouseDetailPane';

const TITLE = 'Warehouses';

/** The organisation's warehouses, whichever outlets they serve. */
export function MerchantWarehousesScreen() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  // The key starts the list afresh for another merchant. Without it, the warehouses kept from the
  // first would be merged with those of the second.
  if (merchantId) return <Warehouses key={merchantId} merchantId={merchantId} />;
  return (
    <ReportScreenLayout title={TITLE} onBack={onBack} loading={loading}>
      <EmptyState icon="archive-outline" title="No organisation yet." />
    </ReportScreenLayout>
  );
}

/**
 * An empty list of outlets reads "No outlets", while a missing list falls back to the scope tag. A
 * default warehouse with an empty list and the code W1 gives "Default · No outlets · W1".
 */
const rowFacts = ({ code, assigned_stores: outlets, scope_tag, is_default }: LibraryWarehouse) =>
  [is_default && 'Default', outlets?.length === 0 ? 'No outlets' : scope_tag, code].filter(Boolean).join(' · ');

function Warehouses({ merchantId }: { merchantId: string }) {
  const onBack = useSafeBackHandler();
  const { can } = useMerchantRights();
  // Holds the last merged list between reads. It is a ref because the loader needs the newest
  // value when an answer arrives, and because the answer itself brings the render.
  const shown = useRef<LibraryWarehouse[]>([]);
  // Has a side effect: each call also becomes the base of the next merge. Every library therefore
  // has to pass through here, in the order in which it arrives.
  const merged = ({ warehouses, isPartial }: WarehouseLibrary): WarehouseLibrary => {
    shown.current = mergeLibraryWarehouses(shown.current, warehouses);
    return { warehouses: shown.current, isPartial };
  };
  // The loader can deliver twice: through its callback, which is passed on with later, and through
  // its return value. Both are merged, so the second builds on the first.
  const reading = useServerData<WarehouseLibrary>(`warehouse-library:${merchantId}`, async (_, later) =>
    merged(await loadWarehouseLibrary(merchantId, (library) => later(merged(library)))),
  );
  const [search, setSearch] = useState('');
  const wanted = search.trim();
  const all = reading.data?.warehouses ?? [];
  // Name and code are searched as one text with a line break between them. A warehouse without a
  // code adds nothing after the break.
  const rows = all.filter(({ name, code }) => textSearch(wanted)(`${name}\n${code ?? ''}`));
  // Gets two views of the list: isThere looks through all warehouses and finds looks through the
  // rows that match. That keeps a warehouse that is gone apart from one that the search merely
  // hides.
  const openRow = useOpenRow({
    first: rows[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    isThere: (id) => all.some((one) => one.id === id),
    search: { text: wanted, finds: (id) => rows.some((one) => one.id === id) },
  });
  // Looked up among all warehouses and not among the rows, so the search by itself doesn't empty
  // the details. The object comes from the newest list, which gives the pane fresh data after a
  // read.
  const selected = all.find(({ id }) => id === openRow.id);
  const create = () => router.push('/merchant/warehouses/create');
  // A missing is_active counts as enabled, as it does in the details pane. With true, undefined
  // and false the subtitle reads "2 of 3 enabled".
  const enabled = all.filter(({ is_active }) => is_active !== false).length;

  return (
    <ReportScreenLayout
      title={TITLE}
      subtitle={reading.data ? `${formatCount(enabled)} of ${formatCount(all.length)} enabled` : ' '}
      onBack={onBack}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search warehouses"
      actions={
        can('warehouse', 'create')
          ? [{ key: 'create', label: 'New warehouse', icon: 'add', primary: true, onPress: create }]
          : undefined
      }
      banner={
        reading.data?.isPartial ? (
          <Banner tone="warning" title="The server can’t be reached. These are the warehouses that this device knows.">
            <Button size="sm" variant="outline" title="Try again" onPress={reading.retry} />
          </Banner>
        ) : undefined
      }
      scrollable={false}
    >
      <Loaded from={reading} what="the warehouses">
        {() => (
          <MasterDetailShell
            {...PATTERN_B}
            framed
            master={
              <FlatList
                data={rows}
                extraData={selected}
                keyExtractor={({ id }) => id}
                keyboardShouldPersistTaps="handled"
                refreshing={reading.isRefreshing}
                onRefresh={reading.retry}
                ItemSeparatorComponent={CrmListDivider}
                ListEmptyComponent={
                  <EmptyState icon="archive-outline" title={wanted ? 'No warehouse matches' : 'No warehouses yet'} />
                }
                renderItem={({ item }) => (
                  <AvatarListRow
                    variant="inset"
                    title={item.name}
                    subtitle={rowFacts(item)}
                    subtitleWraps
                    trailingValue={item.sku_count === undefined ? undefined : formatCount(item.sku_count)}
                    trailingMeta={item.sku_count === undefined ? undefined : 'products'}
                    titleBadge={item.is_active === false ? 'Disabled' : undefined}
                    selected={item === selected}
                    onPress={() => openRow.open(item.id)}
                  />
                )}
              />
            }
            hasSelection={Boolean(selected)}
            detail={
              selected && (
                <WarehouseDetailPane
                  key={selected.id}
                  merchantId={merchantId}
                  warehouse={selected}
                  all={all}
                  mayChange={can('settings', 'update')}
                  onChanged={reading.retry}
                />
              )
            }
            emptyDetail={<EmptyState icon="archive-outline" title="Select a warehouse to see what lies there." />}
            page={{ title: selected?.name ?? '', onClose: openRow.close }}
          />
        )}
      </Loaded>
    </ReportScreenLayout>
  );
}
