import { readPaymentAccount } from '@/services/receivables/debtors';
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
  const { data, ...payer } = useRefreshed(`${storeId}:${customerId}`, read, { isConfirming, failureText });
  return { account: data, ...payer };
}
