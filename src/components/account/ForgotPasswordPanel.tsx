/*
 * Resets a forgotten password in three steps: request a code, verify it, set the new password. The
 * current step picks the texts from one table and the action from another, and submit runs that
 * action. An action returns a message when it refuses the input and null when it is done, while
 * failed calls throw and are turned into a message by submit. The token from the second step is
 * kept in state for the third.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Banner, Button, NewPasswordFields, TextField } from '@/components/kit';
import { digitsOnlyPasscode } from '@/lib/access/passcode-rules';
import { validatePassword } from '@/lib/access/password-rules';
import { ApiError } from '@/lib/api/api-error';
import { authService } from '@/services/access/auth';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

export const STORE_PASSWORD_HINT = "Use a password you don't use anywhere else, including on Vesk shopping.";

type Step = 'request' | 'code' | 'password';

/**
 * The fallback is what the person reads when a step fails with something other than an ApiError.
 */
const STEPS: Readonly<Record<Step, { subtitle: string; button: string; fallback: string }>> = {
  request: {
    subtitle: 'We will send a 6-digit code by SMS or email.',
    button: 'Send code',
    fallback: 'Could not send a reset code.',
  },
  code: { subtitle: 'Enter the 6-digit code.', button: 'Verify code', fallback: 'That code was not accepted.' },
  password: {
    subtitle: 'Choose a new password.',
    button: 'Save password',
    fallback: 'Could not reset the password.',
  },
};

interface ForgotPasswordPanelProps {
  /**
   * Phone and email may both be given. Both go along with each call, but the phone decides the
   * channel, and it alone is used when the password is checked.
   */
  phone?: string;
  email?: string;
  onCancel: () => void;
  onComplete: () => void;
}

/** A code proves that the person has the account's phone or address, and then a new password is set. */
export function ForgotPasswordPanel({ phone, email, onCancel, onComplete }: ForgotPasswordPanelProps) {
  const colors = useThemeColor();
  const [step, setStep] = useState<Step>('request');
  const [code, setCode] = useState('');
  const [verificationToken, setVerificationToken] = useState('');
  const [password, setPassword] = useState('');
  const [repeated, setRepeated] = useState('');
  const [notice, setNotice] = useState<string | null>(null);
  const [problem, setProblem] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);
  // The same pair goes into all three calls, so the code and the token are used for the account
  // they were requested for.
  const identity = { phone, email };
  const { subtitle, button, fallback } = STEPS[step];

  const actions: Record<Step, () => Promise<string | null>> = {
    async request() {
      // Email is used only when there is no phone. With both, or with a phone alone, the code goes
      // by SMS.
      const channel = email && !phone ? 'email' : 'sms';
      const answer = await authService.requestPasswordReset({ ...identity, channel });
      setNotice(answer?.message ?? 'If this account is registered, we sent a password reset code.');
      setStep('code');
      return null;
    },
    async code() {
      // A code of five digits, such as 12345, stops here without a call to the server.
      if (code.length !== 6) return 'Enter the 6-digit code.';
      const answer = await authService.verifyPasswordReset({ ...identity, code });
      setVerificationToken(answer?.verification_token ?? '');
      // The notice speaks of the code that was sent. Left in place, it would still stand above the
      // password fields.
      setNotice(null);
      setStep('password');
      return null;
    },
    async password() {
      // Checked before the repeat is compared, so a password that breaks the rules is reported
      // first, even when the two also differ.
      const check = validatePassword(password, { phone });
      if (!check.ok) return check.message;
      if (repeated !== password) return 'passwords do not match';
      await authService.resetPassword({ ...identity, verificationToken, newPassword: password });
      // Called only after the server has taken the new password. The panel doesn't go away by
      // itself: the caller has to take it down.
      onComplete();
      return null;
    },
  };

  const submit = async () => {
    // Enter in the code field gets here as well as the button, so a press during a running step is
    // ignored.
    if (isBusy) return;
    setIsBusy(true);
    setProblem(null);
    try {
      setProblem(await actions[step]());
    } catch (error) {
      // Only the message of an ApiError is shown as it is. The fallback belongs to the step that
      // was submitted, because it was read in the same render.
      setProblem(error instanceof ApiError ? error.message : fallback);
    } finally {
      setIsBusy(false);
    }
  };

  return (
    <View style={styles.panel}>
      <Text style={[styles.subtitle, { color: colors.neutral }]}>{subtitle}</Text>
      {notice ? <Banner>{notice}</Banner> : null}
      {step === 'code' ? (
        <TextField
          autoFocus
          label="Code"
          value={code}
          onChangeText={(text) => setCode(digitsOnlyPasscode(text))}
          inputMode="numeric"
          autoComplete="one-time-code"
          onSubmitEditing={() => void submit()}
        />
      ) : null}
      {step === 'password' ? (
        <>
          <Text style={[styles.hint, { color: colors.neutral }]}>{STORE_PASSWORD_HINT}</Text>
          <NewPasswordFields
            password={password}
            confirm={repeated}
            onPasswordChange={setPassword}
            onConfirmChange={setRepeated}
            identity={{ phone }}
          />
        </>
      ) : null}
      {problem ? <Banner tone="danger">{problem}</Banner> : null}
      <Button fullWidth size="lg" title={button} loading={isBusy} onPress={() => void submit()} />
      <Button fullWidth variant="ghost" title="Back" disabled={isBusy} onPress={onCancel} />
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { gap: 16 },
  subtitle: { fontSize: FONT_SIZE.md, fontWeight: '400', lineHeight: 22 },
  hint: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
});
