/*
 * Takes the passcode for the phone number chosen before. Digits, errors and progress live in the
 * flow, so this step only draws them and passes input back. A passcode that was reset goes through
 * the same setter as a typed one.
 */
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { ForgotPasscode } from '@/components/account/ForgotPasscode';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { Button } from '@/components/kit';
import { PASSCODE_LENGTH } from '@/lib/access/passcode-rules';
import { StepHeading } from './StepHeading';
import type { SignInFlow } from './sign-in-flow';

export function PasscodeStep({ flow, isCovered }: { flow: SignInFlow; isCovered: boolean }) {
  const { phone, passcode, passcodeError, isSigningIn, isServerSlow } = useStore(flow.store);
  const signIn = () => void flow.signIn();
  // Only a passcode of full length can be submitted; until then both the submit handler and the
  // button are withheld.
  const isWhole = passcode.length === PASSCODE_LENGTH;
  // During a sign-in the heading has no way back and the reset is disabled, so the phone can't
  // change under a running request. A slow server adds a button to stop waiting for it.
  return (
    <View>
      <StepHeading title="Enter your passcode" subtitle={phone} onBack={isSigningIn ? undefined : flow.changePhone} />
      <PasscodeEntry
        digits={passcode}
        error={passcodeError}
        isBusy={isSigningIn}
        isCovered={isCovered}
        onChange={flow.setPasscode}
        onSubmit={isWhole ? signIn : undefined}
        // The last digit signs in by itself; this is for the next attempt after a network failure.
        hint={isWhole ? <Button title="Sign in" onPress={signIn} /> : null}
        whileBusy={isServerSlow ? <Button title="Try Offline" onPress={flow.stopWaitingForServer} /> : null}
      />
      <View style={styles.links}>
        <ForgotPasscode phone={phone} disabled={isSigningIn} onReset={flow.setPasscode} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ links: { marginTop: 12, alignItems: 'center' } });
