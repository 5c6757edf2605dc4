/*
 * Lists the shelves of the selected outlet and lets those who may update products add, rename,
 * move and remove them. The rows come from a local read, and the menu of each row is built from
 * its place in that list. Moving and removing go straight to the shelf actions, while adding and
 * renaming open one sheet, steered by a single piece of state. Without the right the same list is
 * shown with no menus and no add button.
 */
import { useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { CrmListDivider } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { Card, EmptyState, FORM_SCREEN_DEFAULT_MAX_WIDTH } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { getCategories, type ShelfLabel } from '@/services/catalog/shelf-labels';
import { useAuthStore } from '@/stores/auth-store';
import { ShelfNameSheet } from './ShelfNameSheet';
import { ShelfRow } from './ShelfRow';
import { moveShelf, removeShelf } from './shelf-actions';

/** Sets up the shelves that an outlet sorts its products into. */
export function CategoriesScreen() {
  const store = useAuthStore((state) => state.selectedStore);
  const storeId = store?.id ?? '';
  const goBack = useSafeBackHandler();
  const mayEdit = usePermission(storeId).can('products', 'update');
  // The outlet is part of the key, so each outlet has a read of its own. The actions below ask for
  // no reload themselves; the list shows what this read of product_categories gives.
  const shelves = useLocalData(`shelf-labels:${storeId}`, ['product_categories'], () => getCategories(storeId));
  // Null keeps the sheet closed, an empty object opens it for a new shelf, and an object with a
  // shelf opens it to rename that one.
  const [naming, setNaming] = useState<{ shelf?: ShelfLabel } | null>(null);

  // The ends must be disabled here because moveShelf doesn't check its range. Moving the first of
  // three up would splice at -1, which counts from the end and would put it in the middle.
  const actionsOf = (shelf: ShelfLabel, index: number, all: ShelfLabel[]) => [
    { key: 'rename', label: 'Rename', onPress: () => setNaming({ shelf }) },
    { key: 'up', label: 'Move up', disabled: index === 0, onPress: () => moveShelf(all, index, -1) },
    { key: 'down', label: 'Move down', disabled: index === all.length - 1, onPress: () => moveShelf(all, index, 1) },
    { key: 'remove', label: 'Remove', onPress: () => removeShelf(shelf) },
  ];

  // The sheet is mounted only while naming is set, so each opening starts with fresh text and no
  // old error. It gets the loaded shelves to compare names and find the next number, or an empty
  // list when there are none.
  return (
    <ReportScreenLayout
      title="Shelves"
      subtitle={store?.name ?? undefined}
      onBack={goBack}
      actions={
        mayEdit ? [{ key: 'add', label: 'Add shelf', icon: 'add', primary: true, onPress: () => setNaming({}) }] : []
      }
      columnWidth={FORM_SCREEN_DEFAULT_MAX_WIDTH}
      scrollable={false}
      bodyStyle={styles.body}
    >
      <Loaded from={shelves} what="the shelves">
        {(all) => (
          <Card padded={false} style={styles.card}>
            <FlatList
              data={all}
              keyboardShouldPersistTaps="handled"
              keyExtractor={({ id }) => id}
              ItemSeparatorComponent={CrmListDivider}
              renderItem={({ item, index }) => (
                <ShelfRow name={item.name} actions={mayEdit ? actionsOf(item, index, all) : []} />
              )}
              ListEmptyComponent={
                <EmptyState
                  icon="pricetags-outline"
                  title="No shelves yet"
                  description="A shelf groups products at the till and in reports."
                />
              }
            />
          </Card>
        )}
      </Loaded>
      {naming ? (
        <ShelfNameSheet
          storeId={storeId}
          shelf={naming.shelf}
          shelves={shelves.data ?? []}
          onClose={() => setNaming(null)}
        />
      ) : null}
    </ReportScreenLayout>
  );
}

/**
 * A short list keeps the card at its own height. A long one lets it shrink to the screen, so that
 * the FlatList inside scrolls.
 */
const styles = StyleSheet.create({
  body: { paddingBottom: 12 },
  card: { flexShrink: 1, overflow: 'hidden' },
});
