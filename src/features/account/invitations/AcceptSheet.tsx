/*
 * Asks for the passcode with which an invited person joins an outlet, or for leave to use the
 * sign-in one. The sheet keeps both answers in its own state and hands them over together through
 * `onAccept`; the parent does the joining, reports it back as `isBusy` and removes the sheet.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Sheet } from '@/components/kit';
import { CheckRow } from '@/components/kit/CheckRow';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint } from '@/components/kit/Words';
import { PinField } from '../PinField';
import type { Acceptance } from './answer-invitation';

interface AcceptSheetProps {
  outletName: string;
  isBusy: boolean;
  onAccept(answer: Acceptance): void;
  onClose(): void;
}

export function AcceptSheet({ outletName, isBusy, onAccept, onClose }: AcceptSheetProps) {
  const [passcode, setPasscode] = useState('');
  const [useDefaultPasscode, setUseDefaultPasscode] = useState(false);
  // Reached from the button and from the keyboard, so the busy check here keeps a second answer
  // from going out. Text typed before the box was ticked is still sent along with the flag.
  const submit = () => isBusy || onAccept({ passcode, useDefaultPasscode });
  return (
    <Sheet
      visible
      scroll
      title={`Join ${outletName}`}
      onClose={() => isBusy || onClose()}
      footer={<SheetActions title="Join" loading={isBusy} onPress={submit} onCancel={onClose} />}
    >
      <View style={styles.body}>
        <Hint>You open this store's tills with your 6-digit passcode. If you have none yet, choose one now.</Hint>
        <PinField
          label="Passcode"
          editable={!useDefaultPasscode}
          value={passcode}
          onChangeText={setPasscode}
          onSubmitEditing={submit}
          inputStyle={styles.digits}
        />
        <CheckRow label="Use the one I sign in with" checked={useDefaultPasscode} onChange={setUseDefaultPasscode} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
  digits: { textAlign: 'center', letterSpacing: 8 },
});
