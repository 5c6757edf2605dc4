/*
 * Waits until the till is unlocked, then asks by a notice and resolves with the answer. Dismissing
 * the notice counts as staying.
 */
import type { SyncPushData } from '@/lib/messages/sync-push';
import { showNotice } from '@/stores/notices';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { heldPages } from '@/stores/typed-work';

/** Whether the person wants to go to the outlet that a push is about. A locked till goes nowhere. */
export async function offerOutletSwitch({ store_name: name = 'another store' }: SyncPushData): Promise<boolean> {
  await unlocked();
  // Read after the wait, so it tells of the work held at the moment of asking. The `Set` says a
  // message shared by several pages once.
  const unsaved = new Set(heldPages().map(({ message }) => message()));
  return new Promise((answer) => {
    showNotice({
      title: 'Different Store',
      message: [`This notification is for "${name}". Would you like to switch to this store?`, ...unsaved].join(' '),
      buttons: [
        { text: 'Stay Here', style: 'cancel', onPress: () => answer(false) },
        { text: 'Switch Store', onPress: () => answer(true) },
      ],
      onDismiss: () => answer(false),
    });
  });
}

function unlocked(): Promise<void> {
  return new Promise((resolve) => {
    // Without this check an unlocked till would wait for the next change of the lock, which may
    // never come.
    if (!useSessionLockStore.getState().isLocked) return resolve();
    const stop = useSessionLockStore.subscribe(({ isLocked }) => {
      if (isLocked) return;
      stop();
      resolve();
    });
  });
}
