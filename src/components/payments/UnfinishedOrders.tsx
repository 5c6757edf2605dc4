import { useLocalData } from '@/components/data';
import { awaitingChequeNote, paidLaterNote } from '@/lib/receivables/debt-lines';
import { listDebtsBesideCheques } from '@/services/receivables/debt-lines';
import { PAYMENT_WRITE_TABLES } from '@/services/receivables/payments';
import { Note } from './Note';
import { useOutletMoney } from './use-outlet-money';

/** What of a customer's due is for unfinished orders, for goods that never came, and what a cheque is to pay. */
export function useDueNotes(customerId: string, dueCents: number): string[] {
  const { storeId, money } = useOutletMoney();
  const key = dueCents > 0 ? `${storeId}:${customerId}` : null;
  const debts = useLocalData(key, PAYMENT_WRITE_TABLES, () => listDebtsBesideCheques(storeId, customerId)).data;
  if (!debts) return [];
  return [paidLaterNote(debts, dueCents, money), awaitingChequeNote(debts.awaiting, dueCents, money)].filter(Boolean);
}

/** The same below the due. */
export const UnfinishedOrders = (due: { customerId: string; dueCents: number }) =>
  useDueNotes(due.customerId, due.dueCents).map((note) => <Note key={note}>{note}</Note>);
