/*
 * Reads a customer's purchases and account entries on the device, merges in refunds from the
 * server and builds the statement from both. The refund request waits for the local read, because
 * it is made with the ids of the purchases found there. Up to two statements come out of the same
 * sources: one over the whole history, which feeds the headline figures, and one for the chosen
 * days. The chosen period is state held here and changed through setPeriod, so choosing days
 * leaves the headline figures alone.
 */
import { useState } from 'react';
import { usePermission } from '@/components/access/use-permission';
import { useLocalData, useServerData } from '@/components/data';
import { useBusinessToday } from '@/components/dates/use-business-today';
import { customerPurchaseHeaderStats } from '@/lib/customers/purchases';
import { isWalkInCustomer } from '@/lib/customers/walk-in';
import {
  ALL_HISTORY,
  buildCustomerStatement,
  statementDatePreset,
  statementTimeZone,
} from '@/lib/receivables/statement';
import type { CustomerPage } from '@/services/customers/page';
import { fetchStatementRefunds, withServerRefunds } from '@/services/receivables/statement';
import { readOlderSalesNotice } from '@/services/reports/older-sales';
import { CUSTOMER_HISTORY_TABLES, loadCustomerHistory } from '@/services/sales/records/customer-history';
import type { ChosenPeriod } from '../statement/PeriodPicker';

/** Who buys at the counter without a name has no account, and as many purchases as the outlet has sales. */
export const hasAccountHistory = ({ mode, customer }: CustomerPage) => mode === 'normal' && !isWalkInCustomer(customer);

/** Purchases and statement, from the device at once; the server's refunds complete them. */
export function useAccountHistory(page: CustomerPage, storeId: string, userId: string, currency: string) {
  const { timeZone } = page;
  const { can, loading } = usePermission();
  const of = { storeId, customerId: page.customer.id, cashierId: can('sales', 'read_all') ? null : userId };
  // The key spells out store, customer and cashier, so a change in one of them gives another key.
  // It stays null while permissions load, because cashierId is not settled until then.
  const key = hasAccountHistory(page) && !loading ? JSON.stringify(of) : null;
  const local = useLocalData(key, CUSTOMER_HISTORY_TABLES, async () => ({
    ...(await loadCustomerHistory(of)),
    olderSales: await readOlderSalesNotice(storeId, page.customer.created_at, timeZone),
  }));
  const saleIds = local.data?.purchases.map(({ id }) => id);
  // An empty purchase list still counts as read, since [] is truthy, so refunds are asked for even
  // then.
  const refunds = useServerData(saleIds ? key : null, (signal) => fetchStatementRefunds(of, saleIds ?? [], signal));
  const [chosen, setPeriod] = useState<ChosenPeriod>(ALL_HISTORY);
  // The page may stand open overnight.
  const today = useBusinessToday(statementTimeZone(timeZone));
  // A preset's days are worked out again from today on each render and override the stored ones.
  // Typed dates have no preset and stay fixed.
  const period = chosen.preset ? { ...chosen, ...statementDatePreset(chosen.preset, today) } : chosen;

  const sources = local.data && withServerRefunds(local.data.sources, refunds.data ?? []);
  const whole = sources && buildCustomerStatement(sources, { currency, timeZone });
  // Compared by identity: while the period is the ALL_HISTORY object itself, the whole statement
  // is reused instead of being built a second time.
  const statement =
    sources && period !== ALL_HISTORY ? buildCustomerStatement(sources, { ...period, currency, timeZone }) : whole;
  const failure = local.error ?? (refunds.status === 'failed' ? refunds.error : null);
  return {
    purchases: local.data?.purchases,
    /** Said when this till lacks some of them. */
    olderSales: local.data?.olderSales,
    statement,
    period,
    setPeriod,
    figures: whole && {
      ...customerPurchaseHeaderStats(local.data?.purchases ?? [], whole),
      paymentsCents: whole.paymentsCents,
      partialSales: whole.restricted,
    },
    error: failure && (failure.message || 'Could not load the complete statement. Please retry.'),
    retry() {
      local.retry();
      refunds.retry();
    },
  };
}

export type AccountHistory = ReturnType<typeof useAccountHistory>;
