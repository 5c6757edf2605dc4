/*
 * Asks before a sign-out and words the question by how much work of the store still waits on this
 * device. With unsent work it offers an upload, after which the work is counted again and the
 * question is put anew. Each of these questions leads to the same exit, which discards an open
 * sale.
 */
import { type SheetButton, showAlert, showError } from '@/components/overlays/alerts';
import { sendChangesOf } from '@/services/session/outlet-entry/leaving';
import { syncService } from '@/services/sync/outbox';
import { hasOpenSale } from '@/stores/till';
import { discardSaleAndLeave, signOut } from './sign-out';

const countUnsent = async (storeId?: string) => (storeId ? syncService.countUnsentForStore(storeId).catch(() => 0) : 0);

/**
 * Extra buttons stand between Cancel and Sign Out. The open sale is looked up when the question is
 * put, so the warning fits that moment.
 */
function ask(title: string, message: string, ...more: SheetButton[]): void {
  showAlert(title, hasOpenSale() ? `${message}\n\nThe open sale on this till is discarded.` : message, [
    { text: 'Cancel', style: 'cancel' },
    ...more,
    { text: 'Sign Out', style: 'destructive', onPress: () => void leave() },
  ]);
}

async function leave(): Promise<void> {
  try {
    await discardSaleAndLeave();
  } catch (error) {
    console.error('[SignOut] Sign-out failed', error);
    showError('You are still signed in', 'Signing out didn’t work. Please try again.');
  }
}

/** Asks first, and offers to upload what is still on this device. */
export async function askToSignOut(storeId?: string): Promise<void> {
  const unsent = await countUnsent(storeId);
  if (!storeId || unsent === 0) return ask('Sign Out', 'Are you sure you want to sign out?');
  ask(
    'Work not uploaded yet',
    `${unsent} ${unsent === 1 ? 'item has' : 'items have'} not uploaded yet. They stay on this device and upload the next time you sign in here.`,
    { text: 'Upload now', onPress: () => void uploadAndAskAgain(storeId) },
  );
}

/** From the till's menu. Its question says nothing of work that has yet to be sent. */
export const signOutOfTill = async (storeId: string): Promise<void> =>
  (await countUnsent(storeId)) > 0 ? askToSignOut(storeId) : signOut();

async function uploadAndAskAgain(storeId: string): Promise<void> {
  // Staying doesn't stop the upload. It only keeps the next question from appearing once the
  // upload ends.
  let isStaying = false;
  const stay = () => {
    isStaying = true;
  };
  showAlert('Uploading your work…', 'This can take some minutes on a slow connection.', [
    { text: 'Stay signed in', style: 'cancel', onPress: stay },
  ]);
  // A failed upload is logged and goes no further, as the person still needs an answer. The new
  // count picks the question.
  await sendChangesOf(storeId).catch((error) => console.warn('[SignOut] Upload before sign-out failed', error));
  const unsent = await countUnsent(storeId);
  if (isStaying) return;
  if (unsent === 0) return ask('Everything uploaded', 'All your work is on the server. Sign out now?');
  ask(
    'Still not uploaded',
    `${unsent} ${unsent === 1 ? 'item is' : 'items are'} still on this device. They upload the next time you sign in here. Sign out anyway?`,
  );
}
