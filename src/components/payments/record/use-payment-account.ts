/*
 * Reads what a customer owes through `useRefreshed` and passes on its reread, error and retry,
 * holding back the balance note unless a cheque is being taken.
 */
import { readPaymentAccount } from '@/services/receivables/debtors';
import { BALANCE_UPDATED_NOTE } from '@/services/sync/pre-payment-refresh';
import { useOutletMoney } from '../use-outlet-money';
import { useRefreshed } from './use-refreshed';

export const debtsChangedText = (confirm: string): string =>
  `Debts changed since this preview — another payment or sync updated the account. Review the updated breakdown, then tap ${confirm} again.`;

export function usePaymentAccount(
  customerId: string,
  isConfirming: boolean,
  failureText: string,
  chequeClears = false,
) {
  const { storeId } = useOutletMoney();
  const read = () => readPaymentAccount(storeId, customerId, { chequeClears });
  // `chequeClears` isn't in the key: changing it alone starts no read, but `reread` and `retry`
  // use its latest value.
  const { data, ...payer } = useRefreshed(`${storeId}:${customerId}`, read, { isConfirming, failureText });
  // But for a cheque, nobody has named a sum yet that it could change.
  const note = payer.note === BALANCE_UPDATED_NOTE && !chequeClears ? null : payer.note;
  return { account: data, ...payer, note };
}
