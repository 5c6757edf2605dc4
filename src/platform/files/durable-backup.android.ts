import { Directory, File } from 'expo-file-system';
import type { DurableBackup } from './durable-backup';

export type { DurableBackup } from './durable-backup';

/** Makers mount the public Downloads folder under different names. */
const DOWNLOADS_FOLDERS = ['file:///storage/emulated/0/Download', 'file:///sdcard/Download'];
const FOLDER = 'VeskPOS';
const NAME = 'pending-uploads.json';

export const durableBackup: DurableBackup = {
  exists: () => true,
  async read() {
    const files = DOWNLOADS_FOLDERS.map((downloads) => new File(downloads, FOLDER, NAME));
    return files.find((file) => file.exists)?.text() ?? null;
  },
  async write(text) {
    for (const downloads of DOWNLOADS_FOLDERS) {
      try {
        // Outside the application's own folders a path that doesn't exist yet counts as forbidden, so `create` and a
        // first `write` fail. Each is made by its parent, which leaves alone what is there already.
        return new Directory(downloads).createDirectory(FOLDER).createFile(NAME, 'application/json').write(text);
      } catch (error) {
        console.warn('[PendingUploadsBackup] Could not write into', downloads, error);
      }
    }
  },
  async clear() {
    for (const downloads of DOWNLOADS_FOLDERS) {
      const file = new File(downloads, FOLDER, NAME);
      if (file.exists) file.delete();
    }
  },
};
