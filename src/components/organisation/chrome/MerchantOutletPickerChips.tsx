/*
 * Shows a labelled row of chips, one for each outlet, and reports the id of a pressed chip to the
 * parent, which holds the selection.
 */
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from '@/components/base/Text';
import { FilterChip } from '@/components/kit';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface MerchantOutletPickerChipsProps {
  outlets: readonly { id: string; name: string }[];
  /**
   * With null, or an id that isn't in the list, no chip is marked.
   */
  selectedId: string | null;
  onSelect: (id: string) => void;
  label?: string;
  style?: StyleProp<ViewStyle>;
}

/** Which outlet a page is about; nothing while there is no choice. */
export function MerchantOutletPickerChips({
  outlets,
  selectedId,
  onSelect,
  label = 'Outlet',
  style,
}: MerchantOutletPickerChipsProps) {
  const { neutral } = useThemeColor();
  // Stands after the hook, which has to run on every render. A lone outlet is never reported
  // through onSelect, so the parent must settle on it by itself.
  if (outlets.length <= 1) return null;
  return (
    <View role="group" aria-label={label} style={[styles.picker, style]}>
      <Text style={[styles.label, { color: neutral }]}>{label}</Text>
      <View style={styles.chips}>
        {outlets.map(({ id, name }) => (
          <FilterChip key={id} label={name} selected={id === selectedId} onPress={() => onSelect(id)} />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  picker: { gap: 8 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
