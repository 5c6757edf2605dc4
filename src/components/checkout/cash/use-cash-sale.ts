import { useEffect, useEffectEvent, useState } from 'react';
import { useLocalData } from '@/components/data';
import type { CashSale, OlderDebt } from '@/lib/checkout/cash-tender';
import { formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import { type CheckoutSale, namedCustomerOf } from '@/lib/checkout/checkout-sale';
import { type CustomerDebtLine, paidLaterCentsOf } from '@/lib/receivables/debt-lines';
import { sumCents } from '@/lib/sales/cents';
import { customerService } from '@/services/customers';
import { listDebtsBesideCheques } from '@/services/receivables/debt-lines';
import { PAYMENT_WRITE_TABLES } from '@/services/receivables/payments';
import { refreshThenRead, sharedCheckoutPrePaymentRefresh } from '@/services/sync/pre-payment-refresh';

interface Account {
  olderDebts: OlderDebt[];
  laterCents?: number;
  /** All that is owed. */
  debts?: CustomerDebtLine[];
  balanceCents?: number;
}

export function cashSaleOf(sale: CheckoutSale, account?: Account): CashSale {
  return {
    chargeCents: sale.chargeCents,
    isNamed: namedCustomerOf(sale) !== null,
    isOrder: sale.fulfillmentMode === 'deliver_later',
    balanceCents: account?.balanceCents ?? sale.customer?.credit_balance_cents ?? 0,
    olderDebts: account?.olderDebts ?? [],
    laterCents: account?.laterCents,
    formatMoney: (cents) => formatCheckoutMoney(cents, sale.currency),
  };
}

async function readAccount(storeId: string, customerId: string): Promise<Account> {
  const [{ owed, awaiting }, customer] = await Promise.all([
    listDebtsBesideCheques(storeId, customerId),
    customerService.getCustomerById(customerId).catch(() => null),
  ]);
  const payableNow = owed.map((debt) => ({
    saleId: debt.saleId,
    remainingCents: debt.remainingCents - paidLaterCentsOf([debt]),
  }));
  return {
    olderDebts: payableNow.filter(({ remainingCents }) => remainingCents > 0),
    debts: [...owed, ...awaiting],
    laterCents: sumCents(awaiting, (debt) => debt.remainingCents) + paidLaterCentsOf(owed),
    balanceCents: customer?.credit_balance_cents ?? undefined,
  };
}

/** The sale with what its customer owes, as fresh as a short sync can make it. */
export function useCashSale(sale: CheckoutSale, isTakingPayment: boolean) {
  const storeId = sale.register.store_id;
  const customerId = namedCustomerOf(sale)?.id;
  const [read, setRead] = useState<{ customerId: string; account: Account } | null>(null);
  const [note, setNote] = useState<string | null>(null);
  const isBusy = useEffectEvent(() => isTakingPayment);

  useEffect(() => {
    setNote(null);
    if (!customerId) return;
    let isCancelled = false;
    const apply = (account: Account) => setRead({ customerId, account });
    refreshThenRead({
      refresh: () => sharedCheckoutPrePaymentRefresh(customerId),
      read: () => readAccount(storeId, customerId),
      apply,
      setNote,
      isCancelled: () => isCancelled,
      isBusy: () => isBusy(),
    }).catch((error) => {
      console.warn('[checkout] Older debts could not be read', error);
      if (!isCancelled) apply({ olderDebts: [] });
    });
    return () => {
      isCancelled = true;
    };
  }, [storeId, customerId]);

  const account = read && read.customerId === customerId ? read.account : undefined;
  // A colleague may take the customer's debts while the cash is being counted.
  const key = account && `${storeId}:${customerId}`;
  const latest = useLocalData(key ?? null, PAYMENT_WRITE_TABLES, () => readAccount(storeId, customerId ?? '')).data;
  useEffect(() => {
    if (latest && customerId && !isTakingPayment) setRead({ customerId, account: latest });
  }, [latest, customerId, isTakingPayment]);
  const isLoading = Boolean(customerId) && !account;
  return { cashSale: cashSaleOf(sale, account), debts: account?.debts ?? [], isLoading, note };
}
