import { showAlert } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { printFreshPaymentReceipt } from './print-account-receipt';
import { MayTakePayments } from './record/MayTakePayments';
import {
  RecordCustomerPaymentForm,
  type RecordCustomerPaymentFormProps,
  type RecordPaymentSaved,
} from './record/RecordCustomerPaymentForm';
import { MOMO_PAID_TEXT } from './record/WalletSheet';
import { useRunningVisitId } from './use-running-visit';

export type { RecordPaymentSaved };

const SAVED_TEXTS = {
  payment: 'Customer account updated',
  cheque: 'Cheque recorded — Due unchanged until a manager or owner clears it',
  mobile_money: MOMO_PAID_TEXT,
};

interface RecordCustomerPaymentProps extends Pick<RecordCustomerPaymentFormProps, 'customerName' | 'preferredTender'> {
  /** Null while nobody pays, and so between two payers. One who is merged into another goes on with what was typed. */
  customerId: string | null;
  /** The host goes elsewhere after the payment, so nothing more is asked. */
  leavesAfterwards?: boolean;
  onClose(): void;
  onSaved?(saved: RecordPaymentSaved): void;
}

/** Takes a payment onto a customer's account, says what it did, and offers its receipt. */
export function RecordCustomerPayment({
  customerId,
  leavesAfterwards,
  onClose,
  onSaved,
  ...form
}: RecordCustomerPaymentProps) {
  // Never the visit of an address or a page that was left open: that one may be long over.
  const visitId = useRunningVisitId(customerId);
  if (!customerId) return null;

  const finish = (saved: RecordPaymentSaved) => {
    const { type, creditTx, breakdownText, toHandOverText } = saved;
    const print = () => creditTx && void printFreshPaymentReceipt(customerId, { creditTx, breakdownText });
    onClose();
    onSaved?.(saved);
    if (saved.print) print();
    if (leavesAfterwards || (!toHandOverText && (saved.print || type === 'cheque')))
      return showSuccessToast(SAVED_TEXTS[type]);
    // It takes the place of the toast, which would cover its buttons on a phone.
    const text = [breakdownText ?? SAVED_TEXTS[type], toHandOverText].filter(Boolean).join('\n\n');
    showAlert('Payment recorded', text, [
      { text: 'Done', style: 'cancel' },
      ...(creditTx && !saved.print ? [{ text: 'Print receipt', onPress: print }] : []),
    ]);
  };
  return (
    <MayTakePayments onClose={onClose}>
      <RecordCustomerPaymentForm
        {...form}
        visitId={visitId}
        customerId={customerId}
        onCancel={onClose}
        onSaved={finish}
      />
    </MayTakePayments>
  );
}
