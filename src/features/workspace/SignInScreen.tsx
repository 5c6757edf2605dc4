/*
 * Signs a person in with phone and passcode, either against the server or with the offline
 * passcode. Both buttons go through one helper that handles the busy flag and the error banner,
 * and each passes its own way of wording a failure. Nothing here navigates after success.
 */
import { useState } from 'react';
import { Banner, Button, FormScreenLayout, TextField } from '@/components/kit';
import { getLoginFailureDetails } from '@/services/api';
import { useAuthStore } from '@/stores/auth-store';

export function SignInScreen() {
  const [phone, setPhone] = useState('');
  const [passcode, setPasscode] = useState('');
  const [problem, setProblem] = useState<string | null>(null);
  const [isBusy, setIsBusy] = useState(false);

  // The explainer is awaited inside the catch, so the busy flag stays set until the message is
  // ready, and finally clears it after success and failure alike.
  const attempt = async (signIn: () => Promise<unknown>, explain: (error: unknown) => Promise<string>) => {
    setIsBusy(true);
    // Clears the last failure, so an old message doesn't stand beside a new attempt.
    setProblem(null);
    try {
      await signIn();
    } catch (error) {
      setProblem(await explain(error));
    } finally {
      setIsBusy(false);
    }
  };

  // getState() fetches the action at the moment of the press, without subscribing the screen to
  // the store.
  const online = () =>
    attempt(
      () => useAuthStore.getState().login(phone, passcode),
      async (error) => (await getLoginFailureDetails(error)).message,
    );
  const offline = () =>
    attempt(
      () => useAuthStore.getState().loginWithOfflinePasscode({ phone, passcode }),
      async (error) => (error instanceof Error ? error.message : 'Sign-in failed.'),
    );

  return (
    <FormScreenLayout title="Sign in" contentStyle={{ gap: 16 }} maxWidth={440}>
      <TextField label="Phone" value={phone} onChangeText={setPhone} inputMode="tel" autoComplete="tel" />
      <TextField
        label="Passcode"
        value={passcode}
        onChangeText={setPasscode}
        inputMode="numeric"
        secureTextEntry
        maxLength={6}
      />
      {problem ? <Banner tone="danger">{problem}</Banner> : null}
      <Button size="lg" title="Sign in" loading={isBusy} onPress={() => void online()} />
      <Button variant="ghost" title="Sign in without a network" disabled={isBusy} onPress={() => void offline()} />
    </FormScreenLayout>
  );
}
