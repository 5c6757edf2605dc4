/*
 * Draws a wrapping row of tabs, one for each entry of PIVOT_NAMED_VIEWS, and tells the caller the
 * id of the one that was pressed. It keeps no state of its own: another tab looks selected only
 * once the caller passes a new activeId after onSelect.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { PIVOT_NAMED_VIEWS } from '@/lib/reports/merchant/pivot/fields';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface PivotViewTabsProps {
  /**
   * Null, or an id that no named view has, leaves all tabs unselected.
   */
  activeId: string | null;
  onSelect(id: string): void;
  /**
   * Holds for the whole row at once. The colours don't depend on it, so the selected tab still
   * stands out while disabled.
   */
  disabled?: boolean;
}

/** The ready-made arrangements. */
export function PivotViewTabs({ activeId, onSelect, disabled = false }: PivotViewTabsProps) {
  const colors = useThemeColor();
  return (
    <View role="tablist" accessibilityLabel="Pivot views" style={styles.tabs}>
      {PIVOT_NAMED_VIEWS.map(({ id, label }) => {
        // Border, fill, text colour and the accessibility state all follow this one comparison, so
        // what is seen and what a screen reader says can't differ.
        const selected = id === activeId;
        return (
          <Pressable
            key={id}
            role="tab"
            accessibilityLabel={label}
            accessibilityState={{ selected, disabled }}
            disabled={disabled}
            onPress={() => onSelect(id)}
            style={({ pressed }) => [
              styles.tab,
              { borderColor: selected ? colors.primary : colors.surfaceBorder },
              { backgroundColor: selected ? colors.primary : colors.surface },
              pressed && styles.pressed,
            ]}
          >
            <AppText
              variant="sm"
              weight="semiBold"
              style={{ color: selected ? colors.primaryOnSurface : colors.neutral }}
            >
              {label}
            </AppText>
          </Pressable>
        );
      })}
    </View>
  );
}

/**
 * The pressed style changes opacity alone, so it works over the selected and the plain colours.
 */
const styles = StyleSheet.create({
  tabs: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  tab: {
    minHeight: TOUCH_TARGET,
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: KIT_RADIUS.pill,
    paddingHorizontal: 14,
  },
  pressed: { opacity: OPACITY.pressed },
});
