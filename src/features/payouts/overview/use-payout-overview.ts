import { useEffect, useEffectEvent } from 'react';
import { useServerData } from '@/components/data';
import { useLongReading } from '@/components/data/use-long-reading';
import { payoutSummaryFrom } from '@/lib/payouts/answers';
import { buildPayoutLedgerRows, collectPaymentsToRecords, type PayoutRange } from '@/lib/payouts/ledger';
import { triggerForegroundSync } from '@/services/local-write';
import { ESCROW_SALE_TABLES, readEscrowSales } from '@/services/payouts/escrow-sales';
import { readOlderSalesNotice } from '@/services/reports/older-sales';
import {
  getPayoutSummary,
  listCollectEscrow,
  reconcileEscrowPayoutBatches,
} from '@/services/sales/online-payments/escrow';
import { loadStoreTimezone } from '@/services/settings/store-timezone';
import { readPayoutActivity, requireConnection } from '../activity/read-activity';

/** What is open at this moment, whatever the period. One of the two may be missing. */
async function readOpenMoney(storeId: string) {
  await requireConnection();
  const [collected, summary] = await Promise.all([listCollectEscrow(storeId), getPayoutSummary(storeId)]);
  const failed = [collected, summary].find(({ success }) => !success);
  if (!collected.success && !summary.success) throw new Error(failed?.message);
  return {
    failure: failed ? (failed.message ?? SOME_MISSING) : null,
    collections: collected.success ? collected.payments : null,
    summary: summary.summary ? payoutSummaryFrom(summary.summary) : null,
  };
}

const SOME_MISSING = 'Some of this could not be loaded.';

/** What was read before the line went stays on the list. */
function missingText(isOffline: boolean, hasCollections: boolean): string | null {
  if (hasCollections) return isOffline ? 'What was paid out since isn’t listed.' : null;
  return isOffline ? 'Collections and what was paid out since aren’t listed.' : 'Collections aren’t listed.';
}

/** Every payment of the outlet that went through the server, with what happened to it. */
export function usePayoutOverview(storeId: string, range: PayoutRange) {
  const key = JSON.stringify([storeId, range]);
  const sales = useLongReading(key, { tables: ESCROW_SALE_TABLES, calmMs: 80 }, async (pace) => ({
    records: await readEscrowSales(storeId, range, pace),
    olderSales: await readOlderSalesNotice(storeId, range.start, await loadStoreTimezone(storeId)),
  }));
  const activity = useServerData(`payout-activity:${key}`, () => readPayoutActivity(storeId, range), ['sales']);
  const open = useServerData<Awaited<ReturnType<typeof readOpenMoney>>>(
    `payout-money:${storeId}`,
    async (_signal, later) => {
      // What was sent may have arrived since. Nobody waits for that check.
      reconcileEscrowPayoutBatches(storeId)
        .then(() => readOpenMoney(storeId))
        .then((news) => {
          later(news);
          activity.retry();
        })
        .catch((error) => console.warn('[Payouts] The batches could not be checked', error));
      return readOpenMoney(storeId);
    },
    ['sales'],
    ({ summary }) => summary?.payout_number.status === 'pending',
  );
  const readings = [open, activity];
  const isOffline = readings.some(({ status }) => status === 'offline');
  const failure = open.error ?? activity.error;
  const server = {
    state: isOffline ? ('offline' as const) : failure || open.data?.failure ? ('error' as const) : ('ready' as const),
    message: failure ? failure.message || SOME_MISSING : (open.data?.failure ?? undefined),
    /** What the list lacks, and a file of it. */
    missing: missingText(isOffline, Boolean(open.data?.collections)),
    activity: activity.data ?? null,
    summary: open.data?.summary ?? null,
  };

  /** What was paid out elsewhere comes by sync, and the list follows. */
  async function refresh(): Promise<void> {
    await triggerForegroundSync('manual', { userRequested: false }).catch(() => {
      // Logged. The list shows what is here.
    });
    sales.retry();
    open.retry();
    activity.retry();
  }
  const refreshOnOpening = useEffectEvent(refresh);
  useEffect(() => {
    if (storeId) void refreshOnOpening();
  }, [storeId]);

  const rows = buildPayoutLedgerRows(sales.data?.records ?? [], collectPaymentsToRecords(open.data?.collections ?? []));
  return { sales, server, rows, refresh };
}
