import { normalizeId } from '@/lib/ids/normalize-id';
import type { GateBReleaseEvent } from '@/lib/sync/push/gate-b-release';
import { currentSyncStoreId, syncService } from '@/services/sync/outbox';
import { type AuthStore, useAuthStore } from '@/stores/auth-store';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { requestFollowUpSync } from '../index';

/** Changes here may have let the author of a waiting change back in. */
const MEMBERSHIP_EVENT_TABLES = ['store_members', 'merchant_members', 'role_definitions'];

let stopListening: (() => void) | null = null;

/**
 * Some changes wait at the server's gate for their author's sign-in, their outlet or somebody's rights. Lets them go as
 * soon as that happens on this device, until the returned function is called.
 */
export function ensureGateBReleaseListeners(): () => void {
  stopListening ??= listen();
  return stopListening;
}

function listen(): () => void {
  const stopSession = useAuthStore.subscribe(onSessionChange);
  const stopData = localDataEvents.subscribe((event) => {
    if (concernsMembership(event)) void releaseForMembership();
  });
  return () => {
    stopListening = null;
    stopSession();
    stopData();
  };
}

function onSessionChange(now: AuthStore, before: AuthStore): void {
  const userId = normalizeId(now.user?.id);
  const storeId = normalizeId(now.currentStoreId);
  const previousStoreId = normalizeId(before.currentStoreId);
  const hasSignedIn = now.isAuthenticated && (!before.isAuthenticated || normalizeId(before.user?.id) !== userId);
  if (userId && hasSignedIn) void release({ kind: 'author_sign_in', userId, storeId, forceAllForUser: true });
  if (storeId && storeId !== previousStoreId) void release({ kind: 'store_switch', storeId, previousStoreId });
}

function concernsMembership({ tables, reason }: LocalDataEvent): boolean {
  return MEMBERSHIP_EVENT_TABLES.some((table) => tables.includes(table)) || /member|outlet/i.test(reason);
}

async function releaseForMembership(): Promise<void> {
  await release({ kind: 'membership_event', storeId: await currentSyncStoreId() });
}

/** A row that stays held is offered again when its wait runs out. */
async function release(event: GateBReleaseEvent): Promise<void> {
  const released = await syncService.releaseGateBWaitingRows(event).catch(() => 0);
  if (released > 0) requestFollowUpSync();
}
