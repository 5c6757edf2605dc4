/*
 * Offers a row that opens a sheet for typing a device code, and trades that code for the sales the
 * device had not sent. The sheet hands the store's id and the code to `becomeEarlierDevice` and
 * reports the count it returns in a toast. Success closes the sheet; a failure stays under the
 * field, with the code still there to correct.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet, TextField } from '@/components/kit';
import { LinkItem } from '@/components/kit/Links';
import { Hint } from '@/components/kit/Words';
import { showSuccessToast } from '@/components/overlays/toast';
import { formatCount } from '@/lib/text/count';
import { messageOr } from '@/lib/values/error-message';
import { becomeEarlierDevice } from '@/services/device/earlier-device';

/** The way back to what a device hadn't sent when its data was cleared. */
export function DeviceCodeItem({ storeId }: { storeId: string }) {
  const [isOpen, setIsOpen] = useState(false);
  const close = () => setIsOpen(false);
  return (
    <>
      <LinkItem
        icon="key-outline"
        title="Enter a device code"
        subtitle="Brings back unsent sales after this device was cleared"
        onPress={() => setIsOpen(true)}
      />
      {isOpen ? <CodeSheet storeId={storeId} onClose={close} /> : null}
    </>
  );
}

/**
 * Mounted only while open, so each opening starts without an old code or an old problem.
 */
function CodeSheet({ storeId, onClose }: { storeId: string; onClose: () => void }) {
  const [code, setCode] = useState('');
  // While this is true the field is locked, the button shows it is loading, and the sheet ignores
  // requests to close, so the outcome still has a place to appear.
  const [isBusy, setIsBusy] = useState(false);
  const [problem, setProblem] = useState<string>();

  async function submit() {
    // Enter in the field gets here without passing the button, so the blank and busy checks are
    // needed here as well as on the button.
    if (!code.trim() || isBusy) return;
    setIsBusy(true);
    // Takes away the last failure, so it doesn't stand beside a new attempt.
    setProblem(undefined);
    try {
      const count = await becomeEarlierDevice(storeId, code);
      // A count of zero is a success too: the code was accepted, but there was nothing to bring
      // back.
      showSuccessToast(
        count > 0 ? `Brought back and now being sent: ${formatCount(count)}` : 'Nothing unsent was kept for you',
      );
      onClose();
    } catch (error) {
      setProblem(messageOr(error, 'The code could not be used. Try again.'));
    } finally {
      // Runs after a failure as well; without it the sheet could be neither closed nor tried
      // again.
      setIsBusy(false);
    }
  }

  return (
    <Sheet visible scroll title="Enter a device code" onClose={() => isBusy || onClose()}>
      <View style={styles.body}>
        <Hint variant="md">
          Was this browser’s data cleared, or the app installed anew? The owner finds a code for it under Devices.
        </Hint>
        <TextField
          autoFocus
          label="Code"
          autoCapitalize="characters"
          autoCorrect={false}
          autoComplete="off"
          maxLength={20}
          value={code}
          onChangeText={setCode}
          editable={!isBusy}
          error={problem}
          onSubmitEditing={() => void submit()}
        />
        <Button
          title="Bring back unsent sales"
          disabled={!code.trim()}
          loading={isBusy}
          onPress={() => void submit()}
        />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ body: { gap: 12 } });
