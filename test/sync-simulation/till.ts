// Runs on a device, inside the application: what a person does there besides selling.

import { setSqliteDriverForTests } from '@/db';
import type { SqliteDriver } from '@/db/driver/types';
import '@/services/session';
import { requestSync, triggerForegroundSync } from '@/services/background-sync';
import { startSyncEngine } from '@/services/background-sync/start';
import { openOutlet } from '@/services/outlet-entry';
import { syncService } from '@/services/sync-service';
import { useAuthStore } from '@/stores/auth-store';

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
}

/** By the passcode: with the server's help, or without it and then again until the server knows the session. */
export async function signIn({ phone, passcode }: Person, storeId: string): Promise<void> {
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
  why: string | null;
  choices: readonly (keyof typeof CHOICES)[];
}

const CHOICES = {
  keepDevice: syncService.resolveReviewKeepDevice,
  keepServer: syncService.resolveReviewKeepServer,
  send_again: syncService.retryOutboundUpload,
  dont_send: syncService.discardOutboundUpload,
  drop_removal: syncService.dropLocalCustomerRemoval,
};

export async function listStopped(): Promise<StoppedChange[]> {
  const reviews = new Set((await syncService.listNeedsReview(1000)).map(({ id }) => id));
  const { items } = await syncService.listOutboundStatusItems(1000);
  return items
    .filter(({ willUpload, syncStatus }) => !willUpload && syncStatus !== 'processing')
    .map(({ id, hold }) => {
      const offered = (hold?.actions ?? []).map((action) => action.id).filter((action) => action !== 'update_phone');
      const isChoice = reviews.has(id) && offered.length > 1;
      return { id, why: hold?.why ?? null, choices: isChoice ? ['keepDevice', 'keepServer'] : offered };
    });
}

export async function decide(id: string, choice: keyof typeof CHOICES): Promise<void> {
  await CHOICES[choice](id);
  requestSync();
}
