/*
 * Draws a controlled search box: an icon, a text input and, while there is text, a button that
 * clears it. The text lives with the caller, so typing and clearing both go out through
 * onChangeText and come back as value. The only state kept here is focus, which colours the frame
 * and adds the halo.
 */
import { useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { TextInput } from '@/components/base/TextInput';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { focusHalo, TOUCH_TARGET, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { useTypeScale } from '@/theme/use-type-scale';

/**
 * Used for the clear icon and for its touchSlop, so the press area follows when the glyph is
 * resized.
 */
const CLEAR_GLYPH = 18;

export interface SearchFieldProps {
  value: string;
  onChangeText: (text: string) => void;
  /** Enter, or the keyboard's own search key. */
  onSubmit?: () => void;
  placeholder?: string;
  /** Spoken in place of the placeholder. */
  accessibilityLabel?: string;
  clearLabel?: string;
  /** "soft" is a tinted field without a frame. */
  appearance?: 'outlined' | 'soft';
  /**
   * Applied last, so it can override the box's own look, the focus halo included.
   */
  style?: StyleProp<ViewStyle>;
}

/**
 * The spoken label defaults to the placeholder, which must therefore be destructured before it.
 */
export function SearchField({
  value,
  onChangeText,
  onSubmit,
  placeholder = 'Search',
  accessibilityLabel = placeholder,
  clearLabel = 'Clear search',
  appearance = 'outlined',
  style,
}: SearchFieldProps) {
  const colors = useThemeColor();
  const [focused, setFocused] = useState(false);
  const fontSize = useTypeScale().md;
  const isSoft = appearance === 'soft';
  // Focus wins over the appearance. A soft field has a transparent border rather than none, so the
  // box keeps its size when focus colours the frame.
  const frame = focused ? colors.primary : isSoft ? 'transparent' : colors.surfaceBorder;
  // With onSubmit the field keeps its focus after Enter, because blurOnSubmit is false; without it
  // the platform's default holds. Clearing sends an empty string to onChangeText and doesn't
  // submit.
  return (
    <View
      style={[
        styles.box,
        { borderColor: frame, backgroundColor: isSoft ? colors.surfaceHighlight : colors.surface },
        focused && focusHalo(colors),
        style,
      ]}
    >
      <Icon name="search" size={18} color={colors.neutral} />
      <TextInput
        role="searchbox"
        accessibilityLabel={accessibilityLabel}
        inputMode="search"
        returnKeyType="search"
        autoCapitalize="none"
        autoCorrect={false}
        placeholder={placeholder}
        placeholderTextColor={colors.neutralSubtle}
        value={value}
        onChangeText={onChangeText}
        onSubmitEditing={onSubmit}
        blurOnSubmit={onSubmit ? false : undefined}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        style={[styles.input, { color: colors.neutralStrong, fontSize }]}
      />
      {value ? (
        <Pressable
          role="button"
          accessibilityLabel={clearLabel}
          hitSlop={touchSlop(CLEAR_GLYPH)}
          onPress={() => onChangeText('')}
        >
          <Icon name="close-circle" size={CLEAR_GLYPH} color={colors.neutralSubtle} />
        </Pressable>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: TOUCH_TARGET,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  input: {
    flex: 1,
    minWidth: 0,
    paddingVertical: 10,
    fontFamily: FONT_WEIGHT.regular,
    outlineWidth: 0,
  },
});
