import type { MemoryDriver, MemoryFile } from '@/db/driver/node';
import { sqliteDriver } from '@/db/driver/open-driver.native';
import { addDisk, openDatabases } from './expo-sqlite';

/**
 * The local database as an Android phone has it, with its files in memory: the phone's own driver and library, down to
 * the native side. So what a phone refuses fails in the tests.
 */
export function createPhoneDriver(): MemoryDriver {
  const files = new Map<string, MemoryFile>();
  const folder = addDisk(files);
  return {
    open: (name) => sqliteDriver.open(`${folder}/${name}`),
    deleteFile: (name) => sqliteDriver.deleteFile(`${folder}/${name}`),
    copyFiles: () => new Map(Array.from(files, ([name, file]) => [name, file.copy()])),
    replaceFiles(copies) {
      for (const database of openDatabases) if (database.disk === files) database.closeSync();
      files.clear();
      for (const [name, file] of copies) files.set(name, file.copy());
    },
  };
}
