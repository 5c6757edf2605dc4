/*
 * Draws two kinds of choice for the sign-up: a row of segments of which one is checked, and a card
 * that is either a radio or a button that leads on. Neither keeps a selection of its own. The
 * caller passes in what is checked, hears of a press through a callback, and has to render again
 * with the new value before another choice shows as checked.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { OPACITY, rowHighlight, TOUCH_TARGET } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { SignupText } from './parts';

interface SignupSegmentedControlProps<T extends string> {
  label: string;
  value: T;
  options: readonly { value: T; label: string; disabled?: boolean }[];
  onChange: (value: T) => void;
}

/**
 * Options are matched with value by strict equality: a value that no option has leaves all
 * segments unchecked. The values double as React keys, so they must differ from one another.
 * Pressing the checked segment calls onChange again with the same value.
 */
export function SignupSegmentedControl<T extends string>({
  label,
  value,
  options,
  onChange,
}: SignupSegmentedControlProps<T>) {
  const colors = useThemeColor();
  return (
    <View
      role="radiogroup"
      accessibilityLabel={label}
      style={[styles.track, { backgroundColor: colors.surfaceMuted, borderColor: colors.surfaceBorder }]}
    >
      {options.map((option) => {
        const checked = option.value === value;
        // Checked wins over disabled in the look: a segment that is both keeps its full colour and
        // isn't faded, though it takes no presses.
        return (
          <Pressable
            key={option.value}
            role="radio"
            accessibilityState={{ checked, disabled: option.disabled }}
            disabled={option.disabled}
            onPress={() => onChange(option.value)}
            style={[styles.segment, checked ? { backgroundColor: colors.primary } : option.disabled && styles.disabled]}
          >
            <AppText
              variant="sm"
              weight="semiBold"
              style={[styles.centred, { color: checked ? colors.primaryOnSurface : colors.neutralStrong }]}
            >
              {option.label}
            </AppText>
          </Pressable>
        );
      })}
    </View>
  );
}

interface SignupChoiceCardProps {
  title: string;
  description?: string;
  icon?: IconName;
  /** In place of the icon. */
  mark?: ReactNode;
  /** Makes it one of several to choose from; without it the card leads on. */
  checked?: boolean;
  isRecommended?: boolean;
  /**
   * Puts a spinner in place of the glyph, and keeps a disabled card from fading. It doesn't stop
   * presses by itself: that takes disabled as well.
   */
  isBusy?: boolean;
  disabled?: boolean;
  onPress: () => void;
  style?: StyleProp<ViewStyle>;
}

export function SignupChoiceCard(props: SignupChoiceCardProps) {
  const { title, description, icon, mark, checked, isRecommended, isBusy, disabled, onPress, style } = props;
  const colors = useThemeColor();
  // Only undefined makes a button. With false the card is still a radio, just an unchecked one.
  const isChoice = checked !== undefined;
  // A recommended card is lit before it is picked, so the colour alone doesn't tell the choice:
  // recommended but unchecked, it has the primary border and still the ellipse-outline glyph.
  const isLit = checked || isRecommended;
  const glyph = isChoice ? (checked ? 'checkmark-circle' : 'ellipse-outline') : 'chevron-forward';
  return (
    <Pressable
      role={isChoice ? 'radio' : 'button'}
      accessibilityLabel={title}
      accessibilityState={{ checked, disabled, busy: isBusy }}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed, hovered }) => [
        styles.card,
        { borderColor: isLit ? colors.primary : colors.surfaceBorderStrong },
        isLit ? { backgroundColor: colors.surfaceAccent } : (pressed || hovered) && rowHighlight(colors),
        disabled && !isBusy && styles.disabled,
        style,
      ]}
    >
      {mark || icon ? (
        <View aria-hidden style={[styles.mark, { backgroundColor: colors.primarySoft }]}>
          {icon ? <Icon name={icon} size={20} color={colors.primary} /> : mark}
        </View>
      ) : null}
      <View style={styles.words}>
        <SignupText tone="strong">{title}</SignupText>
        {description ? <SignupText>{description}</SignupText> : null}
      </View>
      {isBusy ? (
        <ActivityIndicator aria-hidden color={colors.primary} />
      ) : (
        <Icon name={glyph} size={20} color={isLit ? colors.primary : colors.neutralSubtle} />
      )}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  track: { flexDirection: 'row', flexWrap: 'wrap', gap: 4, padding: 4, borderWidth: 1, borderRadius: KIT_RADIUS.card },
  segment: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: TOUCH_TARGET,
    padding: 4,
    borderRadius: 10,
  },
  centred: { textAlign: 'center' },
  disabled: { opacity: OPACITY.disabled },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    minHeight: 52,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.card,
  },
  mark: { minWidth: 36, minHeight: 36, alignItems: 'center', justifyContent: 'center', borderRadius: 10 },
  words: { flex: 1, gap: 2 },
});
