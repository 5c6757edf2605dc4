/*
 * Holds the form rows of the organisation's screens: a label, a text or amount field, and a row
 * that puts a control beside its explanation. The toggle is such a row with a switch in it. Values
 * live with the caller: the toggle reports the wished value and shows the new one once it comes
 * back as a prop.
 */
import type { ReactNode } from 'react';
import { StyleSheet, type TextInputProps, View } from 'react-native';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { TextInput } from '@/components/base/TextInput';
import { useAmount } from '@/components/kit/use-amount';
import { demoHub } from '@/theme/demo-hub';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { OPACITY, TOUCH_TARGET, touchSlop } from '@/theme/interaction';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTypeScale } from '@/theme/use-type-scale';

export const DemoLabel = ({ children }: { children: ReactNode }) => <Text style={styles.label}>{children}</Text>;

interface DemoInputProps extends TextInputProps {
  /** Of the amount that is typed. */
  currency?: string | null;
}

export function DemoInput({ editable = true, currency, style, ...input }: DemoInputProps) {
  // Follows the person's type scale up to `FONT_SIZE.lg` and stops there, so the largest settings
  // don't outgrow the field.
  const fontSize = Math.min(useTypeScale().sm, FONT_SIZE.lg);
  // The order of the spreads decides who wins. What `useAmount` returns replaces the caller's
  // props of the same name, and the caller's `style` comes last, over the read-only look. The hook
  // is called without a currency too, since hooks have to run on every render.
  return (
    <TextInput
      placeholderTextColor={demoHub.slate400}
      editable={editable}
      {...input}
      {...useAmount(currency, input)}
      style={[styles.input, { fontSize }, !editable && styles.readOnly, style]}
    />
  );
}

interface DemoControlRowProps {
  title: string;
  hint?: string;
  children: ReactNode;
}

/**
 * The words take all the width that the control leaves, which keeps the control at the right edge
 * and wraps long hints.
 */
export function DemoControlRow({ title, hint, children }: DemoControlRowProps) {
  return (
    <View style={styles.control}>
      <View style={styles.words}>
        <Text style={styles.title}>{title}</Text>
        {hint ? <Text style={styles.hint}>{hint}</Text> : null}
      </View>
      {children}
    </View>
  );
}

interface DemoToggleRowProps {
  title: string;
  hint?: string;
  value: boolean;
  onValueChange: (next: boolean) => void;
  disabled?: boolean;
}

/**
 * Height of the switch, from which the thumb follows: 24 - 6 = 18, which fills the track between
 * its paddings of 3. The track is 44 wide, so the thumb travels 44 - 6 - 18 = 20.
 */
const TRACK = 24;

/**
 * The thumb has no position of its own: `trackOn` aligns it to the far end. The track is lower
 * than a finger needs, so `touchSlop` is given its height to widen the area that reacts.
 */
export function DemoToggleRow({ title, hint, value, onValueChange, disabled = false }: DemoToggleRowProps) {
  return (
    <DemoControlRow title={title} hint={hint}>
      <Pressable
        role="switch"
        accessibilityLabel={title}
        accessibilityState={{ checked: value, disabled }}
        disabled={disabled}
        hitSlop={touchSlop(TRACK)}
        onPress={() => onValueChange(!value)}
        style={[styles.track, value && styles.trackOn, disabled && styles.disabled]}
      >
        <View style={styles.thumb} />
      </Pressable>
    </DemoControlRow>
  );
}

const styles = StyleSheet.create({
  label: { fontSize: 12, fontWeight: '600', color: demoHub.slate700, marginBottom: 6 },
  input: {
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderWidth: 1,
    borderColor: demoHub.slate300,
    borderRadius: demoHub.radiusXl,
    backgroundColor: demoHub.slate50,
    color: demoHub.slate800,
    fontFamily: FONT_WEIGHT.regular,
  },
  readOnly: { backgroundColor: demoHub.slate100, borderColor: demoHub.slate200, color: demoHub.slate500 },
  control: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  words: { flex: 1, gap: 2 },
  title: { fontSize: 12, fontWeight: '700', color: demoHub.slate800 },
  hint: { fontSize: 11, fontWeight: '400', color: demoHub.slate500 },
  track: { width: 44, height: TRACK, padding: 3, borderRadius: TRACK / 2, backgroundColor: demoHub.slate200 },
  trackOn: { alignItems: 'flex-end', backgroundColor: demoHub.brand600 },
  thumb: { width: TRACK - 6, height: TRACK - 6, borderRadius: TRACK / 2, backgroundColor: demoHub.white },
  disabled: { opacity: OPACITY.disabled },
});
