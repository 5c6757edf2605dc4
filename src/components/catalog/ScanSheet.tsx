/*
 * Opens the barcode camera in a sheet that closes itself after a code is read, or without one
 * through Cancel.
 */
import { View } from 'react-native';
import { Button, Sheet } from '@/components/kit';
import { BarcodeCamera } from './BarcodeCamera';
import { Hint, layout } from './parts';

export default function ScanSheet({ onScan, onClose }: { onScan(code: string): void; onClose(): void }) {
  // Hands the code over before closing, so the caller has it by the time the sheet goes.
  function take(code: string) {
    onScan(code);
    onClose();
  }
  return (
    <Sheet visible scroll title="Scan barcode" onClose={onClose}>
      <View style={layout.stack}>
        <BarcodeCamera onCode={take} otherwise="Or type the code into the field.">
          <Hint>Hold a barcode inside the frame.</Hint>
        </BarcodeCamera>
        <Button variant="secondary" title="Cancel" onPress={onClose} />
      </View>
    </Sheet>
  );
}
