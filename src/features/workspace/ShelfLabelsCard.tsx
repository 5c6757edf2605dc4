/*
 * Lists a store's shelf labels, each with its own rename field, and links to the screen where
 * shelves are set up. The card reads the labels through useLocalData, and each row keeps its own
 * draft and saving flag, so one row's save leaves the others usable. A save calls updateCategory
 * and doesn't touch the list itself; a new name reaches the row through its label prop.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useLocalData } from '@/components/data/use-local-data';
import { Button, EmptyState, TextField } from '@/components/kit';
import { showErrorToast } from '@/components/overlays/toast';
import { getCategories, type ShelfLabel, updateCategory } from '@/services/catalog/shelf-labels';
import { SectionCard } from './SectionCard';

export function ShelfLabelsCard({ storeId }: { storeId: string }) {
  const { data: labels } = useLocalData(`shelf-labels:${storeId}`, ['product_categories'], () =>
    getCategories(storeId),
  );
  return (
    <SectionCard title="Shelf labels">
      {labels?.length === 0 ? <EmptyState title="No shelf labels yet" icon="pricetags-outline" /> : null}
      {labels?.map((label) => (
        <ShelfLabelField key={`${label.id}:${label.name}`} label={label} />
      ))}
      <Button title="Set up shelves" variant="secondary" onPress={() => router.push('/categories')} />
    </SectionCard>
  );
}

function ShelfLabelField({ label }: { label: ShelfLabel }) {
  // The label seeds the draft on mount only. The list keys rows by id and name, so a changed
  // stored name mounts a fresh row instead of leaving an old draft.
  const [name, setName] = useState(label.name);
  const [isSaving, setIsSaving] = useState(false);
  const trimmed = name.trim();
  // A blank draft or one that differs only by outer spaces is no change: "Tea " for "Tea" keeps
  // Rename disabled.
  const isChanged = trimmed !== '' && trimmed !== label.name;

  const save = async () => {
    // The keyboard's submit also calls this and bypasses the button's disabled state, so the check
    // is repeated here.
    if (!isChanged || isSaving) return;
    setIsSaving(true);
    try {
      await updateCategory({ id: label.id, name: trimmed });
    } catch (error) {
      showErrorToast(error instanceof Error ? error.message : 'The name could not be saved.');
    } finally {
      setIsSaving(false);
    }
  };

  return (
    <View style={styles.row}>
      <TextField
        accessibilityLabel={`Name of ${label.name}`}
        value={name}
        onChangeText={setName}
        onSubmitEditing={() => void save()}
        containerStyle={styles.field}
      />
      <Button title="Rename" variant="secondary" disabled={!isChanged} loading={isSaving} onPress={() => void save()} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  field: { flex: 1 },
});
