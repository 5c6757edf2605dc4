import { useState } from 'react';
import { FlatList, StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Loaded, useLocalData } from '@/components/data';
import { Button, EmptyState, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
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
  const shelves = useLocalData(`shelf-labels:${storeId}`, ['product_categories'], () => getCategories(storeId));
  const [naming, setNaming] = useState<{ shelf?: ShelfLabel } | null>(null);

  const actionsOf = (shelf: ShelfLabel, index: number, all: ShelfLabel[]) => [
    { key: 'rename', label: 'Rename', onPress: () => setNaming({ shelf }) },
    { key: 'up', label: 'Move up', disabled: index === 0, onPress: () => moveShelf(all, index, -1) },
    { key: 'down', label: 'Move down', disabled: index === all.length - 1, onPress: () => moveShelf(all, index, 1) },
    { key: 'remove', label: 'Remove', onPress: () => removeShelf(shelf) },
  ];

  return (
    <FormScreenLayout
      title="Shelves"
      subtitle={store?.name ?? undefined}
      onBack={goBack}
      scrollable={false}
      contentStyle={styles.content}
    >
      <Loaded from={shelves} what="the shelves">
        {(all) => (
          <FlatList
            data={all}
            style={styles.list}
            keyExtractor={({ id }) => id}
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
        )}
      </Loaded>
      {mayEdit ? <Button title="Add shelf" fullWidth onPress={() => setNaming({})} /> : null}
      {naming ? (
        <ShelfNameSheet
          storeId={storeId}
          shelf={naming.shelf}
          shelves={shelves.data ?? []}
          onClose={() => setNaming(null)}
        />
      ) : null}
    </FormScreenLayout>
  );
}

const styles = StyleSheet.create({
  content: { flex: 1, gap: 16, paddingHorizontal: 20, paddingBottom: 20 },
  list: { flexGrow: 0 },
});
