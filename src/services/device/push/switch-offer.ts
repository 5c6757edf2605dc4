import type { SyncPushData } from '@/lib/messages/sync-push';
import { showNotice } from '@/stores/notices';

/** Whether the person wants to go to the outlet that a push is about. */
export function offerOutletSwitch({ store_name: name = 'another store' }: SyncPushData): Promise<boolean> {
  return new Promise((answer) => {
    showNotice({
      title: 'Different Store',
      message: `This notification is for "${name}". Would you like to switch to this store?`,
      buttons: [
        { text: 'Stay Here', style: 'cancel', onPress: () => answer(false) },
        { text: 'Switch Store', onPress: () => answer(true) },
      ],
      onDismiss: () => answer(false),
    });
  });
}
