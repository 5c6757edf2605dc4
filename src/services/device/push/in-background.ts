/*
 * Compares a push with the stored outlet, runs a throttled sync where the two agree, and posts a
 * notification if the push brings its own texts. The engine has to be installed before the sync is
 * triggered, as a background start may have loaded none.
 */
import { secureStorage } from '@/lib/access/secure-storage';
import { isForAnotherOutlet, readSyncPush } from '@/lib/messages/sync-push';
import { type PushData, pushPlatform } from '@/platform/app/push';
import { installSyncEngine, triggerThrottledSync } from '@/services/local-write/sync-calls';
import { loadHeadlessEngine } from '../headless-engine';

export const PUSH_SYNC_THROTTLE_MS = 5000;

/** There may be no screen and no session in memory: the open outlet is the stored one. */
export async function answerInBackground(data: PushData): Promise<void> {
  const push = readSyncPush(data);
  if (!push) return;
  const target = push.store_id ?? push.storeId;
  const open = await secureStorage.getCurrentStoreId();
  if (isForAnotherOutlet(target, open)) {
    console.log('[PushService] Skipping background sync for other store', { target, open });
  } else {
    installSyncEngine(await loadHeadlessEngine());
    await triggerThrottledSync(PUSH_SYNC_THROTTLE_MS, 'background');
    console.log('[PushService] Background sync completed');
  }
  // Another outlet's push gets here too: it is shown, though it synced nothing. A silent push, or
  // one without a title or body, posts nothing.
  const { silent, notificationTitle: title, notificationBody: body } = push;
  if (!silent && title && body) await pushPlatform.post({ title, body, data });
}
