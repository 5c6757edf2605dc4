import { useEffect, useEffectEvent } from 'react';
import { useServerData } from '@/components/data';
import { useLongReading } from '@/components/data/use-long-reading';
import { useWhenBackOnline } from '@/components/data/use-when-back-online';
import { isOnline } from '@/lib/network';
import { payoutSummaryFrom } from '@/lib/payouts/answers';
import { buildPayoutLedgerRows, collectPaymentsToRecords, type PayoutRange } from '@/lib/payouts/ledger';
import { triggerForegroundSync } from '@/services/local-write';
import { escrowHistoryService } from '@/services/payouts/escrow-history';
import { ESCROW_SALE_TABLES, readEscrowSales } from '@/services/payouts/escrow-sales';
import {
  getPayoutSummary,
  listCollectEscrow,
  reconcileEscrowPayoutBatches,
} from '@/services/sales/online-payments/escrow';

/** What only the server knows. Each part may be missing by itself. */
async function readFromServer(storeId: string, range: PayoutRange) {
  if (!(await isOnline())) return { state: 'offline' as const, collections: [], activity: null, summary: null };
  await reconcileEscrowPayoutBatches(storeId);
  const [collected, activity, summary] = await Promise.all([
    listCollectEscrow(storeId),
    escrowHistoryService.listActivity(storeId, range),
    getPayoutSummary(storeId),
  ]);
  const failed = [collected, activity, summary].find(({ success }) => !success);
  return {
    state: failed ? ('error' as const) : ('ready' as const),
    message: failed?.message,
    collections: collected.payments,
    activity: activity.success ? activity : null,
    summary: summary.summary ? payoutSummaryFrom(summary.summary) : null,
  };
}

/** Every payment of the outlet that went through the server, with what happened to it. */
export function usePayoutOverview(storeId: string, range: PayoutRange) {
  const key = JSON.stringify([storeId, range]);
  const sales = useLongReading(key, { tables: ESCROW_SALE_TABLES, calmMs: 80 }, (pace) =>
    readEscrowSales(storeId, range, pace),
  );
  const server = useServerData(key, () => readFromServer(storeId, range), ['sales']);
  useWhenBackOnline(server.data?.state === 'offline', server.retry);

  /** What was paid out elsewhere comes by sync, and the list follows. */
  async function refresh(): Promise<void> {
    await triggerForegroundSync('manual', { userRequested: false }).catch(() => {
      // Logged. The list shows what is here.
    });
    sales.retry();
    server.retry();
  }
  const refreshOnOpening = useEffectEvent(refresh);
  useEffect(() => {
    if (storeId) void refreshOnOpening();
  }, [storeId]);

  const rows = buildPayoutLedgerRows(sales.data ?? [], collectPaymentsToRecords(server.data?.collections ?? []));
  return { sales, server, rows, refresh };
}
