/*
 * Draws one button of a tab bar: an icon in a circle, a count badge at its corner and, unless
 * hidden, a label below. The parent supplies focus, count and handlers, and the navigator's
 * options supply icon and words. From focus and prominence it first derives a single highlight
 * flag, which then decides the colours of circle, icon and label together.
 */
import type { BottomTabNavigationOptions } from 'expo-router/js-tabs';
import { StyleSheet, View } from 'react-native';
import { CountBadge } from '@/components/badges/CountBadge';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { DEFAULT_TEXT_SIZE_PRESET } from '@/theme/type-scale';

interface TabButtonProps {
  name: string;
  options: BottomTabNavigationOptions;
  isFocused: boolean;
  onPress: () => void;
  onLongPress: () => void;
  /**
   * Passed on as it is, 0 included; what to draw for it is left to CountBadge.
   */
  badgeCount: number;
  isProminent?: boolean;
  hideLabel?: boolean;
  /** On the road only the prominent tab is drawn in the primary colour. */
  focusUsesPrimary?: boolean;
}

/** "Customers" has a fifth of a 360 px bar, whatever size the text has elsewhere. */
const LABEL_SIZE = 11;
/**
 * One shared object, so the text gets the same reference on every render, which a literal in the
 * JSX would not give it.
 */
const NO_OVERRIDES = {};

/**
 * The navigator also allows a function as tabBarLabel. Such a label is passed over: with a
 * function and the title "Orders" the result is "Orders", and the route name is used only when
 * there is no title either. An empty string counts as given.
 */
function labelOf({ tabBarLabel, title }: BottomTabNavigationOptions, name: string): string {
  if (typeof tabBarLabel === 'string') return tabBarLabel;
  return title ?? name;
}

export function TabButton({
  name,
  options,
  isFocused,
  onPress,
  onLongPress,
  badgeCount,
  isProminent = false,
  hideLabel = false,
  focusUsesPrimary = true,
}: TabButtonProps) {
  const colors = useThemeColor();
  // A prominent tab is highlighted even without focus. A plain one needs both focus and
  // focusUsesPrimary; with the latter false, focus shows only as the stronger neutral below.
  const isHighlighted = isProminent || (isFocused && focusUsesPrimary);
  const plain = isFocused ? colors.neutralStrong : colors.neutral;
  const label = labelOf(options, name);
  const size = isProminent ? 26 : 20;
  // The label is worked out even when hideLabel is set, because the accessibility label falls back
  // to it. The labelled style must come after prominentCircle to shrink it: 42 circle + 2 gap + 13
  // line makes 57, where the full 52 would make 67 in a button of at least 56.
  return (
    <Pressable
      role="tab"
      accessibilityLabel={options.tabBarAccessibilityLabel ?? label}
      accessibilityState={{ selected: isFocused }}
      onPress={onPress}
      onLongPress={onLongPress}
      style={({ pressed }) => [styles.button, pressed && styles.pressed]}
    >
      <View
        style={[
          isProminent ? styles.prominentCircle : styles.circle,
          isProminent && !hideLabel && styles.labelled,
          isHighlighted && { backgroundColor: colors.primary },
        ]}
      >
        {options.tabBarIcon?.({
          focused: isFocused,
          color: isHighlighted ? colors.primaryOnSurface : plain,
          size,
        })}
        <CountBadge count={badgeCount} most={9} style={styles.badge} />
      </View>
      {hideLabel ? null : (
        <AppText
          variant={null}
          weight="semiBold"
          previewPreset={DEFAULT_TEXT_SIZE_PRESET}
          previewOverrides={NO_OVERRIDES}
          allowFontScaling={false}
          numberOfLines={1}
          ellipsizeMode="clip"
          style={[styles.label, { color: isHighlighted ? colors.primary : plain }]}
        >
          {label}
        </AppText>
      )}
    </Pressable>
  );
}

/**
 * The badge is positioned absolutely and reaches past the circle's edge, so its coming and going
 * moves neither icon nor label.
 */
const styles = StyleSheet.create({
  button: { flex: 1, minWidth: TOUCH_TARGET, minHeight: 56, alignItems: 'center', justifyContent: 'center', gap: 2 },
  pressed: { opacity: OPACITY.pressedIcon },
  circle: { width: 32, height: 32, borderRadius: 16, alignItems: 'center', justifyContent: 'center' },
  prominentCircle: { width: 52, height: 52, borderRadius: 26, alignItems: 'center', justifyContent: 'center' },
  // A label under the whole circle would touch the pill's rim.
  labelled: { width: 42, height: 42, borderRadius: 21 },
  label: { fontSize: LABEL_SIZE, lineHeight: LABEL_SIZE + 2 },
  badge: { position: 'absolute', top: -3, right: -6 },
});
