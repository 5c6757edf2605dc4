/*
 * Reads one cheque from local data by its id and shows it in a sheet, with the caller's children
 * beneath. The id alone controls it: null draws nothing, and going back or deleting the cheque
 * calls onClose, where the caller clears the id. The panel is keyed by the cheque's id, so
 * choosing another cheque mounts a fresh panel instead of carrying over the state of the last one.
 */
import type { ReactNode } from 'react';
import { Loaded, useLocalData } from '@/components/data';
import { Note } from '@/components/payments/Note';
import { StepSheet } from '@/components/payments/StepSheet';
import { CHEQUE_LIST_TABLES, getChequeListRow } from '@/services/receivables/cheques/list';
import { ChequeDetailPanel } from './ChequeDetailPanel';

interface ChequeSheetProps {
  /** Its ledger row. Null shows nothing. */
  chequeId: string | null;
  /** Leaves out cancelling and deleting. */
  onlyBankSteps?: boolean;
  onClose(): void;
  /** Stands under the cheque. */
  children?: ReactNode;
}

/** One cheque, over whichever screen names it. */
export function ChequeSheet({ chequeId, onlyBankSteps, onClose, children }: ChequeSheetProps) {
  // Stands above the null check because React needs the same hooks on each render.
  const read = useLocalData(chequeId, CHEQUE_LIST_TABLES, () => getChequeListRow(chequeId ?? ''));
  if (!chequeId) return null;
  return (
    <StepSheet title="Cheque" backTitle="Close" onBack={onClose}>
      <Loaded from={read} what="the cheque">
        {(cheque) =>
          cheque ? (
            <ChequeDetailPanel key={cheque.id} cheque={cheque} onlyBankSteps={onlyBankSteps} onDeleted={onClose} />
          ) : (
            <Note>Cheque not found</Note>
          )
        }
      </Loaded>
      {children}
    </StepSheet>
  );
}
