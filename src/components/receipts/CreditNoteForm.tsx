/*
 * Lets a person with the right to update settings take an amount off a stamped invoice. The form
 * starts as a link and opens into an amount and an optional reason; `submit` checks these and
 * sends them through `useAttempt` with a key kept for the sale. Success clears and closes the form
 * and calls `onIssued`, while a refusal leaves it open with what was typed.
 */
import { useRef, useState } from 'react';
import { StyleSheet } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Text } from '@/components/base/Text';
import { type KeptKey, useAttempt } from '@/components/data/use-attempt';
import { Button, Card, TextField } from '@/components/kit';
import { showAlert } from '@/components/overlays/alerts';
import { usePlace } from '@/components/place';
import { dollarsToCents, formatCurrency, unformatMoney } from '@/lib/money';
import type { ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { createFiscalCreditNote, fiscalApiError } from '@/services/printing/fiscal';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';

function showRefusal(error: unknown): void {
  // One code gets advice of its own, because the person has to take another route. Any other
  // refusal shows the message taken from the error.
  const { code, message } = fiscalApiError(error);
  if (code !== 'VOID_WHOLE_SALE_FORBIDDEN') showAlert('Credit note failed', message);
  else {
    const advice = 'A credit note cannot cover the whole invoice. Use the existing POS return flow for goods back.';
    showAlert('Use a goods-back return', advice);
  }
}

/** By sale: a note whose answer got lost isn't issued twice because the receipt was closed in between. */
const keptKeys = new Map<string, KeptKey>();

/**
 * Returns the same object for a sale each time, creating it empty at first. It has to be the same
 * one, since a key written into a copy would be gone when the form is mounted again. The map lives
 * in memory only, so it doesn't survive a restart.
 */
function keptKeyOf(saleId: string): KeptKey {
  const kept = keptKeys.get(saleId) ?? { current: null };
  keptKeys.set(saleId, kept);
  return kept;
}

/** Lowers the amount of a stamped invoice. How much of it is left only the fiscal service knows. */
export function CreditNoteForm({ sale, onIssued }: { sale: ReceiptTransaction; onIssued: () => void }) {
  const colors = useThemeColor();
  const { can, guard } = usePermission();
  const { currencyCode } = usePlace();
  const [isOpen, setIsOpen] = useState(false);
  const [amount, setAmount] = useState('');
  const [reason, setReason] = useState('');
  const attempt = useAttempt(keptKeyOf(sale.id));
  const [isSubmitting, setIsSubmitting] = useState(false);
  // A second tap can come before the button is drawn as switched off.
  const isUnderWay = useRef(false);

  // Reports the cents that the attempt resolved with, not the text still standing in the field.
  const accepted = (amountCents: number) => {
    const issued = formatCurrency(amountCents, currencyCode);
    showAlert('Credit note', `Amount adjustment submitted for EVAT stamping. ${issued} comes off the invoice.`);
    setIsOpen(false);
    setAmount('');
    setReason('');
    onIssued();
  };
  const submit = async () => {
    // The permission is asked again at the press, as it may have changed since the form was drawn.
    if (isUnderWay.current || !guard('settings', 'update')) return;
    const amountCents = dollarsToCents(Number(unformatMoney(amount)));
    // The first test stops NaN and infinity, the second zero and negative amounts. There is no
    // upper limit here: what remains of the invoice isn't known in the app.
    if (!Number.isFinite(amountCents) || amountCents <= 0) {
      showAlert('Amount', 'Enter a credit amount less than the remaining invoice.');
      return;
    }
    // The ref changes at once and blocks the next tap; the state only changes the look, and does
    // so at the next render.
    isUnderWay.current = true;
    setIsSubmitting(true);
    // A reason of nothing but spaces is sent as undefined.
    const note = { storeId: sale.store_id, saleId: sale.id, amountCents, reason: reason.trim() || undefined };
    // The second handler takes the rejection, so the await goes on and the two resets below run
    // after a refusal as well.
    await attempt((key) => createFiscalCreditNote(note, key)).then(accepted, showRefusal);
    isUnderWay.current = false;
    setIsSubmitting(false);
  };

  // Has to stay below the hooks, which must run in the same order at every render.
  if (!can('settings', 'update')) return null;
  if (!isOpen) {
    return (
      <Button variant="ghost" accessibilityLabel="Issue credit note" onPress={() => setIsOpen(true)}>
        <Text style={[styles.link, { color: colors.primary }]}>Issue credit note</Text>
      </Button>
    );
  }
  return (
    <Card style={styles.form}>
      <Text style={[styles.note, { color: colors.neutral }]}>
        Amount adjustment on the stamped invoice. This does not void the whole sale.
      </Text>
      <TextField
        autoFocus
        placeholder="Amount"
        accessibilityLabel="Amount"
        keyboardType="decimal-pad"
        value={amount}
        onChangeText={setAmount}
      />
      <TextField placeholder="Reason (optional)" accessibilityLabel="Reason" value={reason} onChangeText={setReason} />
      <Button
        variant="outline"
        title={isSubmitting ? 'Submitting…' : 'Submit credit note'}
        disabled={isSubmitting}
        onPress={submit}
      />
    </Card>
  );
}

const styles = StyleSheet.create({
  form: { gap: 12 },
  link: { fontSize: FONT_SIZE.sm, fontWeight: '600' },
  note: { fontSize: FONT_SIZE.sm, fontWeight: '400', lineHeight: 20 },
});
