import { useLocalData } from '@/components/data';
import { awaitingChequeNote, paidLaterNote } from '@/lib/receivables/debt-lines';
import { listDebtsBesideCheques } from '@/services/receivables/debt-lines';
import { PAYMENT_WRITE_TABLES } from '@/services/receivables/payments';
import { Note } from './Note';
import { useOutletMoney } from './use-outlet-money';

/** Below a customer's due: what of it is for unfinished orders, for goods that never came, and what a cheque is to pay. */
export function UnfinishedOrders({ customerId, dueCents }: { customerId: string; dueCents: number }) {
  const { storeId, money } = useOutletMoney();
  const key = dueCents > 0 ? `${storeId}:${customerId}` : null;
  const debts = useLocalData(key, PAYMENT_WRITE_TABLES, () => listDebtsBesideCheques(storeId, customerId)).data;
  return (
    <>
      <Note>{debts && paidLaterNote(debts, dueCents, money)}</Note>
      <Note>{debts && awaitingChequeNote(debts.awaiting, dueCents, money)}</Note>
    </>
  );
}
