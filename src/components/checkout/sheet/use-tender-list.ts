import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { getCashOnlyMethods, type PaymentMethodOption, TENDER_CATALOGUE, type TenderId } from '@/lib/sales/tenders';
import { getPaymentMethods, getPaystackConfig } from '@/services/sales/online-payments';
import { buildOfflineMethods } from '@/services/sales/tenders/offline-methods';
import { resolveStoreLedgerChequeEnabled, resolveStorePosPaymentMethods } from '@/services/settings/pos-payment-policy';

function withTenders(list: readonly PaymentMethodOption[], ids: readonly TenderId[]): PaymentMethodOption[] {
  const missing = ids.filter((id) => !list.some((listed) => listed.id === id));
  return [...list, ...missing.map((id) => TENDER_CATALOGUE[id])];
}

async function readTenders(storeId: string, chequeCheckoutEnabled: boolean | undefined) {
  const [offline, policy, chequesAllowed] = await Promise.all([
    buildOfflineMethods(storeId),
    resolveStorePosPaymentMethods(storeId),
    chequeCheckoutEnabled ?? resolveStoreLedgerChequeEnabled(storeId),
  ]);
  // By name: the digit keys follow this order.
  const online = policy.filter((id) => TENDER_CATALOGUE[id].requiresOnline).toSorted();
  return {
    chequesAllowed,
    list: withTenders(offline, [...online, 'on_account', ...(chequesAllowed ? (['cheque'] as const) : [])]),
  };
}

/** The outlet's tenders as the device knows them; the server's list, which has no cheques, comes only when asked for. */
export function useTenderList(storeId: string, chequeCheckoutEnabled: boolean | undefined) {
  const key = storeId ? `${storeId}:${chequeCheckoutEnabled}` : null;
  const local = useLocalData(key, ['store_settings'], () => readTenders(storeId, chequeCheckoutEnabled));
  const [online, setOnline] = useState<PaymentMethodOption[] | 'asked' | null>(null);

  /** Gives what went wrong, if anything. */
  async function loadOnline(): Promise<string | null> {
    if (online) return null;
    setOnline('asked');
    try {
      const [methods, config] = await Promise.all([getPaymentMethods(false, { storeId }), getPaystackConfig()]);
      setOnline(withTenders(methods, ['on_account']));
      return config ? null : 'Unable to load payment configuration. Please try again.';
    } catch (error) {
      console.error('Error loading payment methods:', error);
      return 'Failed to load payment methods. Please try again.';
    }
  }

  return {
    list: Array.isArray(online) ? online : (local.data?.list ?? getCashOnlyMethods()),
    isKnown: key === null || local.status !== 'loading',
    chequesAllowed: local.data?.chequesAllowed ?? chequeCheckoutEnabled ?? false,
    loadOnline,
  };
}
