import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver, type MemoryDriver } from '@/db/driver/node';
import { KEEP_WHAT_IS_TOLD } from './ledger/told';

/** The disks of so many devices, made once for each worker. `clear` leaves each with an empty database of the application. */
export async function createDisks(count: number): Promise<{ disks: readonly MemoryDriver[]; clear: () => void }> {
  const disks = Array.from({ length: count }, createMemoryDriver);
  for (const disk of disks) {
    await setSqliteDriverForTests(disk);
    await (await getLocalDb()).execAsync(KEEP_WHAT_IS_TOLD);
  }
  await setSqliteDriverForTests(createMemoryDriver());
  const [empty = new Map()] = disks.map((disk) => disk.copyFiles());
  return {
    disks,
    clear() {
      for (const disk of disks) disk.replaceFiles(empty);
    },
  };
}
