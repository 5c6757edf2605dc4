import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { TextInput } from '@/components/base/TextInput';
import { Hint } from '@/components/kit/Words';
import { committedDiscount, discountSteps, type StepperBounds } from '@/lib/promotions/discount-entry';
import { fieldColors, OPACITY, touchSlop } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';

interface DiscountStepperProps extends StepperBounds {
  value: number | null;
  disabled?: boolean;
  compact?: boolean;
  /** Names the field for somebody who hears it. */
  label?: string;
  onChange(value: number | null): void;
}

/** A whole percentage, typed or stepped. Each letter counts at once, as a press on a phone leaves the focus here. */
export function DiscountStepper({
  value,
  disabled = false,
  compact,
  label = 'Discount',
  onChange,
  ...bounds
}: DiscountStepperProps) {
  const colors = useThemeColor();
  const [draft, setDraft] = useState<{ text: string; value: number | null } | null>(null);
  // "Apply" has given the row another one meanwhile.
  if (draft && draft.value !== value) setDraft(null);
  const text = draft?.text ?? (value === null ? '' : String(value));
  const steps = discountSteps(text, bounds);
  const size = compact ? 32 : 36;
  const look = fieldColors(colors);

  const type = (typed: string) => {
    const { isInvalid } = discountSteps(typed, bounds);
    const next = isInvalid ? null : committedDiscount(typed, bounds);
    setDraft({ text: typed, value: next });
    onChange(next);
  };
  const commit = (next: number | null) => {
    setDraft(null);
    onChange(next);
  };
  const button = (name: string, icon: IconName, isOn: boolean, next: number) => (
    <Pressable
      role="button"
      accessibilityLabel={`${name} discount`}
      disabled={disabled || !isOn}
      hitSlop={touchSlop(size)}
      onPress={() => commit(next)}
      style={[styles.button, { width: size, height: size }, look, (disabled || !isOn) && styles.off]}
    >
      <Icon name={icon} size={16} color={colors.neutralStrong} />
    </Pressable>
  );
  return (
    <View style={styles.row}>
      {button('Decrease', 'remove', steps.canDecrease, steps.decreased)}
      <View style={[styles.field, { height: size }, look, steps.isInvalid && { borderColor: colors.danger }]}>
        <TextInput
          accessibilityLabel={label}
          value={text}
          editable={!disabled}
          inputMode="numeric"
          selectTextOnFocus
          placeholder={`${bounds.min}-${bounds.max}`}
          placeholderTextColor={colors.neutralSubtle}
          onChangeText={type}
          onBlur={() => draft && commit(committedDiscount(draft.text, bounds))}
          style={[styles.input, { color: colors.neutralStrong, fontSize: compact ? 13 : 15 }]}
        />
        <Hint>%</Hint>
      </View>
      {button('Increase', 'add', steps.canIncrease, steps.increased)}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  button: { alignItems: 'center', justifyContent: 'center', borderWidth: 1, borderRadius: 8 },
  off: { opacity: OPACITY.disabled },
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    width: 68,
    paddingHorizontal: 8,
    borderWidth: 1,
    borderRadius: 8,
  },
  input: { flex: 1, minWidth: 0, height: '100%', padding: 0, textAlign: 'center', outlineWidth: 0 },
});
