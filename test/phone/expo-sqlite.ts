/** Stands in for expo-sqlite's native module, for all phones of a test at once. The library above it is the real one. */
import { basename, dirname } from 'node:path';
import type { FileStore } from '@/db/driver/file-vfs';
import { loadModule, type MemoryFile, memoryStore } from '@/db/driver/node';
import { createNativeSqlite } from './sqlite';
import { sqliteClasses } from './sqlite-classes';

type Disk = Map<string, MemoryFile>;

const FOLDER = '/data/user/0/app/files/SQLite';
/** By the folder of its databases. A test that is done with a phone leaves nothing of it in memory. */
const disks = new Map<string, WeakRef<Disk>>();
const temporaryFiles: Disk = new Map();

/** Gives the folder in which the library finds these files. */
export function addDisk(disk: Disk): string {
  const name = `phone-${disks.size + 1}`;
  disks.set(`${FOLDER}/${name}`, new WeakRef(disk));
  return name;
}

const diskOf = (path: string): Disk => disks.get(dirname(path))?.deref() ?? temporaryFiles;

const store: FileStore = {
  open: (path) => memoryStore(diskOf(path)).open(basename(path)),
  exists: (path) => diskOf(path).has(basename(path)),
  delete: (path) => diskOf(path).delete(basename(path)),
};

let native: ReturnType<typeof createNativeSqlite>;

/** How often JavaScript has called the native side. */
export let crossings = 0;

/** A failure comes with the name of the call in front. */
async function cross<T>(name: string, call: () => T): Promise<T> {
  crossings += 1;
  try {
    return call();
  } catch (error) {
    const cause = error instanceof Error ? error.message : String(error);
    throw new Error(`Call to function '${name}' has been rejected.\n→ Caused by: ${cause}`);
  }
}

const classes = sqliteClasses({ sqlite: () => native, later: cross, atOnce: (call) => call() });

export const openDatabases = new Set<NativeDatabase>();

class NativeDatabase extends classes.NativeDatabase {
  readonly disk: Disk;

  constructor(path: string) {
    super(path);
    this.disk = diskOf(path);
    openDatabases.add(this);
  }

  override closeSync(): void {
    openDatabases.delete(this);
    super.closeSync();
  }
}

export default {
  ...classes,
  NativeDatabase,
  defaultDatabaseDirectory: FOLDER,
  async ensureDatabasePathExistsAsync() {
    native ??= createNativeSqlite(await loadModule(), store);
  },
  deleteDatabaseAsync: (path: string) => cross('ExpoSQLite.deleteDatabaseAsync', () => native.delete(path)),
};
