import { useEffect, useEffectEvent, useState } from 'react';
import { PAYOUT_CLIENT_CHECK_SECONDS, payoutStatusCountdownLabel } from '@/lib/payouts/batch-words';
import type { EscrowPayoutRow } from '@/lib/payouts/payout-rows';
import { reconcileEscrowPayoutBatches } from '@/services/sales/online-payments/escrow';

/** Asks the server about a payout under way at fixed times, until the screen closes. A later payout begins anew. */
export function usePayoutChecks(storeId: string, refresh: () => Promise<unknown>) {
  const [startedAt, setStartedAt] = useState<number | null>(null);
  const check = useEffectEvent(async (seconds: number) => {
    await reconcileEscrowPayoutBatches(storeId, seconds);
    await refresh();
  });
  useEffect(() => {
    if (startedAt === null) return;
    const timers = PAYOUT_CLIENT_CHECK_SECONDS.map((seconds) =>
      setTimeout(() => {
        check(seconds).catch((error) => console.warn('[Payouts] The list could not be read again', error));
      }, seconds * 1000),
    );
    return () => {
      for (const timer of timers) clearTimeout(timer);
    };
  }, [startedAt]);
  return { startedAt, start: () => setStartedAt(Date.now()) };
}

const isUnderWay = ({ escrowStatus, payoutStatus }: EscrowPayoutRow) =>
  escrowStatus?.toLowerCase() === 'release_queued' ||
  ['queued', 'processing'].includes(payoutStatus?.toLowerCase() ?? '');

/** The state of a payment: while a payout is checked, when that is done next. Only rows under way keep a clock. */
export function usePayoutStatusLabel(row: EscrowPayoutRow, fallback: string, checkedSince: number | null): string {
  const counts = checkedSince !== null && isUnderWay(row);
  const [now, setNow] = useState(() => Date.now());
  useEffect(() => {
    if (!counts) return;
    setNow(Date.now());
    const clock = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(clock);
  }, [counts]);
  return counts ? payoutStatusCountdownLabel(checkedSince, Math.max(now, checkedSince)) : fallback;
}
