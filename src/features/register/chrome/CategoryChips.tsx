/*
 * Draws the categories as chips, of which the selected one is marked, and hands a press on to the
 * caller, who keeps the selection. The same chips go either into a row that scrolls sideways or,
 * unfolded, into a wrapped block that scrolls down. Only whether they are unfolded is remembered
 * here.
 */
import { useState } from 'react';
import { FlatList, ScrollView, StyleSheet, View } from 'react-native';
import { FilterChip } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { useResponsive } from '@/theme/responsive';
import { categoryLabel } from '../catalog/register-product';

/** So many fit into a row on most windows. */
const FEW = 4;

interface CategoryChipsProps {
  categories: readonly string[];
  selected: string;
  onSelect: (category: string) => void;
}

/** One row to swipe through. A mouse can't swipe, so a wide window can unfold them all. */
export function CategoryChips({ categories, selected, onSelect }: CategoryChipsProps) {
  const { isMobile } = useResponsive();
  // Stays as it was while unfolding isn't possible: a window made narrow goes back to the row, and
  // made wide again it shows them all.
  const [wantsAll, setWantsAll] = useState(false);
  // The list from listCategories begins with the entry for all products, so a single one means
  // that there is nothing to choose between.
  if (categories.length <= 1) return <View style={styles.none} />;

  // That first entry counts too: with four named categories there are five chips, and the button
  // appears.
  const canUnfold = !isMobile && categories.length > FEW;
  // The key here serves the unfolded block, which maps over the categories; the row takes its keys
  // from keyExtractor.
  const chip = (category: string) => (
    <FilterChip
      key={category}
      label={categoryLabel(category)}
      selected={category === selected}
      onPress={() => onSelect(category)}
      style={styles.chip}
    />
  );
  return (
    <View style={styles.bar}>
      {canUnfold && wantsAll ? (
        <ScrollView
          keyboardShouldPersistTaps="handled"
          style={styles.unfolded}
          contentContainerStyle={[styles.chips, styles.wrapped]}
        >
          {categories.map(chip)}
        </ScrollView>
      ) : (
        <FlatList
          horizontal
          data={categories}
          keyExtractor={(category) => `:${category}`}
          initialNumToRender={14}
          showsHorizontalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={styles.chips}
          renderItem={({ item }) => chip(item)}
        />
      )}
      {canUnfold ? (
        <View style={styles.fold}>
          <IconButton
            label={wantsAll ? 'Show fewer categories' : 'Show all categories'}
            icon={wantsAll ? 'chevron-up' : 'chevron-down'}
            side={36}
            onPress={() => setWantsAll(!wantsAll)}
          />
        </View>
      ) : null}
    </View>
  );
}

/**
 * With no chips, 8 points still keep a gap above the products. Unfolded, the block grows to 228
 * points at most and scrolls within that, so many categories can't push the products off the
 * screen.
 */
const styles = StyleSheet.create({
  none: { height: 8 },
  bar: { flexDirection: 'row' },
  chips: { gap: 8, paddingHorizontal: 16, paddingVertical: 8 },
  unfolded: { maxHeight: 228 },
  wrapped: { flexDirection: 'row', flexWrap: 'wrap' },
  chip: { minWidth: 52 },
  fold: { paddingTop: 8, paddingRight: 16, paddingLeft: 4 },
});
