/*
 * Asks for the PIN after a password was accepted, or has a new one chosen and confirmed. The flow
 * object holds the digits, the error and the mode; this panel draws that state and sends each
 * change of the digits back to it.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { PasscodeEntry } from '@/components/account/PasscodeEntry';
import { Button } from '@/components/kit';
import { NEW_PASSCODE_RULE } from '@/lib/access/passcode-rules';
import { createPinFlow, type PinState } from './pin-flow';
import { StepHeading } from './StepHeading';

interface FinishWithPinPanelProps {
  token: string;
  password: string;
  /**
   * Passed into the flow with the token and the password; this panel never calls it itself.
   */
  onPinReady: (pin: string) => Promise<void>;
  onCancel: () => void;
}

/**
 * Keyed by every mode of the flow, so a mode added there doesn't compile until it has a heading
 * here.
 */
const HEADINGS: Readonly<Record<PinState['mode'], { title: string; subtitle: string }>> = {
  enter: { title: 'Enter your PIN', subtitle: 'Your password signed you in. Enter the PIN for this till.' },
  new: { title: 'Choose a PIN', subtitle: NEW_PASSCODE_RULE },
  confirm: { title: 'Confirm your PIN', subtitle: NEW_PASSCODE_RULE },
};

export function FinishWithPinPanel({ onCancel, ...options }: FinishWithPinPanelProps) {
  // Made on the first render only. A token or password that changes later doesn't reach this flow;
  // the panel has to be mounted anew for that.
  const [flow] = useState(() => createPinFlow(options));
  const { mode, digits, error, isBusy } = useStore(flow.store);
  return (
    <View>
      <StepHeading centred {...HEADINGS[mode]} />
      <PasscodeEntry digits={digits} error={error} isBusy={isBusy} onChange={(pin) => void flow.enter(pin)} />
      <View style={styles.links}>
        {mode === 'enter' ? (
          <Button variant="ghost" title="Set a new PIN" disabled={isBusy} onPress={flow.chooseNew} />
        ) : null}
        <Button variant="ghost" title="Back" disabled={isBusy} onPress={onCancel} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ links: { marginTop: 12, alignItems: 'center' } });
