/*
 * Offers a password input that can be revealed and can judge its text while it is typed, and a
 * pair of such inputs for choosing a new password. The text belongs to the caller and comes back
 * through the change callbacks; the one thing kept here is whether a field is revealed.
 * `NewPasswordFields` lets the first field show the rule and has the second report only whether
 * the two match.
 */
import { useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { Text } from '@/components/base/Text';
import { type PasswordIdentity, validatePassword } from '@/lib/access/password-rules';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { TextField } from './TextField';

/**
 * Shown while the field is empty. It is plain text beside the real test in `validatePassword`, so
 * a change to one has to be carried into the other.
 */
const RULE = 'Use at least 7 characters. Not your name, phone, or a common password.';

export interface PasswordFieldProps {
  label?: string;
  value: string;
  onChangeText: (text: string) => void;
  identity?: PasswordIdentity;
  /**
   * Goes to the `TextField` as it is, apart from the rule's own verdict. That verdict is only
   * drawn and isn't reported through a prop, so a caller that needs it has to run the test itself.
   */
  error?: string;
  editable?: boolean;
  placeholder?: string;
  /**
   * Also picks `textContentType`, so iOS gets the same hint: "current-password" becomes
   * "password", and "new-password" becomes "newPassword".
   */
  autoComplete?: 'new-password' | 'current-password';
  containerStyle?: StyleProp<ViewStyle>;
  /** Shows the rule, and below it at every letter whether it is met. */
  showRule?: boolean;
}

export function PasswordField({
  label = 'Password',
  value,
  onChangeText,
  identity,
  error,
  editable = true,
  placeholder = 'Password',
  autoComplete = 'new-password',
  containerStyle,
  showRule = true,
}: PasswordFieldProps) {
  const colors = useThemeColor();
  // Each field has its own state, so revealing the password leaves the confirmation hidden.
  const [revealed, setRevealed] = useState(false);
  // An empty field isn't judged: null leads to the neutral rule text instead of a failure in red.
  // With text in it, the colour follows `ok`, and the words are the check's message or, if that is
  // empty, "Looks good."
  const check = value ? validatePassword(value, identity) : null;
  return (
    <View style={containerStyle}>
      <TextField
        label={label}
        value={value}
        onChangeText={onChangeText}
        editable={editable}
        placeholder={placeholder}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete={autoComplete}
        textContentType={autoComplete === 'current-password' ? 'password' : 'newPassword'}
        secureTextEntry={!revealed}
        error={error}
        trailing={
          <Pressable
            role="button"
            accessibilityLabel={revealed ? 'Hide password' : 'Show password'}
            hitSlop={8}
            onPress={() => setRevealed(!revealed)}
            style={styles.reveal}
          >
            <Icon name={revealed ? 'eye-off-outline' : 'eye-outline'} size={20} color={colors.neutral} />
          </Pressable>
        }
      />
      {showRule ? (
        <Text style={[styles.rule, { color: check && !check.ok ? colors.danger : colors.neutral }]}>
          {check ? check.message || 'Looks good.' : RULE}
        </Text>
      ) : null}
    </View>
  );
}

export interface NewPasswordFieldsProps {
  password: string;
  confirm: string;
  onPasswordChange: (text: string) => void;
  onConfirmChange: (text: string) => void;
  identity?: PasswordIdentity;
  editable?: boolean;
  passwordLabel?: string;
  confirmLabel?: string;
  containerStyle?: StyleProp<ViewStyle>;
}

export function NewPasswordFields({
  password,
  confirm,
  onPasswordChange,
  onConfirmChange,
  identity,
  editable = true,
  passwordLabel = 'Password',
  confirmLabel = 'Confirm password',
  containerStyle,
}: NewPasswordFieldsProps) {
  // The mismatch is worked out at each render, so editing either field updates it. An empty
  // confirmation shows no error, but "ab" against "abc" does, so the error stands while the second
  // text is still being typed. `identity` goes only to the first field, as the second doesn't show
  // the rule.
  return (
    <View style={containerStyle}>
      <PasswordField
        label={passwordLabel}
        value={password}
        onChangeText={onPasswordChange}
        identity={identity}
        editable={editable}
      />
      <PasswordField
        label={confirmLabel}
        value={confirm}
        onChangeText={onConfirmChange}
        editable={editable}
        showRule={false}
        error={confirm && confirm !== password ? 'passwords do not match' : undefined}
        containerStyle={styles.confirm}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  reveal: { width: 32, height: 32, marginLeft: 8, alignItems: 'center', justifyContent: 'center' },
  rule: { fontSize: FONT_SIZE.sm, fontWeight: '400', marginTop: 6 },
  confirm: { marginTop: 16 },
});
