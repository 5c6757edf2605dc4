/*
 * A text input with a caption, drawn in the workbench's styles. The text belongs to the caller,
 * who gets each change through `onChange` and has to send it back as `value`; the only state kept
 * here is whether the field has the focus, for its border and halo.
 */
import { type Ref, useState } from 'react';
import { View } from 'react-native';
import { Text } from '@/components/base/Text';
import { TextInput } from '@/components/base/TextInput';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { focusHalo } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useTypeScale } from '@/theme/use-type-scale';
import { useWorkbenchStyles } from './styles';
import { useIsWide } from './wide';

export interface WorkbenchFieldProps {
  /** What follows " · row " is spoken and not shown. */
  label: string;
  value: string;
  onChange: (text: string) => void;
  numeric?: boolean;
  disabled?: boolean;
  /**
   * Also makes `lines` count: a field of one line doesn't pass it on.
   */
  multiline?: boolean;
  /** How many lines of a long text show. */
  lines?: number;
  /**
   * Left out, a compact field shows a dash if it is numeric and its caption if not, because no
   * caption stands above it. Other fields then show nothing.
   */
  placeholder?: string;
  /** In a cell, under a heading. */
  compact?: boolean;
  inputRef?: Ref<TextInput>;
  /**
   * When it is given, submitting keeps the focus in the field; without it the platform's default
   * holds.
   */
  onSubmit?: () => void;
  onBlur?: () => void;
}

/**
 * 'Price · row 3' gives 'Price', and a label without the mark comes back whole.
 */
const captionOf = (label: string): string => label.split(' · row ')[0] ?? label;

export function WorkbenchField({
  label,
  value,
  onChange,
  numeric = false,
  disabled = false,
  multiline = false,
  lines,
  placeholder,
  compact = false,
  inputRef,
  onSubmit,
  onBlur,
}: WorkbenchFieldProps) {
  const colors = useThemeColor();
  const styles = useWorkbenchStyles();
  const isWide = useIsWide();
  // The system enlarges what is typed by itself.
  const enlarged = useTypeScale().md / FONT_SIZE.md;
  const [focused, setFocused] = useState(false);
  const caption = captionOf(label);
  return (
    <View style={[styles.flex, { gap: 4 }]}>
      {compact ? null : <Text style={styles.muted}>{caption}</Text>}
      <TextInput
        ref={inputRef}
        accessibilityLabel={label}
        value={value}
        onChangeText={onChange}
        editable={!disabled}
        multiline={multiline}
        numberOfLines={multiline ? lines : undefined}
        placeholder={placeholder ?? (compact ? (numeric ? '—' : caption) : undefined)}
        placeholderTextColor={colors.neutralSubtle}
        keyboardType={numeric ? 'decimal-pad' : 'default'}
        onSubmitEditing={onSubmit}
        blurOnSubmit={onSubmit ? false : undefined}
        onFocus={() => setFocused(true)}
        onBlur={() => {
          // The input has one blur handler, so the field's own mark is cleared here before the
          // caller hears of it.
          setFocused(false);
          onBlur?.();
        }}
        style={[
          styles.input,
          {
            fontFamily: FONT_WEIGHT.regular,
            fontSize: (isWide ? 14 : 16) * enlarged,
            minHeight: multiline ? 60 : isWide ? 36 : 44,
            textAlignVertical: multiline ? 'top' : 'center',
            outlineWidth: 0,
          },
          numeric && { fontVariant: ['tabular-nums'] },
          focused && { borderColor: colors.primary },
          focused && focusHalo(colors),
          disabled && { opacity: 0.65 },
        ]}
      />
    </View>
  );
}
