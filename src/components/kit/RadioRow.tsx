/*
 * Draws choices as bordered cards with a radio mark at the end, and a group that names them as a
 * whole. A row knows nothing of its neighbours: it shows `checked` as given and reports a press,
 * so whoever renders the rows must keep one of them checked at a time.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { OPACITY, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { Hint, Label } from './Words';

interface RadioRowProps {
  label: string;
  hint?: string | null;
  icon?: IconName;
  checked: boolean;
  disabled?: boolean;
  /** Where its label alone wouldn't say what it chooses. */
  accessibilityLabel?: string;
  onPress(): void;
}

/** One of several to choose from, each on a card. They stand in a `RadioRows`. */
export function RadioRow(props: RadioRowProps) {
  // The visible label is also the spoken one unless another is given. `disabled` falls back to
  // false, so the accessibility state carries a plain boolean.
  const { label, hint, icon, checked, disabled = false, accessibilityLabel = label, onPress } = props;
  const colors = useThemeColor();
  // Only an unchecked row fades when disabled. A checked one keeps its full strength, so the
  // choice that holds can still be read in a locked group. The border is 1 wide in both states and
  // changes just its colour, so checking a row moves nothing.
  return (
    <Pressable
      role="radio"
      accessibilityLabel={accessibilityLabel}
      accessibilityState={{ checked, disabled }}
      disabled={disabled}
      onPress={onPress}
      style={[
        styles.row,
        {
          backgroundColor: checked ? colors.primarySoft : colors.surface,
          borderColor: checked ? colors.primary : colors.surfaceBorder,
        },
        disabled && !checked && styles.disabled,
      ]}
    >
      {icon ? <Icon name={icon} size={20} color={checked ? colors.primary : colors.neutral} /> : null}
      <View style={styles.words}>
        <Label numberOfLines={2}>{label}</Label>
        {hint ? <Hint numberOfLines={2}>{hint}</Hint> : null}
      </View>
      <Icon
        name={checked ? 'radio-button-on' : 'radio-button-off'}
        size={20}
        color={checked ? colors.primary : colors.neutralSubtle}
      />
    </Pressable>
  );
}

/**
 * Gives the rows their group role and spoken question. It passes nothing down to them, so each row
 * still needs its own `checked` and `onPress`.
 */
export function RadioRows({ label, children }: { label: string; children: ReactNode }) {
  return (
    <View role="radiogroup" accessibilityLabel={label} style={styles.rows}>
      {children}
    </View>
  );
}

/**
 * `minWidth: 0` lets the words shrink below their natural width on the web, so a long label is cut
 * after two lines and doesn't push the radio mark out of the card.
 */
const styles = StyleSheet.create({
  rows: { gap: 8 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  words: { flex: 1, minWidth: 0 },
  disabled: { opacity: OPACITY.disabled },
});
