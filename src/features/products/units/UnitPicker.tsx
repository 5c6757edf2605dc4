/*
 * Lets the user search for a unit in a sheet, or add one under a typed name. Every keystroke
 * rebuilds the list from the pool, the fallback names and the keys to leave out. A custom unit
 * made from the query may follow the matches, and pressing a row or submitting the search goes
 * through one function that closes the sheet and reports the choice.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { KIT_WIDE_BREAKPOINT, Sheet, TextField } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import {
  buildUnitNameChoices,
  customUnitFromQuery,
  type GlobalUnitChoice,
  normalizeUnitKey,
} from '@/lib/catalog/unit-editing/unit-choices';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Body, Hint, layout, Strong } from '../parts';

interface UnitPickerProps {
  title: string;
  searchLabel: string;
  pool: readonly GlobalUnitChoice[];
  fallbackNames: readonly string[];
  /** The keys of the units that the product has already. */
  excludedKeys?: readonly string[];
  onPick(unit: GlobalUnitChoice): void;
  onClose(): void;
}

export function UnitPicker(props: UnitPickerProps) {
  const { title, pool, excludedKeys = [], onClose } = props;
  const colors = useThemeColor();
  const { width, height } = useWindowDimensions();
  const [query, setQuery] = useState('');
  const choices = buildUnitNameChoices(pool, props.fallbackNames, query, excludedKeys);
  // A name whose key the product already has is not offered as a custom unit either, or leaving it
  // out of the choices could be got round by typing it.
  const custom = excludedKeys.includes(normalizeUnitKey(query)) ? null : customUnitFromQuery(query, choices);
  // The custom unit comes last, so submitting takes the first match and reaches the custom unit
  // just when nothing matched. The rows below recognise it by identity, which works because this
  // same object is put in the list.
  const rows = custom ? [...choices, custom] : choices;
  // In a window 800 high this gives 400 when narrow and 360 when wide. The height is fixed rather
  // than fitted to the rows, so the sheet doesn't jump as the search narrows.
  const listHeight = Math.round(width < KIT_WIDE_BREAKPOINT ? Math.min(420, height / 2) : Math.min(360, height * 0.45));

  function pick(unit: GlobalUnitChoice | undefined) {
    // Submitting with an empty list passes undefined, and the sheet then stays open.
    if (!unit) return;
    // Closing comes first, so whatever the caller does with the unit happens after its own close
    // handler has run.
    onClose();
    props.onPick(unit);
  }

  return (
    <Sheet visible title={title} onClose={onClose}>
      <View style={[layout.row, styles.search]}>
        <TextField
          autoFocus
          accessibilityLabel={props.searchLabel}
          placeholder={title}
          value={query}
          onChangeText={setQuery}
          onSubmitEditing={() => pick(rows[0])}
          containerStyle={layout.fill}
        />
        <IconButton icon="close" label="Close unit picker" onPress={onClose} />
      </View>
      <FlatList
        data={rows}
        keyExtractor={(unit) => unit.id}
        keyboardShouldPersistTaps="handled"
        style={{ height: listHeight }}
        ListEmptyComponent={<Hint>No matching units. Type a name to add one.</Hint>}
        renderItem={({ item }) => (
          <Pressable
            role="button"
            accessibilityLabel={item === custom ? `Add custom unit ${item.name}` : item.name}
            onPress={() => pick(item)}
            style={({ pressed, hovered }) => [layout.row, styles.row, (pressed || hovered) && rowHighlight(colors)]}
          >
            {item === custom ? (
              <Strong style={{ color: colors.primary }}>{`Add “${item.name}”`}</Strong>
            ) : (
              <>
                <Body style={layout.fill}>{item.name}</Body>
                <Hint uppercase>{item.abbr}</Hint>
              </>
            )}
          </Pressable>
        )}
      />
    </Sheet>
  );
}

const styles = StyleSheet.create({
  search: { marginBottom: 8 },
  row: { minHeight: TOUCH_TARGET, paddingHorizontal: 8, outlineOffset: -3 },
});
