import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { OPACITY, TOUCH_TARGET, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

interface IconButtonProps {
  label: string;
  icon: IconName;
  onPress: () => void;
  onLongPress?: () => void;
  color?: string;
  fill?: string;
  side?: number;
  /** A mark in its corner. */
  children?: ReactNode;
}

export function IconButton({
  label,
  icon,
  onPress,
  onLongPress,
  color,
  fill,
  side = TOUCH_TARGET,
  children,
}: IconButtonProps) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel={label}
      hitSlop={touchSlop(side)}
      onPress={onPress}
      onLongPress={onLongPress}
      style={({ pressed, hovered }) => [
        styles.button,
        { width: side, height: side, backgroundColor: fill },
        (pressed || hovered) && styles.pressed,
      ]}
    >
      <Icon name={icon} size={side < TOUCH_TARGET ? 20 : 22} color={color ?? colors.neutralStrong} />
      {children}
    </Pressable>
  );
}

export function CountMark({ count }: { count: number }) {
  const colors = useThemeColor();
  if (count === 0) return null;
  return (
    <View style={[styles.count, { backgroundColor: colors.badgeBackground }]}>
      <Text style={[styles.digits, { color: colors.primaryOnSurface }]}>{count}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  button: { borderRadius: KIT_RADIUS.control, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: OPACITY.pressedIcon },
  count: {
    position: 'absolute',
    top: -4,
    right: -4,
    minWidth: 20,
    paddingHorizontal: 4,
    borderRadius: KIT_RADIUS.pill,
  },
  digits: { fontSize: 12, lineHeight: 20, fontWeight: '700', textAlign: 'center' },
});
