/*
 * Draws a bordered surface around its children and makes it a button only when a press handler is
 * given. Both forms share one look, which the selected and padded flags vary.
 */
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { OPACITY } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';

export interface CardProps {
  children?: ReactNode;
  selected?: boolean;
  onPress?: () => void;
  padded?: boolean;
  style?: StyleProp<ViewStyle>;
  accessibilityLabel?: string;
}

export function Card({ children, selected = false, onPress, padded = true, style, accessibilityLabel }: CardProps) {
  const colors = useThemeColor();
  // The caller's style comes after this list in both forms, so it overrides the colours and the
  // padding; in the pressable form it also overrides the pressed opacity.
  const look: StyleProp<ViewStyle> = [
    styles.card,
    {
      backgroundColor: selected ? colors.primarySoft : colors.surface,
      borderColor: selected ? colors.primary : colors.surfaceBorder,
    },
    padded && styles.padded,
  ];
  // A card without a handler is a plain view: the accessibility label is not used, and selection
  // shows by colour alone.
  if (!onPress) return <View style={[look, style]}>{children}</View>;
  return (
    <Pressable
      role="button"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ selected: selected || undefined }}
      onPress={onPress}
      style={({ pressed }) => [look, pressed && styles.pressed, style]}
    >
      {children}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  card: { borderRadius: KIT_RADIUS.card, borderWidth: 1 },
  padded: { padding: 16 },
  pressed: { opacity: OPACITY.pressedCard },
});
