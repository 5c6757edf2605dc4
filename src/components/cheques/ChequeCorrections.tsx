import { useState } from 'react';
import { TextField } from '@/components/kit';
import { showSuccessToast } from '@/components/overlays/toast';
import { ChequeFields } from '@/components/payments/ChequeFields';
import { Note } from '@/components/payments/Note';
import { StepSheet } from '@/components/payments/StepSheet';
import { useChequeBanks } from '@/components/payments/use-cheque-banks';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { useWorkWithError } from '@/components/payments/use-work-with-error';
import { groupedFieldAmount } from '@/lib/money';
import { type ChequeEntry, parseCollectAmountCents } from '@/lib/payments/collect-input';
import { chequeDetailInputOf } from '@/lib/receivables/cheque-edit';
import type { ChequeListRow } from '@/lib/receivables/cheque-list';
import { changesSince } from '@/lib/values/changes';
import { wordOf } from '@/lib/values/words';
import { cancelReceivedCheque, deleteCancelledCheque, updateChequeDetails } from '@/services/receivables';
import type { ChequeRights } from './use-cheque-rights';

export interface ChequeDialogProps {
  cheque: ChequeListRow;
  rights: ChequeRights;
  onClose(): void;
}

export function CancelChequeSheet({ cheque, rights, onClose }: ChequeDialogProps) {
  const [reason, setReason] = useState('');
  const { attempt, isBusy, error } = useWorkWithError();
  const cancel = () =>
    attempt(async () => {
      await cancelReceivedCheque(cheque.id, { ...rights.actor(), reason });
      showSuccessToast('Cheque cancelled');
      onClose();
    }, 'Could not cancel cheque');
  return (
    <StepSheet
      title="Cancel this cheque?"
      action={{ title: 'Cancel cheque', variant: 'danger', disabled: !reason.trim(), onPress: cancel }}
      isBusy={isBusy}
      error={error}
      onBack={onClose}
    >
      <Note>
        Only a cheque that has not been deposited can be cancelled. This only closes the cheque record: no money,
        balance, or amount owed changes. Give a reason. Who cancelled it, when, and why is kept.
      </Note>
      <TextField
        autoFocus
        multiline
        accessibilityLabel="Reason"
        placeholder="Reason (required)"
        value={reason}
        onChangeText={setReason}
      />
    </StepSheet>
  );
}

export function DeleteChequeSheet({ cheque, rights, onClose, onDeleted }: ChequeDialogProps & { onDeleted(): void }) {
  const [typed, setTyped] = useState('');
  const { attempt, isBusy, error } = useWorkWithError();
  const remove = () =>
    attempt(async () => {
      await deleteCancelledCheque(cheque.id, rights.actor());
      showSuccessToast('Cancelled cheque deleted');
      onDeleted();
    }, 'Could not delete cheque');
  return (
    <StepSheet
      title="Delete cancelled cheque"
      action={{ title: 'Delete permanently', variant: 'danger', disabled: wordOf(typed) !== 'delete', onPress: remove }}
      isBusy={isBusy}
      error={error}
      onBack={onClose}
    >
      <Note>Type DELETE to remove this row from lists. Audit metadata is kept.</Note>
      <TextField
        autoFocus
        autoCapitalize="characters"
        autoCorrect={false}
        accessibilityLabel="Type DELETE"
        placeholder="DELETE"
        value={typed}
        onChangeText={setTyped}
      />
    </StepSheet>
  );
}

export function ChequeDetailEditor({ cheque, rights, onClose }: ChequeDialogProps) {
  const [opened] = useState(() => chequeDetailInputOf(cheque.chequeDetails, cheque.amountCents));
  const { currencyCode } = useOutletMoney();
  const listed = useChequeBanks();
  const [typed, setTyped] = useState<Partial<ChequeEntry>>({});
  const { attempt, isBusy, error, setError } = useWorkWithError();

  const { bankCode, amountCents, ...texts } = opened;
  const bank = listed.find(({ code }) => wordOf(code) === wordOf(bankCode));
  const banks = bank || !bankCode ? listed : [...listed, { code: bankCode, name: bankCode }];
  const values: ChequeEntry = {
    ...texts,
    amountText: groupedFieldAmount(amountCents, currencyCode),
    bankCode: bank?.code ?? bankCode,
    photoUrl: null,
    ...typed,
  };
  const save = () =>
    attempt(async () => {
      const { amountText, chequeNumber, chequeDate, dueDate } = values;
      const entry = { chequeNumber, chequeDate, dueDate, bankCode: typed.bankCode ?? bankCode };
      const changes = changesSince(opened, { ...entry, amountCents: parseCollectAmountCents(amountText) ?? 0 });
      await updateChequeDetails(cheque.id, changes, rights.actor());
      showSuccessToast('Cheque updated');
      onClose();
    }, 'Could not update cheque');
  return (
    <StepSheet
      title="Edit cheque details"
      action={{ title: 'Save', onPress: save }}
      isBusy={isBusy}
      error={error}
      onBack={onClose}
    >
      <ChequeFields
        showPhoto={false}
        values={values}
        banks={banks}
        disabled={isBusy}
        onChange={(changes) => {
          setTyped({ ...typed, ...changes });
          setError(null);
        }}
      />
    </StepSheet>
  );
}
