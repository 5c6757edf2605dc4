/*
 * Shows what is still owed on a cash-on-delivery order and takes the tender for collecting it. A
 * quote from `useCodCollectQuote` drives everything: the amount, whether a delivery fee is in
 * play, and whether an obstacle replaces the choices and the collect button. Collecting passes the
 * tender, the quoted amount and the fee answer to the caller, then reads the quote again.
 */
import { useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '@/components/base/Text';
import { Button, FilterChip, Sheet } from '@/components/kit';
import { DeliveryFeeTaken } from '@/components/payments/DeliveryFeeTaken';
import { type CodCollectedTender, DOOR_TENDERS } from '@/lib/orders/cod-tender';
import {
  COD_CHEQUE_WAITING_PAYMENT_MESSAGE,
  COD_COLLECT_FULL_MESSAGE,
  COD_KEEPS_SOME_MESSAGE,
  deliveryFeeText,
  NO_PROMPT_MESSAGE,
} from '@/lib/sales/cod';
import { TENDERS } from '@/lib/sales/tenders';
import { useThemeColor } from '@/theme/theme-store';
import { type QuoteSource, useCodCollectQuote } from './use-cod-collect-quote';
import { useFulfilmentMode } from './use-fulfilment-mode';

export interface CodOverrideReasonModalProps extends QuoteSource {
  visible: boolean;
  /** Stands there while there is no quote. */
  owedLabel: string;
  formatCents?: (cents: number) => string;
  /**
   * Only an explicit false forbids collecting; left out, it counts as allowed.
   */
  canCollect?: boolean;
  nothingOwedMessage?: string;
  onCancel(): void;
  /** Tells the person of its own failure. */
  onCollect(method: CodCollectedTender, owedCents: number | null, isFeeTaken: boolean): unknown;
}

/** Asks for the money of a cash-on-delivery order, without which it can't be delivered. Each opening begins anew. */
export function CodOverrideReasonModal(props: CodOverrideReasonModalProps) {
  // The dialog holds the chosen tender and fee answer, so unmounting it clears them. The key does
  // the same when another sale comes while it is open.
  return props.visible ? <CollectDialog key={props.saleId} {...props} /> : null;
}

function CollectDialog(props: CodOverrideReasonModalProps) {
  const { busy, owedLabel, formatCents, nothingOwedMessage = 'Nothing left to collect on this order.' } = props;
  const colors = useThemeColor();
  const { mode } = useFulfilmentMode();
  const [method, setMethod] = useState<CodCollectedTender>('cash');
  // Null until somebody answers; until then the answer follows the tender.
  const [feeChoice, setFeeChoice] = useState<boolean | null>(null);
  // A ref, since a second tap can come before React has drawn the first one's effect. The quote
  // hook is given it too.
  const tappedRef = useRef(false);
  const { checking, quote, note, reread } = useCodCollectQuote({ ...props, tappedRef });

  const hasFee = quote !== null && quote.deliveryFeeCents > 0;
  // With a fee of 500 and no answer yet, cash gives true and mobile money false. Once answered,
  // the answer holds for whichever tender is picked. Without a fee it is false.
  const isFeeTaken = hasFee && (feeChoice ?? method === 'cash');
  // Without a quote this is false, so an unknown balance isn't shown as paid.
  const isPaid = quote?.deliveryRemainingCents === 0;
  // With 5000 remaining, 0 owed and 5000 pending, there is nothing to take at the door until the
  // pending money is settled. Paid is ruled out first, as it has a message of its own.
  const waitsOnCheque = !isPaid && quote?.owedCents === 0 && quote.pendingCents > 0;
  // The first reason that applies is shown: paid, then waiting on a cheque, then the missing
  // permission. It is false when nothing stands in the way.
  const obstacle = isPaid
    ? nothingOwedMessage
    : waitsOnCheque
      ? COD_CHEQUE_WAITING_PAYMENT_MESSAGE
      : props.canCollect === false && 'You need permission to take payment.';

  async function collect() {
    if (busy || checking || tappedRef.current) return;
    tappedRef.current = true;
    // `allSettled` turns a rejected collection into a normal result, so the flag is still released
    // and the balance read again. Without a quote the amount goes out as null, not as zero.
    await Promise.allSettled([props.onCollect(method, quote?.owedCents ?? null, isFeeTaken)]);
    tappedRef.current = false;
    await reread();
  }

  const said = [styles.said, { color: colors.neutral }];
  // While busy, closing the sheet is ignored just as Cancel is disabled, so the dialog can't be
  // dismissed in the middle of a payment.
  return (
    <Sheet visible title="Not fully paid" onClose={() => busy || props.onCancel()}>
      <View style={styles.body}>
        <Text style={said}>{COD_COLLECT_FULL_MESSAGE}</Text>
        {isPaid || waitsOnCheque ? null : <Text style={said}>{COD_KEEPS_SOME_MESSAGE}</Text>}
        <View style={styles.figure}>
          {checking ? <Text style={said}>Checking the latest balance…</Text> : null}
          {checking || waitsOnCheque ? null : (
            <Text style={[styles.amount, { color: colors.neutralStrong }]}>
              {quote && formatCents ? formatCents(quote.owedCents) : owedLabel}
            </Text>
          )}
        </View>
        {!checking && note ? <Text style={said}>{note}</Text> : null}
        {hasFee && formatCents ? (
          <Text style={said}>
            {`${deliveryFeeText(formatCents, quote.deliveryFeeCents, quote.owedCents)}${
              obstacle && mode === 'assignment' ? ' Mark it collected in the delivery schedule.' : ''
            }`}
          </Text>
        ) : null}
        {obstacle ? (
          <Text style={said}>{obstacle}</Text>
        ) : (
          <View style={styles.row}>
            {DOOR_TENDERS.map((id) => (
              <FilterChip
                key={id}
                label={TENDERS[id].names.order}
                selected={id === method}
                disabled={busy}
                onPress={() => setMethod(id)}
              />
            ))}
          </View>
        )}
        {!obstacle && hasFee ? <DeliveryFeeTaken taken={isFeeTaken} disabled={busy} onChange={setFeeChoice} /> : null}
        {!obstacle && method === 'mobile_money' ? <Text style={said}>{NO_PROMPT_MESSAGE}</Text> : null}
        <View style={styles.row}>
          <Button title="Cancel" variant="secondary" disabled={busy} onPress={props.onCancel} />
          {obstacle ? null : (
            <Button title="Collect payment" loading={busy} disabled={checking} onPress={collect} style={styles.grow} />
          )}
        </View>
      </View>
    </Sheet>
  );
}

/**
 * The minimum height of `figure` keeps the rows below from jumping when the checking text gives
 * way to the amount.
 */
const styles = StyleSheet.create({
  body: { gap: 12 },
  said: { fontSize: 14, fontWeight: '400' },
  figure: { minHeight: 40, justifyContent: 'center' },
  amount: { fontSize: 28, fontWeight: '700', fontVariant: ['tabular-nums'] },
  row: { flexDirection: 'row', gap: 8 },
  grow: { flex: 1 },
});
