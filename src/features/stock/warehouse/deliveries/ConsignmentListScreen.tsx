/*
 * Lists the outlet's deliveries, narrows them by chip and search, and opens one beside the list or
 * as a page of its own. One server read feeds everything: the chip counts, the visible rows and
 * the selected record are all derived from it during render. The open row is kept by id and can be
 * preset through the entry parameter of the route. Posting goes through warehouseService, and the
 * list depends on STOCK_DOCUMENTS for its refresh.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { Loaded, useServerData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import { useStoreTimezone } from '@/components/dates';
import { Button, EmptyState, FilterBar, FilterChip } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { LongList } from '@/components/kit/LongList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { showError } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { PageHeaderAction } from '@/components/report';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { useRouteText } from '@/components/stock/use-route-text';
import { formatStoreDate } from '@/lib/dates/store-instant';
import { STOCK_RECEIVED_ROUTE } from '@/lib/stock/inventory-paths';
import { deliveryStatusLabel, isDeliveryPosted } from '@/lib/stock/receive';
import { messageOr } from '@/lib/values/error-message';
import { textSearch } from '@/lib/values/fold';
import { type Consignment, STOCK_DOCUMENTS } from '@/services/stock/stock-documents';
import { warehouseService } from '@/services/stock/warehouse-service';
import { canReceiveStock } from '@/services/stock/workspace';
import { askIfInStock } from '../../workspace/document/ask-if-in-stock';
import { NEW_DELIVERY_ROUTE } from '../paths';
import { NeedsWarehouseRight, WarehouseScreen } from '../WarehouseFrame';
import { ConsignmentDetailPane, costOf, deliveryTime } from './ConsignmentDetailPane';

const TITLE = 'Deliveries';

/**
 * The same test splits Pending from Received, so every delivery falls under exactly one of them
 * and the two counts add up to All: 5 pending and 7 received make 12. Each keeps function serves
 * both the filter and the count.
 */
const CHIPS = [
  { id: 'all', label: 'All', keeps: () => true },
  { id: 'pending', label: 'Pending', keeps: ({ status }: Consignment) => !isDeliveryPosted(status) },
  { id: 'received', label: 'Received', keeps: ({ status }: Consignment) => isDeliveryPosted(status) },
] as const;

/** What suppliers brought: posted, or saved and still to be posted. */
export function ConsignmentListScreen() {
  return (
    <NeedsWarehouseRight title={TITLE}>
      <Deliveries />
    </NeedsWarehouseRight>
  );
}

function Deliveries() {
  const { can } = usePermission();
  const { storeId, money } = useOutletMoney();
  const canViewCosts = useCanViewCosts();
  const timezone = useStoreTimezone(storeId);
  // One right governs both the header action for a new delivery and the posting of a saved one.
  const mayPost = canReceiveStock(can);
  // The store id is part of what is asked for, so another outlet gets its own list. An empty id
  // becomes a null key instead of a key of its own.
  const entries = useServerData(storeId || null, () => warehouseService.listConsignments(storeId), [STOCK_DOCUMENTS]);
  const [search, setSearch] = useState('');
  // Holds the chip object itself, not its id. The selected chip is found by identity, which works
  // because CHIPS is created once, outside the component.
  const [chip, setChip] = useState<(typeof CHIPS)[number]>(CHIPS[0]);
  const [posting, alone] = useOneAtATime();

  // Empty until the first answer arrives, so an empty list alone does not prove that there are no
  // deliveries.
  const all = entries.data ?? [];
  const wanted = search.trim();
  // The chip and the search both have to match. The counts on the chips are taken from all, so
  // typing does not change them.
  const shown = all
    .filter(chip.keeps)
    .filter((entry) => textSearch(wanted)(`${entry.reference_number} ${entry.vendor_name}`));
  // Ties the open row to what is visible: first offers the top row of the filtered list, and start
  // takes the id that a link, such as one on the warehouse home screen, put into the route.
  const openRow = useOpenRow({
    first: shown[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    // While nothing is loaded, any id counts as present. Otherwise an id from the route would be
    // judged missing before the list had a chance to arrive.
    isThere: (id) => all.length === 0 || all.some((entry) => entry.id === id),
    search: { text: wanted, finds: (id) => shown.some((entry) => entry.id === id) },
    start: useRouteText('entry'),
  });
  // Looked up in all rather than in shown, so a chip that hides the row does not by itself empty
  // the pane. Keeping only the id also means that a refreshed list brings the new version of the
  // record.
  const selected = all.find(({ id }) => id === openRow.id);

  // Runs through alone, which shares its posting flag with the button. Both outcomes are handled
  // in the same then, so a failed request ends in a message and not in a rejected promise. Nothing
  // here edits the list: the new status shows once entries is read again.
  const post = ({ id, reference_number }: Consignment) =>
    alone(() =>
      warehouseService.receiveConsignment(id, storeId, askIfInStock).then(
        () => showSuccessToast(`${reference_number || 'The entry'} is in the warehouse.`),
        (error) => showError('Error', messageOr(error, 'Failed to post the entry')),
      ),
    );

  const add: PageHeaderAction = {
    key: 'add',
    label: 'Receive stock',
    icon: 'add',
    primary: true,
    onPress: () => router.push(NEW_DELIVERY_ROUTE),
  };
  // The empty text tells two cases apart: deliveries exist but none match, or there are none yet.
  // The link to the report needs at least one delivery as well as the right to view inventory
  // reports.
  const list = (
    <LongList
      bare
      rows={shown}
      keyOf={({ id }) => id}
      renderRow={(entry) => (
        <AvatarListRow
          variant="inset"
          title={entry.vendor_name || 'Unknown Vendor'}
          subtitleWraps
          subtitle={`${entry.reference_number || 'No Ref'} · ${formatStoreDate(deliveryTime(entry), timezone)}`}
          trailingValue={canViewCosts ? costOf(entry, money) : undefined}
          trailingValueBadge={deliveryStatusLabel(entry.status)}
          trailingValueBadgeTone={isDeliveryPosted(entry.status) ? 'success' : 'warning'}
          selected={entry.id === openRow.id}
          onPress={() => openRow.open(entry.id)}
        />
      )}
      empty={
        <EmptyState
          icon="download-outline"
          title={all.length > 0 ? 'No delivery matches.' : 'No delivery yet'}
          description={all.length > 0 ? undefined : 'What you receive from a supplier shows here.'}
        />
      }
      footer={
        all.length > 0 && can('reports', 'view_inventory') ? (
          <Button
            variant="ghost"
            title="All received stock, as a report"
            onPress={() => router.push(STOCK_RECEIVED_ROUTE)}
          />
        ) : null
      }
    />
  );
  // The chips carry counts only once data is there, so they do not claim 0 during loading. The
  // page itself does not scroll, since the list and the pane each do so on their own. A cancelled
  // delivery can be opened but not posted. The key on Pane mounts a new one for each delivery, so
  // the next one starts at the top instead of at the old scroll position.
  return (
    <WarehouseScreen
      title={TITLE}
      subtitle="From suppliers to this outlet’s warehouses"
      actions={mayPost ? [add] : []}
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search supplier or reference"
      searchAccessoryPlacement="below"
      searchAccessory={
        <FilterBar>
          {CHIPS.map((one) => (
            <FilterChip
              key={one.id}
              label={entries.data ? `${one.label} · ${all.filter(one.keeps).length}` : one.label}
              selected={one === chip}
              onPress={() => setChip(one)}
            />
          ))}
        </FilterBar>
      }
      scrollable={false}
    >
      <Loaded from={entries} what="the deliveries">
        {() => (
          <MasterDetailShell
            {...PATTERN_B}
            framed
            master={list}
            hasSelection={Boolean(selected)}
            detail={
              selected && (
                <Pane key={selected.id}>
                  <ConsignmentDetailPane
                    item={selected}
                    canPost={mayPost && selected.status !== 'cancelled'}
                    posting={posting}
                    onPost={() => post(selected)}
                  />
                </Pane>
              )
            }
            emptyDetail={<EmptyState icon="reader-outline" title="Select a delivery to see and post it." />}
            page={{ title: 'Delivery', backLabel: 'Back to the deliveries', onClose: openRow.close }}
          />
        )}
      </Loaded>
    </WarehouseScreen>
  );
}

function Pane({ children }: { children: React.ReactNode }) {
  const paddingBottom = useTabBarSafePadding(16);
  // The tab index makes the pane reachable by keyboard on the web, so it can be scrolled without a
  // pointer. With handled, a tap on a button works at once even while the search keyboard is open.
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      tabIndex={0}
      contentContainerStyle={[styles.pane, { paddingBottom }]}
    >
      {children}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  pane: { width: '100%', maxWidth: 760, alignSelf: 'center', padding: 16 },
});
