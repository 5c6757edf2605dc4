/*
 * Shows the outcome of an undo and offers it as a printed or shared receipt. Both copies start
 * from the same title and head, and a failure of either ends in a toast that leaves the page as it
 * is.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { showPrintResultFeedback } from '@/components/documents/print-feedback';
import { Banner, Button, Card } from '@/components/kit';
import { showWarningToast } from '@/components/overlays/toast';
import { loadPrinterService } from '@/components/printing/use-printer';
import { formatStoreDateTime } from '@/lib/dates/store-instant';
import { textSlipLayout } from '@/lib/receipts/slip/text-slip';
import type { UndoResult } from '@/lib/sales/undo/preview';
import { messageOr } from '@/lib/values/error-message';
import { groupBy } from '@/lib/values/group-by';
import { shareText } from '@/platform/files/share-text';
import { useAuthStore } from '@/stores/auth-store';
import { Hint, Label, layout } from '../parts';

export function DoneStep({ view, saleLabel }: { view: UndoResult; saleLabel: string }) {
  const outlet = useAuthStore((state) => state.selectedStore);
  const timezone = useStoreTimezone(outlet?.id);
  const [isPrinting, setIsPrinting] = useState(false);
  // The initialiser runs once, when the page first shows. A plain new Date() would move on with
  // each render, and the printed and shared copies could carry different times.
  const [undoneAt] = useState(() => new Date());
  const head = [outlet?.name ?? '', saleLabel, formatStoreDateTime(undoneAt, timezone)];
  const title = view.receiptHeading;

  // Failing to load the printer service and failing to print reach the same handler. The busy
  // state ends in both cases, so printing can be tried again.
  const print = () => {
    setIsPrinting(true);
    void loadPrinterService()
      .then((service) => service.printLayout(textSlipLayout(title, head, view.receiptLines.slice(1))))
      .then(
        (result) => showPrintResultFeedback(result, 'toast'),
        (error) => showWarningToast(messageOr(error, 'Print failed')),
      )
      .finally(() => setIsPrinting(false));
  };
  // Sends all the receipt lines under the head, while printing leaves out the first one and passes
  // the title separately.
  const share = () =>
    shareText({ title, text: [...head, ...view.receiptLines].join('\n') }).catch((error) =>
      showWarningToast(messageOr(error, 'Could not share the receipt.')),
    );

  // The last receipt line serves as the success message. Steps with the same label are gathered
  // under one heading, their texts below each other.
  return (
    <>
      <Banner tone="success">{view.receiptLines.at(-1)}</Banner>
      <Card style={styles.receipt}>
        <Label strong>{title}</Label>
        {[...groupBy(view.timelineSteps, (step) => step.label)].map(([label, steps]) => (
          <View key={label}>
            <Hint>{label}</Hint>
            <Label>{steps.map(({ text }) => text).join('\n')}</Label>
          </View>
        ))}
      </Card>
      <View style={layout.wrap}>
        <Button variant="secondary" title="Print receipt" loading={isPrinting} onPress={print} style={styles.action} />
        <Button variant="secondary" title="Share receipt" onPress={share} style={styles.action} />
      </View>
    </>
  );
}

const styles = StyleSheet.create({ receipt: { gap: 12 }, action: { flexGrow: 1 } });
