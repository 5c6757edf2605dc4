import { type ReactNode, type Ref, useId, useState } from 'react';
import { type StyleProp, StyleSheet, type TextInputProps, type TextStyle, View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { TextInput } from '@/components/base/TextInput';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { FIELD_HEIGHT, fieldColors, focusHalo, OPACITY, touchSlop } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { useFieldFontSize } from '@/theme/use-type-scale';
import { useAmount } from './use-amount';

const CLEAR_GLYPH = 18;

export interface TextFieldProps extends Omit<TextInputProps, 'style'> {
  label?: string;
  /** Of the amount that is typed. */
  currency?: string | null;
  error?: string;
  /** Offers a control that empties the field through `onChangeText`. */
  clearable?: boolean;
  /** Placed before the input, inside the box. */
  leading?: ReactNode;
  /** Placed after the input, inside the box. */
  trailing?: ReactNode;
  containerStyle?: StyleProp<ViewStyle>;
  inputStyle?: StyleProp<TextStyle>;
  /** Reaches the input, so that a form can move the focus on. */
  ref?: Ref<TextInput>;
}

export function TextField({
  label,
  error,
  clearable = false,
  leading,
  trailing,
  containerStyle,
  inputStyle,
  currency,
  value,
  placeholder,
  onChangeText,
  editable = true,
  onFocus,
  onBlur,
  ...input
}: TextFieldProps) {
  const colors = useThemeColor();
  const [focused, setFocused] = useState(false);
  const errorId = useId();
  const fontSize = useFieldFontSize();
  const look = fieldColors(colors);
  const amount = useAmount(currency, { value, placeholder, onChangeText });
  const borderColor = error ? colors.danger : focused ? colors.primary : look.borderColor;
  return (
    <View style={containerStyle}>
      {label ? <Text style={[styles.label, { color: colors.neutralStrong }]}>{label}</Text> : null}
      <View style={[styles.box, look, { borderColor }, focused && focusHalo(colors), !editable && styles.readOnly]}>
        {leading}
        <TextInput
          accessibilityLabel={label}
          placeholderTextColor={colors.neutralSubtle}
          // Enter that does something leaves the person in the field, to mend what was refused. Any other closes a phone's
          // keyboard. Browsers don't know `submitBehavior`.
          blurOnSubmit={input.onSubmitEditing ? false : undefined}
          {...input}
          aria-invalid={Boolean(error)}
          aria-describedby={error ? errorId : undefined}
          {...amount}
          editable={editable}
          onFocus={(event) => {
            setFocused(true);
            onFocus?.(event);
          }}
          onBlur={(event) => {
            setFocused(false);
            onBlur?.(event);
          }}
          style={[styles.input, { color: colors.neutralStrong, fontSize }, inputStyle]}
        />
        {trailing}
        {clearable && value && editable ? (
          <Pressable
            role="button"
            accessibilityLabel="Clear"
            hitSlop={touchSlop(CLEAR_GLYPH)}
            onPress={() => onChangeText?.('')}
            style={styles.clear}
          >
            <Icon name="close-circle" size={CLEAR_GLYPH} color={colors.neutralSubtle} />
          </Pressable>
        ) : null}
      </View>
      {error ? (
        <Text nativeID={errorId} role="alert" style={[styles.error, { color: colors.danger }]}>
          {error}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  label: { fontSize: FONT_SIZE.md, fontWeight: '600', marginBottom: 8 },
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    width: '100%',
    minHeight: FIELD_HEIGHT,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  readOnly: { opacity: OPACITY.readOnly },
  // The box shows the focus; `minWidth` lets the input shrink beside a trailing element on narrow phones.
  input: {
    flex: 1,
    minWidth: 0,
    paddingVertical: 12,
    fontFamily: FONT_WEIGHT.regular,
    outlineWidth: 0,
  },
  clear: { marginLeft: 6 },
  error: { fontSize: FONT_SIZE.sm, fontWeight: '400', marginTop: 6 },
});
