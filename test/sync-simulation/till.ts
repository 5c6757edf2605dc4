// Runs on a device, inside the application: what a person does there besides selling.

import { setSqliteDriverForTests } from '@/db';
import type { SqliteDriver } from '@/db/driver/types';
import { saysAlreadySaved } from '@/db/outbox-sql';
import { subscribeCrossTabAuthReload } from '@/features/shell/overlays/cross-tab-auth';
import { ALLOCATION_PARENT_REVIEW_MESSAGE } from '@/lib/sync/review/allocation-review';
import { gate } from '../gate';
import '@/services/session';
import { requestSync, triggerForegroundSync } from '@/services/local-write/sync-calls';
import { openOutlet } from '@/services/session/outlet-entry';
import { startSyncEngine } from '@/services/sync/background-sync/start';
import { syncService } from '@/services/sync/outbox';
import { useAuthStore } from '@/stores/auth-store';

export { hasServerBalances } from '@/services/sync/anomalies/customer-balances';
export * from './till-manager';
export * from './till-writes';

export interface Person {
  id: string;
  phone: string;
  passcode: string;
}

const session = useAuthStore.getState;

/** Starts the application on the files of this device. */
export async function start(files: SqliteDriver): Promise<void> {
  await setSqliteDriverForTests(files);
  await session().checkAuth();
  startSyncEngine();
  subscribeCrossTabAuthReload();
}

/** By the passcode: with the server's help, or without it and then again until the server knows the session. */
export async function signIn({ id, phone, passcode }: Person, storeId: string): Promise<void> {
  // A browser keeps the session of whoever was here before.
  if (session().isAuthenticated && session().user?.id !== id) await signOut();
  const { isAuthenticated, selectedStore, login, loginWithOfflinePasscode, reconnectOnlineWithPasscode } = session();
  if (!isAuthenticated) {
    await login(phone, passcode, storeId).catch(() => loginWithOfflinePasscode({ phone, passcode, storeId }));
  }
  if (!isAuthenticated || !selectedStore) await openOutlet(storeId);
  if (session().authMode !== 'online') await reconnectOnlineWithPasscode(passcode).catch(() => {});
}

export const signOut = (): Promise<void> => session().logout();

export const sync = () => triggerForegroundSync('manual');

/** A change that is not sent by itself, with what the person reads about it and can do. */
export interface StoppedChange {
  id: string;
  table: string;
  recordId: string;
  why: string | null;
  choices: readonly (keyof typeof CHOICES)[];
}

const CHOICES = {
  keepDevice: syncService.resolveReviewKeepDevice,
  keepServer: syncService.resolveReviewKeepServer,
  send_again: syncService.retryOutboundUpload,
  dont_send: syncService.discardOutboundUpload,
  drop_removal: syncService.dropLocalCustomerRemoval,
  keep_as_credit: (id: string) =>
    syncService.resolveOrphanPayment(id, 'keep_as_credit', { role: gate('manager'), userId: session().user?.id }),
};

export async function listStopped(): Promise<StoppedChange[]> {
  const reviews = new Map((await syncService.listNeedsReview(1000)).map((item) => [item.id, item]));
  const { items } = await syncService.listOutboundStatusItems(1000);
  // Of a record's versions one after the other is compared.
  return items
    .filter(({ willUpload, syncStatus }) => !willUpload && syncStatus !== 'processing')
    .filter(({ id, hold }) => !hold?.competes || reviews.has(id))
    .map(({ id, entityType: table, entityId: recordId, hold }) => {
      const stopped = { id, table, recordId, why: hold?.why ?? null };
      const review = reviews.get(id);
      if (review?.orphanPayment) return { ...stopped, choices: ['keep_as_credit'] };
      const offered = (hold?.actions ?? []).map((action) => action.id).filter((action) => action !== 'update_phone');
      // Money is given up only where the server says that it has it, or that its payment is missing.
      const mayGiveUp = saysAlreadySaved(review?.lastError) || review?.lastError === ALLOCATION_PARENT_REVIEW_MESSAGE;
      const isChoice = review && (hold?.competes || offered.length > 1 || mayGiveUp);
      return { ...stopped, choices: isChoice ? ['keepDevice', 'keepServer'] : offered };
    });
}

export async function decide(id: string, choice: keyof typeof CHOICES): Promise<void> {
  await CHOICES[choice](id);
  requestSync();
}
