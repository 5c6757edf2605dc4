/*
 * Reads a customer's debt lines from local data and turns the undelivered part into a note.
 */
import { useLocalData } from '@/components/data';
import { undeliveredNote } from '@/lib/receivables/debt-lines';
import { listCustomerDebtLines } from '@/services/receivables/debt-lines';
import { PAYMENT_WRITE_TABLES } from '@/services/receivables/payments';
import { Note } from './Note';
import { useOutletMoney } from './use-outlet-money';

/** Below a customer's due: what of it is for orders that they haven't got yet. */
export function UndeliveredGoods({ customerId, dueCents }: { customerId: string; dueCents: number }) {
  const { storeId, money } = useOutletMoney();
  // With nothing due the key is null. The outlet is part of it, so the same customer at another
  // outlet has a key of their own.
  const key = dueCents > 0 ? `${storeId}:${customerId}` : null;
  const debts = useLocalData(key, PAYMENT_WRITE_TABLES, () => listCustomerDebtLines(storeId, customerId)).data;
  return <Note>{debts && undeliveredNote(debts.undeliveredCents, dueCents, money)}</Note>;
}
