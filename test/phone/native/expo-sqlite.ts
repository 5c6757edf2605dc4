import type { SqlValue } from '@/db/driver/types';
import { expoCall, SharedObject } from './expo-core';
import { ask, outside } from './outside';

const { sqlite } = outside;
let handles = 0;
function newHandle(): number {
  handles += 1;
  return handles;
}

class NativeDatabase extends SharedObject {
  readonly id = newHandle();

  constructor(path: string) {
    super();
    ask(() => sqlite.open(this.id, path));
  }

  async initAsync() {}
  isInTransactionSync = () => ask(() => sqlite.isInTransaction(this.id));
  isInTransactionAsync = () => expoCall('NativeDatabase.isInTransactionAsync', () => sqlite.isInTransaction(this.id));
  closeSync = () => ask(() => sqlite.close(this.id));
  closeAsync = () => expoCall('NativeDatabase.closeAsync', () => sqlite.close(this.id));
  execAsync = (sql: string) => expoCall('NativeDatabase.execAsync', () => sqlite.exec(this.id, sql));
  prepareAsync = (statement: NativeStatement, sql: string) =>
    expoCall('NativeDatabase.prepareAsync', () => sqlite.prepare(this.id, statement.id, sql));
}

class NativeStatement extends SharedObject {
  readonly id = newHandle();

  runAsync = (database: NativeDatabase, values: Record<string, SqlValue>, bytes: Record<string, Uint8Array>) =>
    expoCall('NativeStatement.runAsync', () => sqlite.run(this.id, database.id, values, bytes));
  stepAsync = (database: NativeDatabase) =>
    expoCall('NativeStatement.stepAsync', () => sqlite.step(this.id, database.id));
  getAllAsync = (database: NativeDatabase) =>
    expoCall('NativeStatement.getAllAsync', () => sqlite.getAll(this.id, database.id));
  resetAsync = (database: NativeDatabase) =>
    expoCall('NativeStatement.resetAsync', () => sqlite.reset(this.id, database.id));
  getColumnNamesAsync = () => expoCall('NativeStatement.getColumnNamesAsync', () => sqlite.getColumnNames(this.id));
  finalizeAsync = (database: NativeDatabase) =>
    expoCall('NativeStatement.finalizeAsync', () => sqlite.finalize(this.id, database.id));
}

export const expoSqlite = {
  NativeDatabase,
  NativeStatement,
  defaultDatabaseDirectory: '/data/user/0/app/files/SQLite',
  bundledExtensions: {},
  async ensureDatabasePathExistsAsync() {},
  deleteDatabaseAsync: (path: string) => expoCall('ExpoSQLite.deleteDatabaseAsync', () => sqlite.delete(path)),
};
