import { useEffect, useEffectEvent, useState } from 'react';
import { messageOr } from '@/lib/values/error-message';
import { type PaymentAccount, readPaymentAccount } from '@/services/receivables/debtors';
import { BALANCE_UPDATED_NOTE, refreshThenRead } from '@/services/sync/pre-payment-refresh';
import { useOutletMoney } from '../use-outlet-money';

/**
 * The customer's account, after a short try to hear of what other tills have taken. It follows no later changes:
 * figures stand still while somebody confirms them.
 */
export function usePaymentAccount(
  customerId: string | null,
  isConfirming: boolean,
  failureText: string,
  chequeClears = false,
) {
  const { storeId } = useOutletMoney();
  const [account, setAccount] = useState<PaymentAccount | null>(null);
  const [note, setNote] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [tries, setTries] = useState(0);
  const isBusy = useEffectEvent(() => isConfirming);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each try reads anew
  useEffect(() => {
    if (!customerId) return;
    let isGone = false;
    setError(null);
    refreshThenRead({
      read: () => readPaymentAccount(storeId, customerId, { chequeClears }),
      apply: setAccount,
      setNote: (text) => setNote(text === BALANCE_UPDATED_NOTE ? null : text),
      isCancelled: () => isGone,
      isBusy: () => isBusy(),
    }).catch((failure: unknown) => isGone || setError(messageOr(failure, failureText)));
    return () => {
      isGone = true;
    };
  }, [storeId, customerId, failureText, chequeClears, tries]);

  return { account, setAccount, note, error, retry: () => setTries(tries + 1) };
}
