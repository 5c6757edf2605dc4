import { useRef, useState } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';
import { Banner, TextField } from '@/components/kit';
import { SwitchRow } from '@/components/kit/SwitchRow';
import { Hint } from '@/components/kit/Words';
import { useCompactPaymentScreen } from '@/components/payments';
import { formatCheckoutCashPreview } from '@/lib/checkout/cash-sentence';
import { previewCash, previewWithChange, quickAmounts } from '@/lib/checkout/cash-tender';
import { amountText, cleanReceivedText, receivedCentsOf } from '@/lib/checkout/checkout-money';
import { paidLaterOf } from '@/lib/receivables/debt-lines';
import { useIsKeyboardOpen } from '@/platform/screen/keyboard-cover';
import { bringsUpKeyboard } from '@/platform/screen/keyboard-on-screen';
import { FONT_WEIGHT } from '@/theme/font-presets';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { StepNote } from '../sheet/ConfirmSteps';
import { StepFrame } from '../sheet/StepFrame';
import type { PaymentSheet } from '../sheet/use-payment-sheet';
import { ChangeFigure, ChangePanel, NoChangePanel } from './ChangePanel';
import { QuickAmounts } from './QuickAmounts';
import { useCashSale } from './use-cash-sale';

/** On a phone a scanner types its code and Enter into whatever has the focus. Nobody gives that much back. */
const MOST_CHANGE_CENTS = 1_000_000_000;

export function CashStep({ sheet }: { sheet: PaymentSheet }) {
  const colors = useThemeColor();
  const { sale, isProcessing } = sheet;
  // A keyboard on the screen would cover the quick amounts.
  const takesFocus = useCompactPaymentScreen().isTablet && !bringsUpKeyboard();
  const { cashSale, debts, isLoading, note } = useCashSale(sale, isProcessing);
  const { isNamed, formatMoney } = cashSale;
  const [text, setText] = useState('');
  const [keepChange, setKeepChange] = useState(false);
  const [wantsCheque, setWantsCheque] = useState(false);
  /** The amount of which the customer gets change, though they owe from before. */
  const [changeOf, setChangeOf] = useState<string | null>(null);
  const field = useRef<TextInput>(null);
  const isTyping = useIsKeyboardOpen();

  const received = receivedCentsOf(text);
  const counted = previewCash(cashSale, received, keepChange);
  const { cashDue } = counted;
  const givesChange = changeOf === text && received > cashDue;
  const preview = givesChange ? previewWithChange(cashSale, received) : counted;
  const { saleUnpaid } = preview;
  const hasChange = preview.change > 0 || preview.changeToCredit;
  const owesBesideChange = previewCash(cashSale, received).remainingDebt > 0;
  const paysOlderFirst = cashSale.olderDebts.length > 0 && !cashSale.isOrder;
  const isEntered = text !== '';
  const offersCheque = isEntered && preview.isPartialPayment && sale.chequesAllowed;
  const balanceByCheque = offersCheque && wantsCheque;
  const isTooMuch = (preview.changeToCredit ? preview.newCredit : preview.change) > MOST_CHANGE_CENTS;
  const isShort = isEntered && received < cashDue && (!isNamed || received === 0);
  const change = isEntered && !isTooMuch && hasChange && { preview, currency: sale.currency, owesBesideChange };
  const missing = isShort && `Need ${formatMoney(cashDue - received)} more`;
  const canConfirm = !isLoading && !isShort && !isTooMuch;

  function confirm() {
    if (!canConfirm) return;
    // The exact amount won't pay this sale: the cashier sees that before it is taken.
    if (!isEntered && paysOlderFirst) return setText(amountText(cashDue, sale.currency));
    sheet.take({ method: 'cash', cash: isEntered ? { ...preview, balanceByCheque } : previewCash(cashSale, cashDue) });
  }

  function actionTitle() {
    if (isLoading) return 'Checking balance…';
    if (!isEntered) return cashDue > 0 ? 'Exact cash' : 'Complete sale';
    if (balanceByCheque) return 'Enter cheque';
    return preview.isPartialPayment ? 'Take part payment' : 'Complete sale';
  }

  const later = paidLaterOf(debts);
  const sentence =
    isNamed &&
    formatCheckoutCashPreview({
      receivedCents: received,
      cashDueCents: cashDue,
      olderCents: preview.debtCleared,
      thisSaleCents: cashDue - saleUnpaid,
      changeCents: preview.changeToCredit ? preview.newCredit : preview.change,
      dueAfterCents: preview.remainingDebt,
      unfinishedCents: later.unfinishedCents + (cashSale.isOrder ? saleUnpaid : 0),
      unsuppliedCents: later.unsuppliedCents,
      chequeCents: balanceByCheque ? saleUnpaid : 0,
      hasOlderDebt: paysOlderFirst,
      keepChangeAsCredit: preview.changeToCredit,
      owesBesideChange,
      formatMoney,
    });

  return (
    <StepFrame
      sheet={sheet}
      title="Cash received"
      action={{ title: actionTitle(), onPress: confirm, disabled: !canConfirm }}
      result={
        isTyping ? (
          <>
            {change ? <ChangeFigure {...change} /> : null}
            {missing ? <Hint style={{ color: colors.danger }}>{missing}</Hint> : null}
          </>
        ) : null
      }
    >
      <TextField
        ref={field}
        accessibilityLabel="Amount received"
        autoFocus={takesFocus}
        clearable
        inputMode="decimal"
        autoComplete="off"
        placeholder={amountText(cashDue, sale.currency)}
        value={text}
        editable={!isProcessing}
        onChangeText={(typed) => setText(cleanReceivedText(typed, sale.currency))}
        onSubmitEditing={confirm}
        inputStyle={styles.amount}
      />
      {!isLoading && received > cashDue && !hasChange ? (
        <NoChangePanel
          goesToDebt={formatMoney(received - cashDue)}
          bill={formatMoney(cashDue)}
          disabled={isProcessing}
          onGiveChange={() => setChangeOf(text)}
        />
      ) : null}
      <QuickAmounts
        amounts={quickAmounts(cashSale, sale.currency)}
        chosenCents={isEntered ? received : null}
        disabled={isProcessing}
        formatMoney={formatMoney}
        onPick={(cents) => {
          setText(amountText(cents, sale.currency));
          if (takesFocus) field.current?.focus();
        }}
      />
      {change ? <ChangePanel {...change} onKeepChange={isNamed && !givesChange ? setKeepChange : undefined} /> : null}
      <View aria-live="polite" style={styles.notices}>
        {missing ? <Banner tone="danger">{missing}</Banner> : null}
        {isTooMuch ? <Banner tone="danger" title="That is far more than the sale. Check the amount." /> : null}
        {sentence ? <Banner tone={isEntered && saleUnpaid > 0 ? 'warning' : 'info'}>{sentence}</Banner> : null}
      </View>
      {offersCheque ? <SwitchRow label="Rest by cheque" value={wantsCheque} onChange={setWantsCheque} /> : null}
      {isEntered && saleUnpaid > 0 && preview.allocationNote ? <StepNote text={preview.allocationNote} /> : null}
      {note ? <StepNote text={note} /> : null}
    </StepFrame>
  );
}

const styles = StyleSheet.create({
  notices: { gap: 12 },
  amount: {
    fontSize: FONT_SIZE.xl,
    fontFamily: FONT_WEIGHT.semiBold,
    fontVariant: ['tabular-nums'],
    paddingVertical: 8,
  },
});
