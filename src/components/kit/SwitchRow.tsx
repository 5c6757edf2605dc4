/*
 * Sets a label and a toggle in one row, where a press on either reports the opposite of `value`.
 * No state is held here, so the switch moves only once the owner passes the new value back.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { Toggle } from './Toggle';

export function SwitchRow({ label, value, onChange }: { label: string; value: boolean; onChange(on: boolean): void }) {
  const colors = useThemeColor();
  return (
    <View style={styles.switchRow}>
      {/* The switch has the same name. */}
      <Pressable aria-hidden tabIndex={-1} onPress={() => onChange(!value)} style={styles.switchLabel}>
        <AppText weight="medium" style={{ color: colors.neutralStrong }}>
          {label}
        </AppText>
      </Pressable>
      <Toggle accessibilityLabel={label} value={value} onChange={onChange} />
    </View>
  );
}

/**
 * `flex: 1` spreads the pressable label over the free width, so the blank space after a short text
 * works too.
 */
const styles = StyleSheet.create({
  switchRow: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: TOUCH_TARGET },
  switchLabel: { flex: 1, paddingVertical: 12 },
});
