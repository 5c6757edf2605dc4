/*
 * Lays out a set of drop-down filters by the width the bar really has: side by side when wide,
 * behind one toggle button with a summary when narrow. The parent owns the filter values, and this
 * component keeps only its measured width and whether the panel is open. A filter counts as active
 * when its value differs from its default, and that one test feeds the count, the summary, the
 * highlight and the clear button.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { FOCUS_ROOM, fieldColors, OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS, KIT_WIDE_BREAKPOINT } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FilterSelect, type FilterSelectProps } from './FilterSelect';
import { Hint } from './Words';

export interface CompactFilter extends Omit<FilterSelectProps, 'active'> {
  key: string;
  /** The value that narrows nothing. */
  defaultValue: string;
}

/**
 * The open panel grows with its selects up to this height, then scrolls within it.
 */
const PANEL_HEIGHT = 176;

/** Filters as drop-downs in a row. Where that has no room they fold into one button, with what they say beside it. */
export function CompactFilterBar({ filters }: { filters: readonly CompactFilter[] }) {
  const colors = useThemeColor();
  const windowWidth = useWindowDimensions().width;
  // Zero until the first layout, and the window width stands in meanwhile. After that the bar's
  // own width decides, so a bar 300 wide in a window of 1200 is judged by 300.
  const [ownWidth, setOwnWidth] = useState(0);
  // Kept when the bar widens: the panel is hidden then, and shows again once the bar is narrow.
  const [isOpen, setIsOpen] = useState(false);
  const isNarrow = (ownWidth || windowWidth) < KIT_WIDE_BREAKPOINT;
  const active = filters.filter(({ value, defaultValue }) => value !== defaultValue);
  const isActive = active.length > 0;
  // Two active filters read like "Status: Open · Period: Week". A value that matches no option is
  // shown raw, and with no active filter the joined text is empty, so the fallback words appear.
  const summary =
    active
      .map(({ label, value, options }) => `${label}: ${options.find((each) => each.value === value)?.label ?? value}`)
      .join(' · ') || 'All products';

  // Built once for whichever layout is drawn. The key and the default are taken out before the
  // spread, because FilterSelect has no props for them.
  const selects = filters.map(({ key, defaultValue, ...filter }) => (
    <FilterSelect key={key} {...filter} active={filter.value !== defaultValue} />
  ));
  const clear = isActive ? (
    <Pressable
      role="button"
      accessibilityLabel="Clear filters"
      onPress={() => {
        // Filters already at their default get no call. The calls run one after another within a
        // single press, so a parent that keeps all values in one object must build each update on
        // the one before, or the last would undo the others.
        for (const { onChange, defaultValue } of active) onChange(defaultValue);
      }}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <AppText variant="sm" weight="semiBold" style={{ color: colors.primary }}>
        Clear
      </AppText>
    </Pressable>
  ) : null;
  return (
    <View onLayout={({ nativeEvent: { layout } }) => setOwnWidth(Math.round(layout.width))} style={styles.column}>
      {isNarrow ? (
        <View style={styles.line}>
          <Pressable
            role="button"
            accessibilityLabel="Filters"
            accessibilityState={{ expanded: isOpen }}
            onPress={() => setIsOpen(!isOpen)}
            style={({ pressed }) => [
              styles.button,
              styles.bordered,
              fieldColors(colors),
              isActive && { backgroundColor: colors.primarySoft, borderColor: colors.primary },
              pressed && styles.pressed,
            ]}
          >
            <AppText variant="sm" weight="semiBold" style={{ color: isActive ? colors.primary : colors.neutralStrong }}>
              {isActive ? `Filters (${active.length})` : 'Filters'}
            </AppText>
            <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={14} color={colors.neutral} />
          </Pressable>
          <Hint numberOfLines={1} accessibilityLabel={summary} style={styles.summary}>
            {summary}
          </Hint>
          {clear}
        </View>
      ) : (
        <View style={styles.wrap}>
          {selects}
          {clear}
        </View>
      )}
      {isNarrow && isOpen ? (
        <ScrollView
          keyboardShouldPersistTaps="handled"
          nestedScrollEnabled
          style={styles.panel}
          contentContainerStyle={styles.panelContent}
        >
          {selects}
        </ScrollView>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { gap: 8 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 6,
    minWidth: TOUCH_TARGET,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
  },
  bordered: { borderWidth: 1, borderRadius: KIT_RADIUS.control },
  pressed: { opacity: OPACITY.pressedSelect },
  summary: { flex: 1, minWidth: 0 },
  panel: { maxHeight: PANEL_HEIGHT, flexGrow: 0, margin: -FOCUS_ROOM },
  panelContent: { gap: 8, padding: FOCUS_ROOM },
});
