/*
 * Draws one menu entry as a link with an icon, a label, an optional hint and a count. Collapsing
 * drops the texts, enlarges the icon and moves the count to the corner, while the spoken label
 * stays whole. Being selected changes the colours and weight, and is also announced as the current
 * page. The row keeps no state; its parent says what is selected and what a press does.
 */
import { StyleSheet, View } from 'react-native';
import { CountBadge } from '@/components/badges/CountBadge';
import type { IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { useInViewWhile } from '@/components/navigation/MenuScroll';
import { VanOrIonicon } from '@/components/organisation/navigation/VanOrIonicon';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

interface NavRowProps {
  /**
   * The key goes to the icon component along with the icon's name, and isn't shown as text.
   */
  item: { key: string; label: string; icon: IconName };
  /** A line under the label. */
  hint?: string;
  /**
   * Also handed to useInViewWhile, whose ref sits on the row, so selection bears on scrolling as
   * well as on looks.
   */
  selected?: boolean;
  /** The glyph alone. */
  collapsed?: boolean;
  /**
   * Above 0 it is read out after the label: 'Outlets' with 3 is announced as 'Outlets, 3'. At 0
   * the label is read alone.
   */
  badge?: number;
  /**
   * Leave it out for a plain link. False isn't the same as undefined here: it announces something
   * that can open and is closed.
   */
  expanded?: boolean;
  onPress: () => void;
}

/** One place, on the rail or in the list menu. */
export function NavRow({ item, hint, selected = false, collapsed = false, badge = 0, expanded, onPress }: NavRowProps) {
  const colors = useThemeColor();
  const { key, label, icon } = item;
  const place = useInViewWhile(selected);
  return (
    <Pressable
      ref={place}
      role="link"
      accessibilityLabel={badge > 0 ? `${label}, ${badge}` : label}
      aria-current={selected ? 'page' : undefined}
      accessibilityState={expanded === undefined ? undefined : { expanded }}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.row,
        collapsed && styles.collapsed,
        (pressed || hovered) && rowHighlight(colors),
        selected && { backgroundColor: colors.primarySoft },
      ]}
    >
      {selected && !collapsed ? <View style={[styles.bar, { backgroundColor: colors.primary }]} /> : null}
      <VanOrIonicon
        chromeKey={key}
        name={icon}
        size={collapsed ? 22 : 18}
        color={selected ? colors.primary : colors.neutralStrong}
        focused={selected}
      />
      {collapsed ? null : (
        <View style={styles.texts}>
          <Text
            numberOfLines={1}
            style={[
              styles.label,
              selected && styles.selected,
              { color: selected ? colors.primary : colors.neutralStrong },
            ]}
          >
            {label}
          </Text>
          {hint ? (
            <Text numberOfLines={1} style={[styles.hint, { color: colors.neutral }]}>
              {hint}
            </Text>
          ) : null}
        </View>
      )}
      <CountBadge count={badge} style={collapsed && styles.corner} />
    </Pressable>
  );
}

/**
 * Order matters where these are combined, as later styles win: the selected background covers the
 * hover highlight, and the selected weight of 700 replaces the label's 500. The bar and the corner
 * count are positioned absolutely, so they take no room in the row and don't push the icon aside.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderRadius: KIT_RADIUS.control,
    outlineOffset: -3,
  },
  collapsed: { justifyContent: 'center', paddingHorizontal: 0 },
  bar: { position: 'absolute', left: 0, top: 10, bottom: 10, width: 3, borderRadius: 2 },
  texts: { flex: 1 },
  label: { fontSize: FONT_SIZE.sm, fontWeight: '500' },
  selected: { fontWeight: '700' },
  hint: { fontSize: 12, fontWeight: '400' },
  corner: { position: 'absolute', top: 2, right: 6 },
});
