import { canRunSyncCycle } from '@/lib/sync/cycle/sync-leader';
import { syncService } from '@/services/sync/outbox';
import { localDataEvents } from '@/stores/local-data-events';

/**
 * A change counts as waiting from the moment it is written, with or without a network. The tab that syncs counts for all
 * of them, until the returned function is called.
 */
export function countLocalWrites(): () => void {
  return localDataEvents.subscribe(({ source }) => {
    if (source === 'local-write') count().catch((error) => console.warn('[backgroundSync] Outbox not counted', error));
  });
}

async function count(): Promise<void> {
  if (await canRunSyncCycle()) await syncService.publishQueueSummaryToEvents();
}
