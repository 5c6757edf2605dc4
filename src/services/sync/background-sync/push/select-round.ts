import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { currentSyncStoreId, syncService } from '@/services/sync/outbox';
import type { SyncCycleContext } from '../cycle-context';
import { isPushQuarantined } from '../device-pause';

/** How many rows one round takes. The push cuts them into requests. */
export const PUSH_ROUND_LIMIT = 200;

/**
 * The rows that the next round sends; none ends the rounds. While the server keeps this device's changes in quarantine,
 * money goes alone, but the first round of a cycle sends other rows when no money waits: their answer tells whether the
 * quarantine still holds.
 */
export async function selectPushRound(
  { session }: Pick<SyncCycleContext, 'session'>,
  excludeIds: ReadonlySet<string>,
  isOpening: boolean,
): Promise<OutboxEntry[]> {
  const storeId = await currentSyncStoreId();
  if (!isOpening && storeId !== session.storeId) return [];

  const options = { storeId, moneyFirst: true, excludeIds };
  if (isPushQuarantined()) {
    const exempt = await syncService.getPending(PUSH_ROUND_LIMIT, { ...options, quarantineExemptOnly: true });
    if (exempt.length > 0 || !isOpening) return exempt;
  }
  return syncService.getPending(PUSH_ROUND_LIMIT, options);
}
