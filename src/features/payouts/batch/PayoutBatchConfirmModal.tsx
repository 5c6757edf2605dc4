/*
 * Draws the sheet of one payout flow in its three states: nothing without a preview, the
 * confirmation while there is no result, and the outcome afterwards. It keeps no state of its own;
 * the buttons call back into the flow, and the next render shows what came of it.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button, Sheet } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { FittedFigure } from '@/components/money/FittedFigure';
import { formatCurrency } from '@/lib/money';
import { payoutConfirmView } from '@/lib/payouts/batch-words';
import { useThemeColor } from '@/theme/theme-store';
import type { PayoutBatchFlow } from './use-payout-batch-flow';

interface PayoutBatchConfirmModalProps {
  flow: PayoutBatchFlow;
  currencyCode: string;
  /**
   * When left out, the outcome offers Done alone.
   */
  onViewActivity?(): void;
}

/** How much goes to which number, and after it was sent, what became of it. */
export function PayoutBatchConfirmModal({ flow, currencyCode, onViewActivity }: PayoutBatchConfirmModalProps) {
  const colors = useThemeColor();
  const { preview, result, isSubmitting } = flow;
  const close = () => {
    // Closing empties the flow, so it has to wait while a payout is being submitted. Otherwise the
    // outcome would arrive without a preview, and the sheet would stay hidden.
    if (!isSubmitting) flow.close();
  };
  // Comes before the check on `result`, so the flow must keep its preview for the outcome to be
  // shown at all.
  if (!preview) return null;
  if (result)
    return (
      <Sheet visible title={result.title} onClose={close}>
        <View style={styles.body}>
          <AppText role="status" style={{ color: colors.neutralStrong }}>
            {result.text}
          </AppText>
          <Button title="Done" onPress={close} />
          {onViewActivity ? (
            <Button
              title="View activity"
              variant="secondary"
              onPress={() => {
                // The flow is emptied before leaving, so the old outcome isn't left open behind
                // the activity.
                close();
                onViewActivity();
              }}
            />
          ) : null}
        </View>
      </Sheet>
    );

  const view = payoutConfirmView(preview, (cents) => formatCurrency(cents, currencyCode));
  const note = (text: string) => <Hint>{text}</Hint>;
  return (
    <Sheet visible title="Confirm payout" onClose={close}>
      <View style={styles.body}>
        <View>
          <FittedFigure text={view.amount} smallest={0.6} style={[styles.amount, { color: colors.neutralStrong }]} />
          {note(view.countLine)}
        </View>
        <View style={[styles.box, { borderColor: colors.surfaceBorder }]}>
          {note('Sending to')}
          <AppText weight="bold" style={{ color: colors.neutralStrong }}>
            {view.destinationName}
          </AppText>
          {view.destinationLine ? note(view.destinationLine) : null}
        </View>
        {view.remainingLine ? note(view.remainingLine) : null}
        {note('To change the payout number, cancel and update it in Control Centre.')}
        <Button title="Send payout" loading={isSubmitting} onPress={flow.confirmPayout} />
        <Button title="Cancel" variant="secondary" disabled={isSubmitting} onPress={close} />
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
  amount: { fontSize: 32, fontWeight: '700', fontVariant: ['tabular-nums'] },
  box: { gap: 2, padding: 12, borderWidth: 1, borderRadius: 12 },
});
