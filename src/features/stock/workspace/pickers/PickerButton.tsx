/*
 * Draws the button that stands for a picker and leaves the list itself to the parent. It holds no
 * state: `isOpen` and `onPress` come from outside, and the open flag decides the border colour,
 * the chevron and the expanded state told to screen readers.
 */
import type { ReactNode, Ref } from 'react';
import { type StyleProp, StyleSheet, type View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { useStockloomStyles } from '../styles';

interface Props {
  text: string;
  /** The text is a placeholder. */
  isEmpty?: boolean;
  isOpen: boolean;
  accessibilityLabel: string;
  onPress(): void;
  /**
   * How many lines the text may take before it is cut off; one when left out.
   */
  lines?: number;
  /** Among the filters of a list. */
  compact?: boolean;
  leading?: ReactNode;
  style?: StyleProp<ViewStyle>;
  /**
   * Travels to `Pressable` with the other props not drawn here, so a parent can measure the button
   * or hang a menu on it. Those props are spread first, so the role, expanded state and style set
   * by the button win over them.
   */
  ref?: Ref<View>;
}

/** A picker while it is closed. */
export function PickerButton({ text, isEmpty, isOpen, lines = 1, compact, leading, style, ...pressable }: Props) {
  const colors = useThemeColor();
  const shared = useStockloomStyles();
  return (
    <Pressable
      {...pressable}
      role="button"
      accessibilityState={{ expanded: isOpen }}
      style={({ pressed, hovered }) => [
        shared.control,
        (pressed || hovered) && rowHighlight(colors),
        isOpen && { borderColor: colors.primary },
        style,
      ]}
    >
      {leading}
      <AppText
        variant={compact ? 'sm' : 'md'}
        numberOfLines={lines}
        weight={isEmpty ? 'regular' : 'semiBold'}
        style={[styles.text, { color: isEmpty ? colors.neutral : colors.neutralStrong }]}
      >
        {text}
      </AppText>
      <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={16} color={colors.neutral} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  // Not `flex: 1`: in a button as wide as its content, Android gives that no width.
  text: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
});
