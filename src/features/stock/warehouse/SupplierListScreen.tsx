/*
 * Shows the suppliers of the selected store as a master list with a contact pane, behind a check
 * of the warehouse rights. The server's rows are reshaped once into supplier items; chip and
 * search then narrow them in memory, without another read. The open supplier is looked up in the
 * full list, not the narrowed one. Contacts are read-only here, and a new supplier is added
 * through the handler from useNewSupplier.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Loaded, useServerData } from '@/components/data';
import {
  AnimatedInfield,
  Button,
  EmptyState,
  FilterBar,
  FilterChip,
  ResponsiveInsetCard,
  StatusBadge,
} from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { LongList, RowText } from '@/components/kit/LongList';
import { Hint } from '@/components/kit/Words';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { MasterDetailShell, PATTERN_B, useMasterDetailSplit, useOpenRow } from '@/components/split';
import { NeedsStockRight } from '@/components/stock/NeedsStockRight';
import {
  filterSuppliersByKpi,
  filterSuppliersBySearch,
  SUPPLIERS_EMPTY_COPY,
  SUPPLIERS_KPI_CHIPS,
  SUPPLIERS_ROLODEX_HINT,
  SUPPLIERS_SEARCH_PLACEHOLDER,
  SUPPLIERS_SYNC_MESSAGE,
  type SupplierItem,
  type SuppliersKpiChip,
  supplierRowSubtitle,
  suppliersKpiChipLabel,
} from '@/lib/stock/suppliers';
import { getSuppliers } from '@/services/stock/suppliers';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { useNewSupplier } from '../suppliers/use-new-supplier';
import { WarehouseScreen } from './WarehouseFrame';

const TITLE = 'Suppliers';

/**
 * Suppliers is a component of its own, so its hooks, and with them the server read, start only
 * once NeedsStockRight renders its child.
 */
export function SupplierListScreen() {
  return (
    <NeedsStockRight
      title={TITLE}
      anyOf={['warehouse:read', 'warehouse:update']}
      refusal="You do not have permission to see suppliers."
    >
      <Suppliers />
    </NeedsStockRight>
  );
}

/**
 * Missing contact details become empty strings, so the items carry no nulls into the filters and
 * the fields. A failed read is not caught here but passed on to useServerData.
 */
async function readSuppliers(): Promise<SupplierItem[]> {
  const suppliers = await getSuppliers();
  return suppliers.map(({ id, vendor_name, contact_name, contact_phone, contact_email }) => ({
    id,
    name: vendor_name,
    contactName: contact_name ?? '',
    phone: contact_phone ?? '',
    email: contact_email ?? '',
  }));
}

function Suppliers() {
  const storeId = useAuthStore((auth) => auth.selectedStore?.id ?? null);
  // May be absent, in which case the screen offers no action to add a supplier.
  const newSupplier = useNewSupplier();
  // The store id is part of the key, so the key changes with the store; with no store selected it
  // is null.
  const suppliers = useServerData(storeId && `suppliers:${storeId}`, readSuppliers);
  const [search, setSearch] = useState('');
  const [chip, setChip] = useState<SuppliersKpiChip>('all');
  // Empty until data arrives, so the filters and chip counts can run during loading.
  const all = suppliers.data ?? [];
  // The chip narrows first, then the search. Chip counts are taken from the full list instead: if
  // a chip matches 4 of 10 suppliers and the search finds 1 of those, the list shows 1 and the
  // chip still counts 4.
  const shown = filterSuppliersBySearch(filterSuppliersByKpi(all, chip), search);
  const openRow = useOpenRow({
    first: shown[0]?.id,
    isSplit: useMasterDetailSplit(PATTERN_B.splitMinWidth),
    // Presence is tested against the full list but search hits against the shown one, so a
    // supplier hidden by a chip still counts as there.
    isThere: (id) => all.some((supplier) => supplier.id === id),
    search: { text: search.trim(), finds: (id) => shown.some((supplier) => supplier.id === id) },
  });
  // Taken from the full list, so the open supplier's details can stay up when the chip hides its
  // row.
  const selected = all.find(({ id }) => id === openRow.id);
  // Rows are marked as selected by comparing objects, not ids, so the filters must hand back the
  // very items they were given. One and the same message covers a store without suppliers and a
  // search without matches.
  const list = (
    <LongList
      bare
      rows={shown}
      keyOf={({ id }) => id}
      renderRow={(supplier) => (
        <AvatarListRow
          variant="inset"
          title={supplier.name}
          subtitle={supplierRowSubtitle(supplier)}
          selected={supplier === selected}
          onPress={() => openRow.open(supplier.id)}
        />
      )}
      empty={<EmptyState icon="briefcase-outline" title={SUPPLIERS_EMPTY_COPY} />}
    />
  );
  // Search and chips stand outside Loaded, so they are in place while the list is still being
  // read. The detail is keyed by supplier, so each one opens with a fresh pane.
  return (
    <WarehouseScreen
      title={TITLE}
      subtitle={SUPPLIERS_SYNC_MESSAGE}
      actions={
        newSupplier ? [{ key: 'add', label: 'New supplier', icon: 'add', primary: true, onPress: newSupplier }] : []
      }
      searchQuery={search}
      onSearchChange={setSearch}
      searchPlaceholder={SUPPLIERS_SEARCH_PLACEHOLDER}
      searchAccessoryPlacement="below"
      searchAccessory={
        <FilterBar>
          {SUPPLIERS_KPI_CHIPS.map(({ id, label }) => (
            <FilterChip
              key={id}
              label={suppliersKpiChipLabel(label, filterSuppliersByKpi(all, id).length)}
              selected={id === chip}
              onPress={() => setChip(id)}
            />
          ))}
        </FilterBar>
      }
      scrollable={false}
    >
      <Loaded from={suppliers} what="the suppliers">
        {() => (
          <MasterDetailShell
            {...PATTERN_B}
            framed
            master={list}
            hasSelection={Boolean(selected)}
            detail={selected && <SupplierDetailPane key={selected.id} item={selected} />}
            emptyDetail={<EmptyState icon="reader-outline" title="Select a supplier to see whom to call." />}
            page={{ title: TITLE, backLabel: 'Back to suppliers list', onClose: openRow.close }}
          />
        )}
      </Loaded>
    </WarehouseScreen>
  );
}

interface SupplierDetailPaneProps {
  item: SupplierItem;
  /**
   * Decides alone whether the back button is drawn. The list screen above leaves it out, as it
   * gives the shell a page title, back label and close handler of its own.
   */
  showBack?: boolean;
  onBack?(): void;
}

/**
 * The contact fields are not editable and serve as plain display; a missing phone or email arrives
 * as an empty string and leaves its field without a value.
 */
export function SupplierDetailPane({ item, showBack, onBack }: SupplierDetailPaneProps) {
  const colors = useThemeColor();
  // Overrides the bottom padding of the pane style, so the last lines can scroll clear of the tab
  // bar.
  const paddingBottom = useTabBarSafePadding(16);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      nestedScrollEnabled
      tabIndex={0}
      contentContainerStyle={[styles.pane, { paddingBottom }]}
    >
      {showBack ? (
        <Button
          variant="ghost"
          title="Suppliers"
          accessibilityLabel="Back to suppliers list"
          icon={<Icon name="arrow-back" size={20} color={colors.primary} />}
          onPress={onBack}
        />
      ) : null}
      <View style={styles.head}>
        <View style={styles.titles}>
          <RowText role="heading" aria-level={2} variant="lg" weight="bold" numberOfLines={3}>
            {item.name}
          </RowText>
          <RowText tone="neutral">Supplier</RowText>
        </View>
        <StatusBadge showDot label="Vendor" />
      </View>
      <ResponsiveInsetCard padded>
        <AnimatedInfield editable={false} label="Contact" value={item.contactName} />
        <AnimatedInfield editable={false} label="Phone" value={item.phone} />
        <AnimatedInfield editable={false} label="Email" value={item.email} />
      </ResponsiveInsetCard>
      <Hint>{SUPPLIERS_ROLODEX_HINT}</Hint>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  pane: { gap: 16, width: '100%', maxWidth: 760, alignSelf: 'center', padding: 16 },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  titles: { flex: 1, minWidth: 0, gap: 4 },
});
