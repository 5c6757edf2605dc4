/*
 * Draws a row of tabs and reports the key of the one pressed. Which tab is open is up to the
 * caller: nothing changes here until a new value comes in. Tabs share the width equally or, with
 * large text, keep to the width of their words and wrap onto further lines.
 */
import { StyleSheet, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { useUiDensity } from '@/theme/use-type-scale';

export interface TeamOpsTab<Key extends string = string> {
  key: Key;
  label: string;
  /** Shown while the tab isn't the open one. */
  dotColor?: string;
  /**
   * A count of 0 is shown as well; only a missing one leaves the badge out. It is also spoken
   * after the label, as in 'Open 3'.
   */
  count?: number;
  /**
   * Used while the tab is closed; on the open tab the badge takes the theme's colours.
   */
  countColor?: string;
}

interface TeamOpsTabsProps<Key extends string> {
  /** Spoken for the whole row. */
  label: string;
  value: Key;
  options: readonly TeamOpsTab<Key>[];
  /**
   * Also called for a press on the tab that is already open.
   */
  onChange(key: Key): void;
}

export function TeamOpsTabs<Key extends string>({ label, value, options, onChange }: TeamOpsTabsProps<Key>) {
  const colors = useThemeColor();
  // Equal shares of a phone's width are too narrow for large words.
  const wraps = useUiDensity().stackTitleAndPrice;
  return (
    <View
      role="tablist"
      accessibilityLabel={label}
      style={[
        styles.row,
        wraps && styles.wraps,
        { backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
      ]}
    >
      {options.map((tab) => {
        // A value that matches no option leaves every tab closed, as there is no fallback to the
        // first.
        const isOpen = tab.key === value;
        // The open tab is filled with the primary colour, so its label takes the colour meant for
        // that ground. Its badge has the two the other way round.
        const ink = isOpen ? colors.primaryOnSurface : colors.neutral;
        return (
          <Pressable
            key={tab.key}
            role="tab"
            accessibilityLabel={typeof tab.count === 'number' ? `${tab.label} ${tab.count}` : tab.label}
            accessibilityState={{ selected: isOpen }}
            onPress={() => onChange(tab.key)}
            style={({ pressed }) => [
              styles.tab,
              wraps ? styles.grown : styles.equal,
              isOpen && { backgroundColor: colors.primary },
              pressed && { opacity: OPACITY.pressedSelect },
            ]}
          >
            {!isOpen && tab.dotColor ? <View style={[styles.dot, { backgroundColor: tab.dotColor }]} /> : null}
            <AppText variant="sm" weight="semiBold" numberOfLines={1} style={[styles.label, { color: ink }]}>
              {tab.label}
            </AppText>
            {typeof tab.count === 'number' ? (
              <View style={[styles.badge, isOpen && { backgroundColor: colors.primaryOnSurface }]}>
                <AppText
                  variant="sm"
                  weight="semiBold"
                  style={{ color: isOpen ? colors.primary : (tab.countColor ?? colors.neutral) }}
                >
                  {tab.count}
                </AppText>
              </View>
            ) : null}
          </Pressable>
        );
      })}
    </View>
  );
}

/**
 * equal starts each tab from no width, so that long and short labels get the same share. grown
 * starts from the content's width, which lets a tab move to the next line, and then fills what is
 * left there. A tab's radius is 3 less than the row's, to go with the padding of 3 between them.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    width: '100%',
    maxWidth: 640,
    padding: 3,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  wraps: { flexWrap: 'wrap' },
  equal: { flex: 1 },
  grown: { flexGrow: 1 },
  tab: {
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 6,
    borderRadius: KIT_RADIUS.control - 3,
  },
  dot: { width: 8, height: 8, borderRadius: 4 },
  label: { flexShrink: 1 },
  badge: {
    alignItems: 'center',
    justifyContent: 'center',
    minWidth: 22,
    minHeight: 22,
    paddingHorizontal: 6,
    borderRadius: KIT_RADIUS.pill,
  },
});
