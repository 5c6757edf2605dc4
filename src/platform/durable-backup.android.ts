import { File } from 'expo-file-system';
import type { DurableBackup } from './durable-backup';

export type { DurableBackup } from './durable-backup';

/** Makers mount the public Downloads folder under different names. */
const DOWNLOADS_FOLDERS = ['file:///storage/emulated/0/Download', 'file:///sdcard/Download'];

const candidates = () => DOWNLOADS_FOLDERS.map((folder) => new File(folder, 'VeskPOS', 'pending-uploads.json'));

export const durableBackup: DurableBackup = {
  async write(text) {
    for (const file of candidates()) {
      try {
        file.parentDirectory.create({ intermediates: true, idempotent: true });
        return file.write(text);
      } catch (error) {
        console.warn('[PendingUploadsBackup] Could not write', file.uri, error);
      }
    }
  },
  async clear() {
    for (const file of candidates()) if (file.exists) file.delete();
  },
};
