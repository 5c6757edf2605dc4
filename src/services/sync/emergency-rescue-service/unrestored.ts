import { textFile } from '@/platform/files/files';
import { keyValueStore } from '@/platform/storage/key-value';
import type { RescuePack } from './rescue-pack';
import type { FoundBackup } from './silent-backup';

// Backups that an earlier database of this device left. They wait here, where no later backup writes, until their
// outlet is open and they have been restored.

const waitingFile = () => textFile('documents', 'unrestored-backups.json');

export async function listUnrestoredBackups(): Promise<FoundBackup[]> {
  const text = await waitingFile().read();
  try {
    return text ? JSON.parse(text) : [];
  } catch (error) {
    console.warn('[PendingUploadsBackup] The list of unrestored backups is damaged', error);
    return [];
  }
}

export async function keepUntilRestored(found: FoundBackup): Promise<void> {
  if (found.pack.queue.length === 0 || (await isBackupRetired(found.pack))) return;
  await keepOnly([...(await allBut(found.pack)), found]);
}

export async function keepOnly(rest: readonly FoundBackup[]): Promise<void> {
  await (rest.length > 0 ? waitingFile().write(JSON.stringify(rest)) : waitingFile().remove());
}

const allBut = async ({ checksum }: RescuePack) =>
  (await listUnrestoredBackups()).filter(({ pack }) => pack.checksum !== checksum);

/** Outlives a wipe. */
const RETIRED_KEY = 'rescue:retired-backups:v1';
const MOST_RETIRED = 50;

const readRetired = async () => (await keyValueStore.getItem(RETIRED_KEY))?.split(' ') ?? [];

/**
 * What these hold is with support, or in a newer backup, and never comes back. A database's id names all of its backups,
 * a checksum only one. No time is compared: a till's clock may be wrong, and an older backup may still be owed.
 */
export async function retireBackups(databaseIdOrChecksum: string): Promise<void> {
  const retired = [...(await readRetired()), databaseIdOrChecksum];
  await keyValueStore.setItem(RETIRED_KEY, retired.slice(-MOST_RETIRED).join(' '));
}

export async function isBackupRetired({ databaseId, checksum }: RescuePack): Promise<boolean> {
  return (await readRetired()).some((name) => name === databaseId || name === checksum);
}
