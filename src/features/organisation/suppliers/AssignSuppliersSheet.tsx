/*
 * Adds or removes many supplier and outlet pairs in one request. The user picks outlets as chips
 * and suppliers as rows; the search and filter narrow what is listed, not what is chosen. Both
 * buttons count the pairs that would really change and are disabled at zero. After a successful
 * change the parent is told through onChanged, and fresh suppliers have to come back as a prop
 * before the rows and counts move.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { Loaded, useServerData } from '@/components/data';
import { Button, FilterChip, Sheet, TextField } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { FilterSelect } from '@/components/kit/FilterSelect';
import { Hint } from '@/components/kit/Words';
import { showErrorToast, showSuccessToast } from '@/components/overlays/toast';
import { useToastAbove } from '@/components/overlays/use-toast-above';
import { HorizontalCarouselScrollView } from '@/components/report';
import {
  type AssignFilter,
  type AssignmentMode,
  assignedOutletsLabel,
  countAssignmentChanges,
  filterSupplierAssignRows,
  toSupplierAssignRows,
} from '@/lib/stock/supplier-assignment';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { changeSupplierAssignments, type MerchantSupplier } from '@/services/catalog/business-api-service';
import { loadMerchantOutlets } from '@/services/organisation/outlets';

interface AssignSuppliersSheetProps {
  merchantId: string;
  suppliers: readonly MerchantSupplier[];
  /** Those that a file just brought: they are chosen from the start. */
  importedIds: ReadonlySet<string> | null;
  onClose(): void;
  /**
   * Called after a successful change only; the sheet does not close itself then.
   */
  onChanged(): void;
}

/**
 * Two of these depend on the outlets chosen above. The imported one is offered only when
 * importedIds is given.
 */
const FILTERS: readonly { value: AssignFilter; label: string }[] = [
  { value: 'all', label: 'All' },
  { value: 'missing', label: 'Not on all chosen outlets' },
  { value: 'assigned', label: 'On all chosen outlets' },
  { value: 'unassigned', label: 'Not on any outlet' },
  { value: 'imported', label: 'Just imported' },
];

/**
 * Only exactly 1 takes the singular, so 0 reads as "assignments".
 */
const changes = (count: number) => `${formatCount(count)} ${count === 1 ? 'assignment' : 'assignments'}`;

const toggled = <T,>(set: ReadonlySet<T>, value: T): ReadonlySet<T> => {
  // Works on a copy, because React skips the update when it is handed the same Set again.
  const next = new Set(set);
  // delete returns true if the value was there, so one call both tests and removes: a, b with a
  // toggled gives b, and toggled again gives both.
  if (!next.delete(value)) next.add(value);
  return next;
};

/** Many suppliers and outlets at once. Only what is named here changes. */
export function AssignSuppliersSheet({ merchantId, suppliers, importedIds, ...sheet }: AssignSuppliersSheetProps) {
  // The merchant id is part of the key, so the outlets of two merchants are kept apart.
  const outlets = useServerData(
    `assign-outlets:${merchantId}`,
    async () => (await loadMerchantOutlets(merchantId)).outlets,
  );
  const [storeIds, setStoreIds] = useState<ReadonlySet<string>>(new Set());
  // The initial value is read on mount only; a later change of importedIds does not alter the
  // selection.
  const [selectedIds, setSelectedIds] = useState<ReadonlySet<string>>(importedIds ?? new Set());
  const [query, setQuery] = useState('');
  // After an import the list opens on just those suppliers, matching the selection made above.
  const [filter, setFilter] = useState<AssignFilter>(importedIds ? 'imported' : 'all');
  const bar = useToastAbove();
  const [busy, setBusy] = useState<AssignmentMode | null>(null);
  const rows = toSupplierAssignRows(suppliers);
  const chosen = [...storeIds];
  const shown = filterSupplierAssignRows(rows, { query, filter, storeIds: chosen, importedIds });
  // every is true for an empty list, so without the length test the box would be ticked with
  // nothing shown.
  const isAllSelected = shown.length > 0 && shown.every(({ id }) => selectedIds.has(id));

  // Sends the whole selection, including suppliers that the present search or filter hides. The
  // selection is kept afterwards, so a failed change can be tried again at once.
  const apply = async (mode: AssignmentMode) => {
    setBusy(mode);
    try {
      const { changed_count } = await changeSupplierAssignments(merchantId, {
        mode,
        supplier_ids: [...selectedIds],
        store_ids: chosen,
      });
      // The number comes from the service's answer, not from the count on the button.
      showSuccessToast(`${changes(changed_count)} ${mode === 'add' ? 'added' : 'removed'}.`);
      sheet.onChanged();
    } catch (error) {
      showErrorToast(messageOr(error, 'Could not change the assignments.'));
    }
    // Reached after success and failure alike, since the catch swallows the error; otherwise both
    // buttons would stay disabled.
    setBusy(null);
  };
  const button = (mode: AssignmentMode, title: string) => {
    // Counts over the full rows rather than the shown ones, to agree with what apply sends.
    const count = countAssignmentChanges(rows, selectedIds, chosen, mode);
    // While a request runs both buttons are disabled, but only the one pressed shows the loading
    // state.
    return (
      <Button
        title={count > 0 ? `${title} (${formatCount(count)})` : title}
        variant={mode === 'add' ? 'primary' : 'secondary'}
        disabled={count === 0 || busy !== null}
        loading={busy === mode}
        onPress={() => void apply(mode)}
        style={styles.grows}
      />
    );
  };

  return (
    <Sheet
      visible
      title="Suppliers of outlets"
      onClose={sheet.onClose}
      footer={
        <View ref={bar} style={styles.buttons}>
          {button('remove', 'Remove')}
          {button('add', 'Add')}
        </View>
      }
    >
      <View style={styles.body}>
        <Loaded from={outlets} what="the outlets">
          {(list) => (
            <HorizontalCarouselScrollView style={styles.strip} contentContainerStyle={styles.chips}>
              {list.map(({ id, name }) => (
                <FilterChip
                  key={id}
                  label={name}
                  selected={storeIds.has(id)}
                  onPress={() => setStoreIds(toggled(storeIds, id))}
                />
              ))}
            </HorizontalCarouselScrollView>
          )}
        </Loaded>
        <TextField
          accessibilityLabel="Search suppliers"
          placeholder="Search suppliers"
          clearable
          value={query}
          onChangeText={setQuery}
        />
        <FilterSelect
          fill
          label="Show"
          value={filter}
          active={filter !== 'all'}
          options={FILTERS.filter(({ value }) => value !== 'imported' || importedIds)}
          onChange={setFilter}
        />
        <CheckRow
          label={`Select all ${formatCount(shown.length)}`}
          checked={isAllSelected}
          disabled={shown.length === 0}
          onChange={(isOn) => {
            const next = new Set(selectedIds);
            // Touches the shown rows only, so choices made under another filter survive. With a
            // and b chosen and b and c shown, ticking gives a, b, c and unticking leaves a.
            for (const { id } of shown) isOn ? next.add(id) : next.delete(id);
            setSelectedIds(next);
          }}
        />
        <FlatList
          data={shown}
          extraData={selectedIds}
          keyExtractor={({ id }) => id}
          style={styles.list}
          windowSize={5}
          tabIndex={0}
          keyboardShouldPersistTaps="handled"
          ListEmptyComponent={<Hint>No suppliers here.</Hint>}
          renderItem={({ item }) => (
            <CheckRow
              label={item.name}
              hint={[assignedOutletsLabel(item), item.contact].filter(Boolean).join(' · ')}
              checked={selectedIds.has(item.id)}
              onChange={() => setSelectedIds(toggled(selectedIds, item.id))}
            />
          )}
        />
      </View>
    </Sheet>
  );
}

/**
 * The list has a height of its own so that it scrolls within the sheet, and may shrink when there
 * is less room.
 */
const styles = StyleSheet.create({
  body: { gap: 8, flexShrink: 1 },
  strip: { flexGrow: 0, flexShrink: 0 },
  chips: { gap: 8, paddingVertical: 4 },
  list: { height: 300, flexGrow: 0, flexShrink: 1 },
  buttons: { flexDirection: 'row', gap: 12, marginTop: 16 },
  grows: { flex: 1 },
});
