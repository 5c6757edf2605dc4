import { withDbTransaction } from '@/db/db-queue';
import {
  createBootstrapRequiredState,
  getSyncRecoveryState,
  setSyncRecoveryState,
} from '@/db/marks/sync-recovery-state';
import { chunkList } from '@/db/sql-helpers';
import { secureStorage } from '@/lib/access/secure-storage';
import { delay } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { applyChangeToDatabase } from '@/services/sync/background-sync/pull/apply-changes';
import { applyCatchupEvents } from '@/services/sync/background-sync/pull/catch-up';
import { schedulePullFromSocket } from '../pull-wake';
import { socketService } from '../socket-service';
import { noteTraffic, tellScreens } from './announcement';

/** Few enough that a sale never waits long behind them. */
const EVENTS_A_TRANSACTION = 25;

let pagesBefore: Promise<unknown> = Promise.resolve();

/** The server sends its pages without waiting. They are written one after the other, or an old row could follow a new. */
export function onCatchUp(page: unknown): Promise<void> {
  const done = pagesBefore.then(() => takeInPage(isRecord(page) ? page : {}));
  pagesBefore = done.catch(() => {});
  return done;
}

async function takeInPage({ events: sent, cursor, hasMore }: Record<string, unknown>): Promise<void> {
  const events: unknown[] = Array.isArray(sent) ? sent : [];
  console.log(`[RealtimeSync] Processing sync:catchup with ${events.length} oplog events`);
  const summary = `${events.length} events, hasMore=${hasMore}`;
  noteTraffic('socket:sync:catchup', summary, { eventCount: events.length, cursor });

  const { reached, isStopped } = await applyInBatches(events);
  if (reached) socketService.persistAppliedCatchupCursor(reached);
  if (events.length > 0) tellScreens('socket:sync:catchup', events.flatMap(tableOf));
  if (!hasMore && !isStopped) schedulePullFromSocket('sync:catchup:complete');
}

const tableOf = (event: unknown) => (isRecord(event) && filledText(event.table)) || [];

async function applyInBatches(events: readonly unknown[]): Promise<{ reached: string | null; isStopped: boolean }> {
  const storeId = socketService.getStoreId();
  let reached: string | null = null;
  for (const batch of chunkList(events, EVENTS_A_TRANSACTION)) {
    const result = await withDbTransaction(
      (db) => applyCatchupEvents(db, batch, applyChangeToDatabase),
      'sync:catchup',
    );
    reached = result.advancedCursor ?? reached;
    if (result.stoppedEarly) return { reached, isStopped: true };
    await delay(0);
    // Signed out, or at another outlet: how far this page came says nothing about that one.
    if (socketService.getStoreId() !== storeId) return { reached: null, isStopped: true };
  }
  return { reached, isStopped: false };
}

/** The server no longer has what this device missed. The next pull sees the mark and downloads the outlet anew. */
export async function onBootstrapRequired(page: unknown): Promise<void> {
  const { code, cursor } = isRecord(page) ? page : {};
  const storeId = socketService.getStoreId() ?? (await secureStorage.getCurrentStoreId());
  if (!storeId) return;
  const demand = createBootstrapRequiredState({
    code: filledText(code) ?? 'CURSOR_PAST_RETENTION',
    blockedCursor: filledText(cursor),
    previous: await getSyncRecoveryState(storeId),
  });
  await setSyncRecoveryState(storeId, demand);
}
