import { View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '@/components/kit';
import { PASSCODE_LENGTH } from '@/lib/passcode-rules';
import { PinEntry } from './PinEntry';
import { StepHeading } from './StepHeading';
import type { SignInFlow } from './sign-in-flow';

export function PasscodeStep({ flow, isCovered }: { flow: SignInFlow; isCovered: boolean }) {
  const { phone, passcode, passcodeError, isSigningIn } = useStore(flow.store);
  const signIn = () => void flow.signIn();
  return (
    <View>
      <StepHeading title="Enter your passcode" subtitle={phone} onBack={isSigningIn ? undefined : flow.changePhone} />
      <PinEntry
        length={passcode.length}
        error={passcodeError}
        isBusy={isSigningIn}
        isCovered={isCovered}
        onDigit={flow.typeDigit}
        onDelete={flow.deleteDigit}
        onEnter={() => {
          if (passcode.length === PASSCODE_LENGTH) signIn();
        }}
      >
        {/* The last digit signs in by itself; this is for the next attempt after a network failure. */}
        {passcode.length === PASSCODE_LENGTH ? <Button title="Sign in" onPress={signIn} /> : null}
      </PinEntry>
    </View>
  );
}
