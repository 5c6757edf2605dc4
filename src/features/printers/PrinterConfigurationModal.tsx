/*
 * Lets a person set the print scale of one printer in steps of 0.1. The value lives here as a
 * whole number of tenths and becomes a factor again only for display and on saving, so closing the
 * sheet drops an unsaved change.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { Heading, Hint, Label, layout, SheetHead } from '@/components/printing/parts';
import type { PrinterRecord } from '@/lib/printing/printer';

interface PrinterConfigurationProps {
  printer: PrinterRecord;
  onClose: () => void;
  onSave: (printerId: string, changes: { scaleFactor: number }) => void;
}

/** Counted in tenths, which add up exactly. */
const TENTHS = { least: 5, most: 20 };

export function PrinterConfigurationModal({ printer, onClose, onSave }: PrinterConfigurationProps) {
  // Read from the printer only on mount. A missing factor counts as 1, thus 10 tenths; a stored
  // 1.25 gives 12.5 and rounds to 13, shown as 1.3x.
  const [tenths, setTenths] = useState(Math.round((printer.scaleFactor ?? 1) * 10));
  // `onSave` returns nothing to wait for, so the sheet closes at once and a later failure has to
  // be reported elsewhere.
  const save = () => {
    onSave(printer.id, { scaleFactor: tenths / 10 });
    onClose();
  };
  return (
    <Sheet visible onClose={onClose} style={layout.stack}>
      <SheetHead title="Printer Settings" onClose={onClose} />
      <Label>Print Scaling</Label>
      <Hint>
        Adjust the vertical length of the receipt. Increase if lines are overlapping, decrease if too spaced out.
      </Hint>
      <View style={[layout.row, styles.stepper]}>
        <IconButton
          icon="remove-circle-outline"
          label="Decrease"
          onPress={() => setTenths(Math.max(TENTHS.least, tenths - 1))}
        />
        <Heading>{`${(tenths / 10).toFixed(1)}x`}</Heading>
        <IconButton
          icon="add-circle-outline"
          label="Increase"
          onPress={() => setTenths(Math.min(TENTHS.most, tenths + 1))}
        />
      </View>
      <Button title="Save Settings" onPress={save} />
    </Sheet>
  );
}

const styles = StyleSheet.create({ stepper: { alignSelf: 'center', justifyContent: 'space-between', minWidth: 180 } });
