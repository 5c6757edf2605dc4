import { throwIfAborted } from '@/lib/async/abort';
import { beginUnsettledCycle, endUnsettledCycle } from '@/lib/sync/cycle/cycle-watchdog';
import { canRunSyncCycle } from '@/lib/sync/cycle/sync-leader';
import { currentSyncStoreId, syncService } from '@/services/sync/outbox';
import { storeService } from '@/services/sync/store';
import type { CycleGuard } from '../cycle-context';
import { markPushedRows } from '../push/mark-results';
import { pushOperations } from '../push/push-operations';
import { PUSH_ROUND_LIMIT } from '../push/select-round';
import { reclaimStuckProcessingSafely } from '../upkeep/reclaim';

export interface OutboundFlush {
  /** Changes of the outlet that a download must not run over, and that are still here. */
  remainingCritical: number;
}

/** Sends what it can before the outlet is downloaded anew. Never fails: what it couldn't send is still counted. */
export async function flushOutboundBeforeBootstrap(guard: CycleGuard = {}): Promise<OutboundFlush> {
  try {
    await returnLostWork(guard);
  } catch (error) {
    console.warn('[backgroundSync] Could not ask whether the server has lost changes; deferring', error);
    return { remainingCritical: Math.max(1, await countUnsentBlockingBootstrap()) };
  }
  try {
    await pushOneRound(guard);
  } catch (error) {
    console.warn('[backgroundSync] flushOutboundBeforeBootstrap failed', error);
    await giveBackRows(guard);
  }
  return { remainingCritical: await countUnsentBlockingBootstrap() };
}

async function returnLostWork({ signal }: CycleGuard): Promise<void> {
  const storeId = await currentSyncStoreId();
  if (storeId) await storeService.returnLostWork(storeId, signal);
}

/**
 * The same for an outlet's upgrade, which runs outside of sync cycles. It counts as one all the same: a cycle that
 * starts meanwhile would otherwise take the rows that are being sent here for left behind, and send them again. A
 * tab that doesn't lead sync would do the same to the leading one, so it only counts.
 */
export async function flushCriticalOutboundBeforeUpgrade(): Promise<OutboundFlush> {
  if (!(await canRunSyncCycle())) return { remainingCritical: await countUnsentBlockingBootstrap() };
  const token = beginUnsettledCycle();
  try {
    return await flushOutboundBeforeBootstrap({ token });
  } finally {
    endUnsettledCycle(token);
  }
}

async function pushOneRound(guard: CycleGuard): Promise<void> {
  const { signal } = guard;
  throwIfAborted(signal);
  await reclaimStuckProcessingSafely('Reclaimed before bootstrap flush', guard);
  throwIfAborted(signal);
  const storeId = await currentSyncStoreId();
  const selected = await syncService.getPending(PUSH_ROUND_LIMIT, { storeId, moneyFirst: true });
  throwIfAborted(signal);
  const taken = await syncService.markProcessing(selected.map((row) => row.id));
  const rows = selected.filter(({ id }) => taken.has(id));
  if (rows.length === 0) return;
  const outcome = await pushOperations(rows, signal);
  await markPushedRows(rows, outcome, { defaultError: 'Push failed before bootstrap', settlesRefusals: false });
  if (outcome.unsent) await giveBackRows(guard);
}

async function giveBackRows(guard: CycleGuard): Promise<void> {
  if (guard.signal?.aborted) return;
  try {
    await reclaimStuckProcessingSafely('Reclaimed after failed bootstrap flush', guard);
  } catch (error) {
    console.warn('[backgroundSync] Failed to reclaim processing after bootstrap flush error', error);
  }
}

/** What can't be counted may be there: the download waits. */
export async function countUnsentBlockingBootstrap(): Promise<number> {
  try {
    const storeId = await currentSyncStoreId();
    return await syncService.countUnsentForStore(storeId, { sendableOnly: true, protectMoneyReview: true });
  } catch (error) {
    console.warn('[backgroundSync] Unsent count before bootstrap failed; deferring', error);
    return 1;
  }
}
