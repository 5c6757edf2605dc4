/*
 * Lists the vans of the selected store and lets staff search them, open one, move its stock and,
 * with the right to manage, create or assign vans. The rows come from one server read; search,
 * selection and layout are derived from them on each render. A wide window shows a table until a
 * van is opened; otherwise a list is shown. Both views and the detail share one actions object, so
 * a van that is busy is busy everywhere. After creating or assigning, the sheet closes and the
 * vans are read again.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { AppText } from '@/components/base/Text';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useServerData } from '@/components/data';
import { DataTable, type DataTableColumn, EmptyState, StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import { TeamOpsScreenLayout } from '@/components/team-ops';
import { vanInventoryAssigneeLabel, vanInventoryRosterCard, vanStockCountsLabel } from '@/lib/field/van-inventory';
import { textSearch } from '@/lib/values/fold';
import { listFieldStock, type VanInventoryRow } from '@/services/stock/vans';
import { useAuthStore } from '@/stores/auth-store';
import { useMinWidth } from '@/theme/responsive';
import { useThemeColor } from '@/theme/theme-store';
import { BagActions } from './BagActions';
import { useVanActions, type VanActions } from './use-van-actions';
import { VanInventoryDetailPane } from './VanInventoryDetailPane';
import { AssignVanSheet, CreateVanSheet } from './VanSheets';
import { STATUS_TONE } from './van-look';

/**
 * Also heads the page that opens for a single van.
 */
const TITLE = 'Van Inventory';
/** The window that has room for the whole table beside the menu. */
const TABLE_FROM = 1360;

/** The vans of the outlet: who has which, what is in them, and their way from the floor and back. */
export function TillFieldStocksScreen() {
  return (
    <NeedsStockRight
      title={TITLE}
      anyOf={['agents:manage', 'agents:settle']}
      refusal="You do not have permission to see the vans."
    >
      <Vans />
    </NeedsStockRight>
  );
}

/**
 * Mounted inside the permission check. Either of two rights opens the screen, but only the one to
 * manage adds the "New van" action and the assignment buttons.
 */
function Vans() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  const { can } = usePermission(storeId);
  const canManage = can('agents', 'manage');
  // The store id is part of the key, so switching stores reads that store's vans. With no store
  // the key is null.
  const vans = useServerData(storeId && `vans:${storeId}`, () => listFieldStock(storeId ?? ''));
  const [search, setSearch] = useState('');
  // Holds the whole row to assign, and null means the sheet is closed. The actions hook gets the
  // setter as openAssign, so a button in any row or in the detail opens the one sheet rendered at
  // the bottom of this screen.
  const [assigning, setAssigning] = useState<VanInventoryRow | null>(null);
  const [isCreating, setIsCreating] = useState(false);
  // Called once here and handed down, not once per row: busyId and the sheet it returns then exist
  // a single time for the whole screen.
  const actions = useVanActions({ storeId, canManage, reload: vans.retry, openAssign: setAssigning });
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  // Room for the table is a separate question from room for a split. Opening a van always swaps
  // the table for the list, even in a window wide enough for the table.
  const hasTableRoom = useMinWidth(TABLE_FROM);

  const rows = vans.data ?? [];
  const shown = rows.filter((row) => matches(row, search));
  // The search goes along with a test of whether an id is among the rows that match, so the open
  // van can be weighed against what the search leaves.
  const openRow = useOpenRow({
    isSplit,
    search: { text: search.trim(), finds: (id) => shown.some((row) => row.id === id) },
  });
  // Searched in all rows, not only the matching ones, so typing does not by itself drop the row
  // the open id points to. If a reload no longer brings that van, selected is undefined and the
  // detail goes.
  const selected = rows.find((row) => row.id === openRow.id);
  // The same props feed the table and the list, so the two layouts can't drift apart in rows,
  // rights or selection.
  const list = { rows: shown, canManage, actions, selectedId: openRow.id, onSelect: openRow.open };
  // Two cases share this: a search without a match, and a store without vans. Only the second
  // explains what a van is for, and it is recognised by the unfiltered rows being empty.
  const empty = (
    <EmptyState
      icon="car-outline"
      title={rows.length > 0 ? 'No matching van' : 'No vans yet'}
      description={rows.length > 0 ? undefined : 'A sales rep sells on the road from a van of their own.'}
    />
  );
  return (
    <TeamOpsScreenLayout
      title={TITLE}
      subtitle="Track rep stock and manage van assignments."
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder="Search van or sales rep"
      scrollable={false}
      actions={
        canManage
          ? [{ key: 'create', label: 'New van', icon: 'add-outline', onPress: () => setIsCreating(true) }]
          : undefined
      }
    >
      <Loaded from={vans} what="the vans">
        {() =>
          shown.length === 0 ? (
            empty
          ) : (
            <MasterDetailShell
              {...PATTERN_B}
              framed
              collapseWhenEmpty
              master={
                hasTableRoom && !selected ? (
                  <VanTable {...list} />
                ) : (
                  <VanList {...list} isBeside={isSplit && !!selected} />
                )
              }
              hasSelection={Boolean(selected)}
              detail={
                selected &&
                storeId && (
                  <VanInventoryDetailPane
                    key={selected.id}
                    storeId={storeId}
                    row={selected}
                    showBack={isSplit}
                    onBack={openRow.close}
                    actions={<BagActions row={selected} canManage={canManage} actions={actions} />}
                  />
                )
              }
              page={{ title: TITLE, onClose: openRow.close }}
            />
          )
        }
      </Loaded>
      {actions.sheet}
      {isCreating && storeId ? (
        <CreateVanSheet
          storeId={storeId}
          onClose={() => setIsCreating(false)}
          onDone={() => {
            // The sheet is closed before the reload is asked for, so it doesn't stay open while
            // the vans are being read.
            setIsCreating(false);
            vans.retry();
          }}
        />
      ) : null}
      {assigning && storeId ? (
        <AssignVanSheet
          key={assigning.id}
          storeId={storeId}
          row={assigning}
          onClose={() => setAssigning(null)}
          onDone={() => {
            // Clearing the row unmounts the sheet. The next van gets a sheet with its own key, so
            // nothing typed or chosen for one van carries over to another.
            setAssigning(null);
            vans.retry();
          }}
        />
      ) : null}
    </TeamOpsScreenLayout>
  );
}

/**
 * Joins title, slug, stored name and assignee label into one text and searches that. A van can
 * therefore be found by its code or by its sales rep, including by the label shown when nobody is
 * assigned.
 */
function matches(row: VanInventoryRow, search: string): boolean {
  const { title, slug } = vanInventoryRosterCard(row);
  return textSearch(search)([title, slug, row.name, vanInventoryAssigneeLabel(row)].join(' '));
}

interface VanListProps {
  rows: readonly VanInventoryRow[];
  canManage: boolean;
  actions: VanActions;
  selectedId: string | null;
  onSelect(id: string): void;
}

/** Beside a detail the list only chooses: what can be done stands there. */
function VanList({ rows, canManage, actions, selectedId, onSelect, isBeside }: VanListProps & { isBeside: boolean }) {
  // Keeps the last row, with its buttons, clear of the tab bar.
  const paddingBottom = useTabBarSafePadding(16);
  return (
    <FlatList
      data={rows}
      keyboardShouldPersistTaps="handled"
      extraData={[selectedId, actions.busyId, isBeside]}
      keyExtractor={(row) => row.id}
      contentContainerStyle={{ paddingBottom }}
      ItemSeparatorComponent={CrmListDivider}
      renderItem={({ item }) => {
        // Title, slug and status come from the same helper that the search and the table use, so a
        // van reads the same in each.
        const card = vanInventoryRosterCard(item);
        // Left out of the subtitle when the list stands beside a detail, as are the buttons below
        // the row, which the detail then carries.
        const counts = vanStockCountsLabel(item.sku_count, item.unit_count);
        return (
          <View>
            <AvatarListRow
              variant="inset"
              title={card.title}
              subtitle={[vanInventoryAssigneeLabel(item), card.slug, isBeside ? null : counts]
                .filter(Boolean)
                .join(' · ')}
              avatarSeed={item.id}
              avatarIcon="car-outline"
              subtitleWraps
              trailingBadge={card.status}
              badgeTone={STATUS_TONE[card.statusKind]}
              selected={item.id === selectedId}
              onPress={() => onSelect(item.id)}
            />
            {isBeside ? null : (
              <View style={styles.rowActions}>
                <BagActions row={item} canManage={canManage} actions={actions} />
              </View>
            )}
          </View>
        );
      }}
    />
  );
}

/**
 * Shown only while no van is open, so it has no use for selectedId. Pressing a row opens the van,
 * and the list then takes the table's place.
 */
function VanTable({ rows, canManage, actions, onSelect }: VanListProps) {
  const colors = useThemeColor();
  const columns: DataTableColumn<VanInventoryRow>[] = [
    {
      key: 'name',
      label: 'Name',
      width: 200,
      render: (row) => (
        <AppText numberOfLines={1} weight="semiBold" style={{ color: colors.neutralStrong }}>
          {vanInventoryRosterCard(row).title}
        </AppText>
      ),
    },
    {
      key: 'code',
      label: 'Slug',
      width: 128,
      render: (row) => (
        <AppText variant="sm" style={[styles.slug, { color: colors.neutral }]}>
          {vanInventoryRosterCard(row).slug ?? '—'}
        </AppText>
      ),
    },
    {
      key: 'assignee_name',
      label: 'Sales Rep',
      width: 160,
      // The label is filled in either way; the quieter colour is what marks a van without a sales
      // rep.
      render: (row) => (
        <AppText numberOfLines={1} style={{ color: row.assigned_user_id ? colors.neutralStrong : colors.neutral }}>
          {vanInventoryAssigneeLabel(row)}
        </AppText>
      ),
    },
    { key: 'sku_count', label: 'SKUs', width: 64, align: 'right' },
    { key: 'unit_count', label: 'Units', width: 80, align: 'right' },
    {
      key: 'status',
      label: 'Status',
      flex: 0.3,
      // Status is the text on the badge and statusKind picks its tone, so the wording can change
      // without touching the colours.
      render: (row) => {
        const { status, statusKind } = vanInventoryRosterCard(row);
        return <StatusBadge label={status} tone={STATUS_TONE[statusKind]} />;
      },
    },
    {
      key: 'actions',
      label: 'Actions',
      flex: 1,
      // The same buttons as in the list and the detail, so rights and the busy lock work alike in
      // all three.
      render: (row) => <BagActions row={row} canManage={canManage} actions={actions} />,
    },
  ];
  return (
    <DataTable
      columns={columns}
      rows={rows}
      keyExtractor={(row) => row.id}
      onRowPress={(row) => onSelect(row.id)}
      style={styles.table}
    />
  );
}

const styles = StyleSheet.create({
  rowActions: { paddingHorizontal: 14, paddingBottom: 12 },
  slug: { fontFamily: 'monospace' },
  table: { borderWidth: 0 },
});
