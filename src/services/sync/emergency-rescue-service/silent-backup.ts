import { getRuntimeTarget } from '@/platform/app/runtime';
import { durableBackup } from '@/platform/files/durable-backup';
import { textFile } from '@/platform/files/files';
import { keyValueStore } from '@/platform/storage/key-value';
import { parseRescuePackJson } from './parse-pack';
import { type RescuePack, verifyRescuePackChecksum, withPackProofs } from './rescue-pack';

/** It must outlive a wipe of the device's data, which takes the keys that begin with "sync:" or "pos:". */
const BACKUP_KEY = 'rescue:pending-uploads:v1';

/**
 * The key-value store holds about 5 MB, for the session and the cart too: days of sales without a network would fill it to
 * the brim. Beyond this many characters the file alone has the backup.
 */
const LONGEST_ENTRY = 1_000_000;

const backupFile = () => textFile('documents', 'pending-uploads-backup.json');

export interface FoundBackup {
  pack: RescuePack;
  source: 'local' | 'electron-documents' | 'android-downloads' | 'cloud';
}

/** Only the two copies inside the application must succeed. Where one finds no room, the other may. */
export async function writeSilentPendingUploadsBackup(pack: RescuePack): Promise<void> {
  const text = JSON.stringify(pack);
  const isLong = text.length > LONGEST_ENTRY;
  const copies = [backupFile().write(text), isLong ? null : keyValueStore.setItem(BACKUP_KEY, text)];
  await Promise.allSettled(copies);
  await Promise.all(copies);
  if (isLong) await keyValueStore.removeItem(BACKUP_KEY);
  if (!durableBackup.exists()) return;
  await durableBackup
    .write(JSON.stringify(withPackProofs(pack, 'store')))
    .catch((error: unknown) => console.warn('[PendingUploadsBackup] Durable copy failed', error));
}

/** The newer copy inside the application, or else the one outside. Fails when there is none and the file didn't answer: it may be there. */
export async function readSilentPendingUploadsBackup(): Promise<FoundBackup | null> {
  const failures: unknown[] = [];
  const durable = getRuntimeTarget() === 'native' ? 'android-downloads' : 'electron-documents';
  const places = [
    [
      'local',
      () =>
        backupFile()
          .read()
          .catch((error: unknown) => void failures.push(error)),
    ],
    ['local', () => keyValueStore.getItem(BACKUP_KEY)],
    [durable, () => durableBackup.read()],
  ] as const;
  let newest: FoundBackup | null = null;
  for (const [source, read] of places) {
    if (newest && source !== 'local') break;
    try {
      const text = await read();
      if (!text) continue;
      const pack = parseRescuePackJson(text);
      if (!verifyRescuePackChecksum(pack)) throw new Error('Its checksum is wrong.');
      if (!newest || pack.exportedAt > newest.pack.exportedAt) newest = { pack, source };
    } catch (error) {
      console.warn('[PendingUploadsBackup] A copy could not be read', source, error);
    }
  }
  if (!newest && failures.length > 0) throw failures[0];
  return newest;
}

export async function clearSilentPendingUploadsBackup(): Promise<void> {
  await Promise.allSettled([backupFile().remove(), keyValueStore.removeItem(BACKUP_KEY), durableBackup.clear()]);
}
