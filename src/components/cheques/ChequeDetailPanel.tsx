import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Banner, Button, StatusBadge } from '@/components/kit';
import { confirm } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { Note } from '@/components/payments/Note';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { useWorkWithError } from '@/components/payments/use-work-with-error';
import { ChequeSourceReceiptHost } from '@/components/receipts/ChequeSourceReceiptHost';
import { type ChequeSourceReceiptRequest, chequeSourceReceiptLabel } from '@/lib/receipts/source-receipt';
import { chequeBounceKey, chequePhotoUrl } from '@/lib/receivables/cheque-details';
import {
  type ChequeAction,
  type ChequeListRow,
  chequeListStatusLabel,
  chequeTrailingTone,
  formatChequeActionLabel,
  isChequeOpen,
} from '@/lib/receivables/cheque-list';
import { updateChequeStatus } from '@/services/receivables';
import { getChequeListRow } from '@/services/receivables/cheques/list';
import { useThemeColor } from '@/theme/theme-store';
import { ChequeClearAllocationModal } from './ChequeClearAllocationModal';
import { CancelChequeSheet, ChequeDetailEditor, DeleteChequeSheet } from './ChequeCorrections';
import { ChequeFacts } from './ChequeFacts';
import { ChequeImageModal } from './ChequeImageModal';
import { useChequeRights } from './use-cheque-rights';

const DONE_TEXTS = {
  deposited: 'Cheque marked deposited. Due is unchanged.',
  bounced: 'Cheque bounced',
  represent: 'Cheque re-presented',
};

type Dialog = 'clear' | 'cancel' | 'delete' | 'edit' | 'receipt' | 'photo';

interface ChequeDetailPanelProps {
  cheque: ChequeListRow;
  /** Leaves out cancelling and deleting. */
  onlyBankSteps?: boolean;
  onOpenCustomer?(): void;
  onDeleted(): void;
}

const receiptOf = ({ id, transactionId, customerId, recordedByName }: ChequeListRow): ChequeSourceReceiptRequest =>
  transactionId
    ? { kind: 'sale', saleId: transactionId }
    : { kind: 'collection', creditTransactionId: id, customerId, recordedByName };

/** A cheque with everything that the viewer may do with it. Give it the cheque's id as its key. */
export function ChequeDetailPanel({ cheque, onlyBankSteps, onOpenCustomer, onDeleted }: ChequeDetailPanelProps) {
  const { id, storeId, customerId, status, amountCents } = cheque;
  const colors = useThemeColor();
  const { currencyCode, money } = useOutletMoney();
  const rights = useChequeRights(cheque);
  const { attempt, isBusy, error } = useWorkWithError();
  const [dialog, setDialog] = useState<Dialog | null>(null);

  const mayBounce = () =>
    confirm('Bounce this cheque?', `Its ${money(amountCents)} won't come. The customer's Due does not change.`, {
      confirmText: 'Bounce cheque',
      destructive: true,
    });

  const take = (step: ChequeAction) =>
    attempt(async () => {
      if (step === 'bounced' && !(await mayBounce())) return;
      const latest = await getChequeListRow(id);
      if (!latest || !rights.stepsFor(latest.status).includes(step)) {
        throw new Error('This action is no longer available. Check the cheque status and your permissions.');
      }
      if (step === 'cleared') return setDialog('clear');
      await updateChequeStatus(id, step, rights.actor(), {
        storeId,
        customerId,
        bounceKey: chequeBounceKey(cheque.chequeDetails),
      });
      showSuccessToast(DONE_TEXTS[step]);
    }, 'Could not update cheque');

  const steps = rights.stepsFor(status);
  const receipt = receiptOf(cheque);
  const photoUrl = chequePhotoUrl(cheque.chequeDetails);
  const opened = { cheque, rights, onClose: () => setDialog(null) };
  const more = (title: string, onPress: () => void, disabled = false) => (
    <Button
      variant="outline"
      size="sm"
      title={title}
      disabled={disabled || isBusy}
      onPress={onPress}
      style={styles.grown}
    />
  );
  return (
    <View style={styles.panel}>
      <View>
        <View style={styles.head}>
          <AppText variant="xl" weight="bold" style={[styles.amount, { color: colors.neutralStrong }]}>
            {money(amountCents)}
          </AppText>
          <View>
            <StatusBadge label={chequeListStatusLabel(status)} tone={chequeTrailingTone(status)} />
          </View>
        </View>
        <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
          {cheque.customerName}
        </AppText>
        <Note>{isChequeOpen(status) ? 'Due reduces when cleared.' : status === 'bounced' && 'It paid nothing.'}</Note>
      </View>
      {steps.length > 0 ? (
        <View style={styles.buttons}>
          {steps.map((step) => (
            <Button
              key={step}
              title={formatChequeActionLabel(step)}
              variant={step === 'bounced' ? 'caution' : 'primary'}
              disabled={isBusy}
              onPress={() => take(step)}
              style={styles.grown}
            />
          ))}
        </View>
      ) : null}
      {error ? <Banner tone="danger">{error}</Banner> : null}
      <ChequeFacts cheque={cheque} />
      <View style={styles.buttons}>
        {more(chequeSourceReceiptLabel(receipt.kind), () => setDialog('receipt'))}
        {onOpenCustomer ? more('Open customer', onOpenCustomer) : null}
        {photoUrl ? more('View cheque image', () => setDialog('photo')) : null}
        {more('Edit details', () => setDialog('edit'), rights.editRefusal !== null)}
        {rights.mayCancel && !onlyBankSteps ? more('Cancel cheque', () => setDialog('cancel')) : null}
        {rights.mayDelete && !onlyBankSteps ? more('Delete cancelled cheque', () => setDialog('delete')) : null}
      </View>
      <Note>{rights.editRefusal}</Note>

      {dialog === 'clear' ? <ChequeClearAllocationModal {...opened} /> : null}
      {dialog === 'edit' ? <ChequeDetailEditor {...opened} /> : null}
      {dialog === 'cancel' ? <CancelChequeSheet {...opened} /> : null}
      {dialog === 'delete' ? <DeleteChequeSheet {...opened} onDeleted={onDeleted} /> : null}
      <ChequeImageModal url={dialog === 'photo' ? photoUrl : null} onClose={opened.onClose} />
      <ChequeSourceReceiptHost
        request={dialog === 'receipt' ? receipt : null}
        currencyCode={currencyCode}
        onClose={opened.onClose}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  panel: { gap: 16 },
  head: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 12,
  },
  amount: { fontVariant: ['tabular-nums'] },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  grown: { flexGrow: 1 },
});
