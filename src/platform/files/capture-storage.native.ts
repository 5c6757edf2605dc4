import { Directory, File, Paths } from 'expo-file-system';
import { openDatabaseAsync, type SQLiteDatabase } from 'expo-sqlite';
import type { CaptureStorage } from './capture-storage';

export type { CaptureStorage, StoredPhoto } from './capture-storage';

const SCHEMA =
  'PRAGMA journal_mode=WAL; PRAGMA synchronous=FULL; CREATE TABLE IF NOT EXISTS drafts (scope TEXT PRIMARY KEY NOT NULL, json TEXT NOT NULL); CREATE TABLE IF NOT EXISTS draft_changes (id INTEGER PRIMARY KEY, scope TEXT NOT NULL, json TEXT NOT NULL)';

let opening: Promise<SQLiteDatabase> | undefined;

/** Callers share one opening; after one that failed the next tries again. */
function database(): Promise<SQLiteDatabase> {
  opening ??= (async () => {
    const db = await openDatabaseAsync('product-intake-capture.db');
    await db.execAsync(SCHEMA);
    return db;
  })().catch((error) => {
    opening = undefined;
    throw error;
  });
  return opening;
}

function photoFile(scope: string, id: string, suffix = ''): File {
  if (!Paths.document) throw new Error('Durable photo storage is unavailable on this device.');
  if (!/^[A-Za-z0-9-]+$/.test(id)) throw new Error('Invalid local photo identifier.');
  return new File(Paths.document, 'product-intake', encodeURIComponent(scope), `${id}.jpg${suffix}`);
}

const isWhole = (file: File) => file.exists && (file.size ?? 0) > 0;

const removeFile = (file: File) => {
  if (file.exists) file.delete();
};

const nativeCaptureStorage: CaptureStorage = {
  isLeaving: () => false,
  claim: async () => () => {},
  async load(scope) {
    const row = await (await database()).getFirstAsync<{ json: string }>('SELECT json FROM drafts WHERE scope=?', [
      scope,
    ]);
    return row?.json ?? null;
  },
  async save(scope, json) {
    const db = await database();
    await db.withTransactionAsync(async () => {
      await db.runAsync(
        'INSERT INTO drafts(scope,json) VALUES(?,?) ON CONFLICT(scope) DO UPDATE SET json=excluded.json',
        [scope, json],
      );
      await db.runAsync('DELETE FROM draft_changes WHERE scope=?', [scope]);
    });
  },
  async append(scope, json) {
    await (await database()).runAsync('INSERT INTO draft_changes(scope,json) VALUES(?,?)', [scope, json]);
  },
  async loadAppended(scope) {
    const rows = await (await database()).getAllAsync<{ json: string }>(
      'SELECT json FROM draft_changes WHERE scope=? ORDER BY id',
      [scope],
    );
    return rows.map(({ json }) => json);
  },
  hasPhoto: async (scope, id) => isWhole(photoFile(scope, id)),
  async putPhoto(scope, id, from) {
    const photo = photoFile(scope, id);
    if (isWhole(photo)) return;
    new Directory(photo.parentDirectory).create({ intermediates: true, idempotent: true });
    // A reader sees the whole photo or none.
    const part = photoFile(scope, id, '.part');
    removeFile(part);
    await new File(from).copy(part);
    if (!isWhole(part)) throw new Error('The photo could not be saved. Check device storage.');
    removeFile(photo);
    await part.move(photo);
  },
  async removePhoto(scope, id) {
    for (const name of [id, `${id}-preview`])
      for (const suffix of ['', '.part']) removeFile(photoFile(scope, name, suffix));
  },
  async photoUri(scope, id) {
    const photo = photoFile(scope, id);
    if (!isWhole(photo)) throw new Error('The saved photo is missing. Add it again before processing.');
    return { uri: photo.uri, release: () => {} };
  },
};

export const intakeCaptureStorage = async (): Promise<CaptureStorage> => nativeCaptureStorage;
