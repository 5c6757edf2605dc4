import { getLocalDb, setSqliteDriverForTests } from '@/db';
import { createMemoryDriver, type MemoryDriver } from '@/db/driver/node';
import { createPhoneDriver } from '../phone/driver';
import { KEEP_WHAT_IS_TOLD } from './ledger/told';

export interface Disks {
  phones: readonly MemoryDriver[];
  /** Its tabs share one connection. */
  browser: MemoryDriver;
}

/** The disks of so many devices, made once for each worker. `clear` leaves each with an empty database of the application. */
export async function createDisks(phoneCount: number): Promise<Disks & { clear: () => void }> {
  const phones = Array.from({ length: phoneCount }, createPhoneDriver);
  const browser = createMemoryDriver();
  const disks = [...phones, browser];
  for (const disk of disks) {
    await setSqliteDriverForTests(disk);
    await (await getLocalDb()).execAsync(KEEP_WHAT_IS_TOLD);
  }
  await setSqliteDriverForTests(createMemoryDriver());
  const empty = browser.copyFiles();
  return {
    phones,
    browser,
    clear() {
      for (const disk of disks) disk.replaceFiles(empty);
    },
  };
}
