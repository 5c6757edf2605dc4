import { FlatList, StyleSheet, View } from 'react-native';
import { FilterChip } from '@/components/kit';
import { categoryLabel } from '../catalog/register-product';

interface CategoryChipsProps {
  categories: readonly string[];
  selected: string;
  onSelect: (category: string) => void;
}

export function CategoryChips({ categories, selected, onSelect }: CategoryChipsProps) {
  if (categories.length <= 1) return <View style={styles.none} />;
  return (
    <View>
      <FlatList
        horizontal
        data={categories}
        extraData={selected}
        keyExtractor={(category) => `:${category}`}
        initialNumToRender={14}
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={styles.chips}
        renderItem={({ item }) => (
          <FilterChip
            label={categoryLabel(item)}
            selected={item === selected}
            onPress={() => onSelect(item)}
            style={styles.chip}
          />
        )}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  none: { height: 8 },
  chips: { gap: 8, paddingHorizontal: 16, paddingVertical: 8 },
  chip: { minWidth: 52 },
});
