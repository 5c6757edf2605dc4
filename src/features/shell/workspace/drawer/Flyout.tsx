/*
 * Provides the panel that opens beside the compact rail, the rows for menus, and the layer that
 * closes a menu on a press outside it. Flyout stacks that layer, a spacer and the panel in an
 * Overlay, and the spacer's height decides how far down the panel begins. Callers own the open
 * state: they render Flyout while it is open and clear that state in onClose.
 */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { Overlay } from '@/components/overlays/Overlay';
import { ELEVATION } from '@/theme/elevation';
import { rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

/**
 * The flyout's left padding is derived from the compact width: 76 + 4 = 80, just clear of the
 * rail.
 */
export const SIDE_NAVIGATION_WIDTH = { full: 288, compact: 76 } as const;

const EDGE = 12;

/**
 * Fills its parent, so siblings rendered before it are covered, while those rendered after it stay
 * pressable. It is kept out of the tab order.
 */
export function CloseMenuLayer({ onPress }: { onPress: () => void }) {
  return (
    <Pressable
      role="button"
      accessibilityLabel="Close menu"
      tabIndex={-1}
      onPress={onPress}
      style={StyleSheet.absoluteFill}
    />
  );
}

interface FlyoutProps {
  title: string;
  /** How far down it begins where it has the room; without, it stands at the foot. */
  top?: number;
  onClose: () => void;
  children: ReactNode;
}

/** What the compact rail has no room for, beside it. */
export function Flyout({ title, top, onClose, children }: FlyoutProps) {
  const colors = useThemeColor();
  const { height } = useWindowDimensions();
  // The spacer leaves out EDGE because the layer's padding already adds it. In a window 800 high,
  // a top of 300 gives a spacer of 288 and a panel at 300. The spacer may shrink but the panel
  // does not, so a panel 700 high moves up to 88 and ends at 788. A negative top counts as 0.
  // Without top, the spacer takes whatever the panel leaves free.
  return (
    <Overlay onDismiss={onClose} label={title} arrowKeys style={styles.layer}>
      <CloseMenuLayer onPress={onClose} />
      <View style={[styles.above, { height: Math.max(0, (top ?? height) - EDGE) }]} />
      <View
        style={[
          styles.panel,
          { maxHeight: height - 2 * EDGE, backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
        ]}
      >
        <Text role="heading" aria-level={2} numberOfLines={2} style={[styles.title, { color: colors.neutralStrong }]}>
          {title}
        </Text>
        <ScrollView keyboardShouldPersistTaps="handled">{children}</ScrollView>
      </View>
    </Overlay>
  );
}

interface MenuRowProps {
  label: string;
  icon?: IconName;
  destructive?: boolean;
  onPress: () => void;
  /** After the label. */
  children?: ReactNode;
}

/**
 * The label is the whole spoken name, so a badge passed as children is seen but not part of that
 * name.
 */
export function MenuRow({ label, icon, destructive, onPress, children }: MenuRowProps) {
  const colors = useThemeColor();
  const color = destructive ? colors.danger : colors.neutralStrong;
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={({ pressed, hovered }) => [styles.row, (pressed || hovered) && rowHighlight(colors)]}
    >
      {icon ? <Icon name={icon} size={20} color={color} /> : null}
      <Text numberOfLines={2} style={[styles.label, { color }]}>
        {label}
      </Text>
      {children}
    </Pressable>
  );
}

/**
 * The spacer ignores presses, so they reach the closing layer behind it. The negative
 * outlineOffset draws a row's focus outline inside the row, where the scroll area cannot clip it.
 */
const styles = StyleSheet.create({
  layer: { paddingVertical: EDGE, paddingLeft: SIDE_NAVIGATION_WIDTH.compact + 4 },
  above: { flexShrink: 1, pointerEvents: 'none' },
  panel: { width: 264, padding: 8, borderWidth: 1, borderRadius: KIT_RADIUS.card, boxShadow: ELEVATION.menu },
  title: { fontSize: FONT_SIZE.md, fontWeight: '700', paddingHorizontal: 12, paddingVertical: 8 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    borderRadius: KIT_RADIUS.control,
    outlineOffset: -3,
  },
  label: { flex: 1, fontSize: FONT_SIZE.sm, fontWeight: '500' },
});
