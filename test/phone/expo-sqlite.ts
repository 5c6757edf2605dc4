/** Stands in for expo-sqlite's native module, for all phones of a test at once. The library above it is the real one. */
import { basename, dirname } from 'node:path';
import type { FileStore } from '@/db/driver/file-vfs';
import { loadModule, type MemoryFile, memoryStore } from '@/db/driver/node';
import type { SqlValue } from '@/db/driver/types';
import { createNativeSqlite } from './sqlite';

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

export const openDatabases = new Set<NativeDatabase>();

let native: ReturnType<typeof createNativeSqlite>;
let handles = 0;

function nextHandle(): number {
  handles += 1;
  return handles;
}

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

class NativeDatabase {
  readonly id = nextHandle();
  readonly disk: Disk;

  constructor(path: string) {
    this.disk = diskOf(path);
    native.open(this.id, path);
    openDatabases.add(this);
  }

  async initAsync(): Promise<void> {}
  isInTransactionSync = () => native.isInTransaction(this.id);
  isInTransactionAsync = () => cross('NativeDatabase.isInTransactionAsync', this.isInTransactionSync);
  closeSync = () => {
    openDatabases.delete(this);
    native.close(this.id);
  };
  closeAsync = () => cross('NativeDatabase.closeAsync', this.closeSync);
  execAsync = (sql: string) => cross('NativeDatabase.execAsync', () => native.exec(this.id, sql));
  prepareAsync = (statement: NativeStatement, sql: string) =>
    cross('NativeDatabase.prepareAsync', () => native.prepare(this.id, statement.id, sql));
}

class NativeStatement {
  readonly id = nextHandle();

  runAsync = ({ id }: NativeDatabase, values: Record<string, SqlValue>, bytes: Record<string, Uint8Array>) =>
    cross('NativeStatement.runAsync', () => native.run(this.id, id, values, bytes));
  stepAsync = ({ id }: NativeDatabase) => cross('NativeStatement.stepAsync', () => native.step(this.id, id));
  getAllAsync = ({ id }: NativeDatabase) => cross('NativeStatement.getAllAsync', () => native.getAll(this.id, id));
  resetAsync = ({ id }: NativeDatabase) => cross('NativeStatement.resetAsync', () => native.reset(this.id, id));
  getColumnNamesAsync = () => cross('NativeStatement.getColumnNamesAsync', () => native.getColumnNames(this.id));
  finalizeAsync = ({ id }: NativeDatabase) =>
    cross('NativeStatement.finalizeAsync', () => native.finalize(this.id, id));
}

export default {
  NativeDatabase,
  NativeStatement,
  defaultDatabaseDirectory: FOLDER,
  async ensureDatabasePathExistsAsync() {
    native ??= createNativeSqlite(await loadModule(), store);
  },
  deleteDatabaseAsync: (path: string) => cross('ExpoSQLite.deleteDatabaseAsync', () => native.delete(path)),
};
