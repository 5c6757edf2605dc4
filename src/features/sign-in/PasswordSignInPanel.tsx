/*
 * Signs in with an email or phone and a password, then hands the server's answer to its parent.
 * The input is first turned into a login or a problem; only a login is sent. The parent decides
 * what comes next, and an error it throws is shown here like a failed request.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Banner, Button, PasswordField, TextField } from '@/components/kit';
import { ApiError } from '@/lib/api/api-error';
import { authService } from '@/services/access/auth';
import { type AccountIdentity, accountIdentityOf, passwordLoginOf } from './password-identity';
import { StepHeading } from './StepHeading';

interface PasswordSignInPanelProps {
  /** Whose password it has to be; otherwise the person says who they are. */
  lockedPhone?: string;
  /**
   * The answer is passed on unchecked, so the receiver has to test its shape. The password goes
   * along because the PIN step needs it.
   */
  onSignedIn: (answer: unknown, password: string) => void;
  /**
   * Gets what was typed so far, which may not identify an account yet.
   */
  onForgot: (identity: AccountIdentity) => void;
  onCancel: () => void;
}

export function PasswordSignInPanel({ lockedPhone, onSignedIn, onForgot, onCancel }: PasswordSignInPanelProps) {
  const [identifier, setIdentifier] = useState('');
  const [password, setPassword] = useState('');
  const [problem, setProblem] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);

  const submit = async () => {
    const login = passwordLoginOf({ identifier, password, lockedPhone });
    // Input that can't be sent stops here, before the panel turns busy and without a request.
    if ('problem' in login) return setProblem(login.problem);
    setIsBusy(true);
    setProblem(null);
    try {
      // The callback runs inside the try on purpose: outside it, an error thrown by the parent
      // would go unhandled and the person would see nothing. The fields are locked meanwhile, so
      // this password is the one that was sent.
      onSignedIn(await authService.loginWithPassword(login), password);
    } catch (error) {
      // The message of an ApiError is shown as it is; anything else, such as an error from
      // onSignedIn, becomes the general sentence.
      setProblem(error instanceof ApiError ? error.message : 'Could not sign in with that password.');
    } finally {
      // Runs after success and failure alike, so the form can be used again if the parent leaves
      // it in place.
      setIsBusy(false);
    }
  };

  return (
    <View style={styles.panel}>
      <StepHeading title="Email and password" subtitle="You will still enter your PIN before the till opens." />
      {lockedPhone ? null : (
        <TextField
          autoFocus
          label="Email or phone"
          placeholder="ama@example.com"
          value={identifier}
          onChangeText={setIdentifier}
          autoCapitalize="none"
          autoCorrect={false}
          autoComplete="username"
          editable={!isBusy}
        />
      )}
      <PasswordField
        value={password}
        onChangeText={setPassword}
        autoComplete="current-password"
        showRule={false}
        editable={!isBusy}
      />
      {problem ? <Banner tone="danger">{problem}</Banner> : null}
      <Button fullWidth size="lg" title="Continue" loading={isBusy} onPress={() => void submit()} />
      <View style={styles.links}>
        <Button variant="ghost" title="Forgot password?" onPress={() => onForgot(accountIdentityOf(identifier))} />
        <Button variant="ghost" title="Use phone and PIN" onPress={onCancel} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { gap: 20 },
  links: { alignItems: 'center', gap: 4 },
});
