/*
 * Builds the SQLite module from the shared classes over the phone's database outside: promised
 * calls go through `expoCall`, immediate ones through `ask`.
 */
import { sqliteClasses } from '../sqlite-classes';
import { expoCall } from './expo-core';
import { ask, outside } from './outside';

const { sqlite } = outside;

export const expoSqlite = {
  ...sqliteClasses({ sqlite: () => sqlite, later: expoCall, atOnce: ask }),
  defaultDatabaseDirectory: '/data/user/0/app/files/SQLite',
  bundledExtensions: {},
  async ensureDatabasePathExistsAsync() {},
  deleteDatabaseAsync: (path: string) => expoCall('ExpoSQLite.deleteDatabaseAsync', () => sqlite.delete(path)),
};
