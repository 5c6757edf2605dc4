import { delay } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import { canRunSyncCycle } from '@/lib/sync/cycle/sync-leader';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

const WAIT_MS = 500;
const MOST_WAITS = 20;

/** The outlet that is left for this one; null when none is open, or this one is. */
export function outletLeftFor(storeId: string): string | null {
  const openId = openStoreIdOf(useAuthStore.getState());
  return openId?.toLowerCase() === storeId.toLowerCase() ? null : openId;
}

/** Sends what the server lacks of an outlet's work. Says how many changes there were, and how many are left. */
export async function sendChangesOf(storeId: string, onSending?: () => void): Promise<{ found: number; left: number }> {
  // The first screen has this file too, and doesn't wait for the outbox.
  const { syncService } = await import('@/services/sync/outbox');
  const count = () => syncService.countUnsentForStore(storeId, { sendableOnly: true });
  const found = await count();
  if (found === 0 || !(await isOnline())) return { found, left: found };
  onSending?.();
  for (let waits = 0; ; waits += 1) {
    const isOurs = await canRunSyncCycle();
    await triggerForegroundSync().catch((error) => {
      console.warn('[outlet-entry] Flush before switch failed', error);
    });
    const left = await count();
    // Another tab that was in front until now ends its sync before this one may begin any.
    if (left === 0 || isOurs || waits === MOST_WAITS) return { found, left };
    await delay(WAIT_MS);
  }
}
