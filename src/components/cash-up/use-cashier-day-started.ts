/*
 * Reads, sets and clears the moment at which a cashier started the day, and keeps the screens that
 * show it in step. Each reading puts a callback into a shared set and has a timer of its own. A
 * write or a clear made through the hook ends in announceCashierDay, which has them all read
 * again.
 */
import { useState } from 'react';
import { useReading } from '@/components/data/use-reading';
import { type DayBarViewer, showCashierDayBar } from '@/lib/cash-up/cashier-day';
import { nowIso } from '@/lib/dates/time';
import {
  clearCashierDayStartedAt,
  readCashierDayStartedAt,
  writeCashierDayStartedAt,
} from '@/services/sales/till/cashier-day';

const LOOK_AGAIN_MS = 60_000;

/** Several screens show the same day, and a till stays open over midnight. */
const watchers = new Set<() => void>();

function watchDay(readAgain: () => void): () => void {
  const timer = setInterval(readAgain, LOOK_AGAIN_MS);
  watchers.add(readAgain);
  return () => {
    clearInterval(timer);
    watchers.delete(readAgain);
  };
}

/** For whoever has started or ended the day. */
export function announceCashierDay(): void {
  for (const readAgain of watchers) readAgain();
}

interface CashierAtOutlet extends DayBarViewer {
  storeId?: string | null;
  userId?: string | null;
  refreshKey?: number;
}

export function useCashierDayStarted({ storeId, userId, refreshKey = 0, ...viewer }: CashierAtOutlet) {
  const enabled = showCashierDayBar(viewer);
  const [busy, setBusy] = useState(false);
  const { data: startedAt = null } = useReading(
    enabled ? `cashier-day:${storeId}:${userId}:${refreshKey}` : null,
    () => readCashierDayStartedAt(storeId, userId),
    watchDay,
  );

  async function startDay() {
    // A start that is already known isn't overwritten by a second press.
    if (!storeId || !userId || startedAt) return;
    setBusy(true);
    await writeCashierDayStartedAt(storeId, userId, nowIso())
      .then(announceCashierDay)
      .catch((error) => console.warn('[CashierDay] The start of the day could not be kept', error));
    // Reached after a failed write too, since the catch above only logs it; the button is free for
    // another try.
    setBusy(false);
  }
  const clearDay = () => clearCashierDayStartedAt(storeId, userId).then(announceCashierDay);
  return { enabled, startedAt, busy, startDay, clearDay };
}
