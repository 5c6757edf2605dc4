import { useEffect, useEffectEvent, useState } from 'react';
import { create } from 'zustand';
import { PAYOUT_CLIENT_CHECK_SECONDS, payoutStatusCountdownLabel } from '@/lib/payouts/batch-words';
import { reconcileEscrowPayoutBatches } from '@/services/sales/online-payments/escrow';

/** One for all screens: the activity stands over the payouts, which go on asking, and counts down with them. */
const useChecks = create<{ startedAt: number | null; answers: number }>(() => ({ startedAt: null, answers: 0 }));

/** Asks the server about a payout under way at fixed times, until the screen closes. A later payout begins anew. */
export function usePayoutChecks(storeId: string, refresh: () => Promise<unknown>): { start(): void } {
  const startedAt = useChecks((checks) => checks.startedAt);
  const check = useEffectEvent(async (seconds: number) => {
    await reconcileEscrowPayoutBatches(storeId, seconds);
    useChecks.setState(({ answers }) => ({ answers: answers + 1 }));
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
  useEffect(() => () => useChecks.setState({ startedAt: null }), []);
  return { start: () => useChecks.setState({ startedAt: Date.now() }) };
}

/** For what another screen shows of the payouts. */
export function useAfterPayoutCheck(readAgain: () => void): void {
  const follow = useEffectEvent(readAgain);
  useEffect(() => useChecks.subscribe((now, before) => now.answers !== before.answers && follow()), []);
}

/** While a payout is checked: when that is done next. Only rows under way keep a clock. */
export function usePayoutCountdown(isUnderWay: boolean): string | null {
  const startedAt = useChecks((checks) => checks.startedAt);
  const counts = startedAt !== null && isUnderWay;
  const [now, setNow] = useState(() => Date.now());
  useEffect(() => {
    if (!counts) return;
    setNow(Date.now());
    const clock = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(clock);
  }, [counts]);
  return counts ? payoutStatusCountdownLabel(startedAt, Math.max(now, startedAt)) : null;
}
