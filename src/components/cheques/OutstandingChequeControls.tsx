/*
 * Joins the notice of uncleared cheques to the sheet for one of them. Both share a single chosen
 * id: the notice's heading button picks the first cheque, a line picks its own, and closing the
 * sheet sets the id back to null. Buttons under the open cheque change the same id, so the user
 * can go from one to the next without closing the sheet.
 */
import { useState } from 'react';
import { Button } from '@/components/kit';
import { Note } from '@/components/payments/Note';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { chequeListStatusLabel, type PendingChequeItem } from '@/lib/receivables/cheque-list';
import { ChequeSheet } from './ChequeSheet';
import { PendingChequeNotice } from './PendingChequeNotice';

interface OutstandingChequeControlsProps {
  cheques: readonly PendingChequeItem[];
}

/** Moves a customer's uncleared cheques along without leaving the list of debts. */
export function OutstandingChequeControls({ cheques }: OutstandingChequeControlsProps) {
  const { money } = useOutletMoney();
  const [chequeId, setChequeId] = useState<string | null>(null);
  // With cheques a, b and c and b open, the sheet offers a and c. A lone open cheque leaves no
  // others, and the heading above the buttons goes too.
  const others = cheques.filter(({ id }) => id !== chequeId);
  return (
    <>
      <PendingChequeNotice
        cheques={cheques}
        onManageCheques={() => setChequeId(cheques[0]?.id ?? null)}
        onOpenCheque={setChequeId}
      />
      <ChequeSheet chequeId={chequeId} onlyBankSteps onClose={() => setChequeId(null)}>
        {others.length > 0 ? <Note>Choose another cheque</Note> : null}
        {others.map(({ id, chequeNumber, amountCents, status }) => (
          <Button
            key={id}
            fullWidth
            variant="outline"
            size="sm"
            title={`${chequeNumber ? `#${chequeNumber}` : 'Cheque'} · ${money(amountCents)} · ${chequeListStatusLabel(status)}`}
            onPress={() => setChequeId(id)}
          />
        ))}
      </ChequeSheet>
    </>
  );
}
