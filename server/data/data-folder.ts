import { existsSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { lockFolder } from './folder-lock';
import { MerchantFile, type StoredChange } from './merchant-file';
import { readOldLog } from './old-log';
import { SIGNING_KEY, signingKey } from './signing-key';
import { Store } from './store';

export interface FolderOptions {
  now: () => Date;
  /** Forget what the folder holds. */
  fresh?: boolean;
  /** Fills an empty store. */
  seed: (store: Store) => void;
}

const ROWS = 'merchant.db';
const OLD_LOG = 'merchant.log';
const READ_LOG = 'merchant.log.old';
const FRESH = 'start with --fresh for a new demo merchant';
/** What the write-ahead log still holds would go into the copy, and spoil it. */
const WAY_OUT = `Delete ${ROWS} and ${ROWS}-wal and put a copy in their place, or ${FRESH}.`;

export interface OpenData {
  store: Store;
  signingKey: Buffer;
  close(): void;
}

/** The merchant of a data folder, or a new one where there was none. Until it is closed, the folder is this process's. */
export async function openDataFolder(folder: string, options: FolderOptions): Promise<OpenData> {
  const release = await lockFolder(folder);
  const path = (name: string) => join(folder, name);
  let file: MerchantFile | undefined;
  try {
    if (options.fresh) forget(path);
    const store = new Store({ now: options.now });
    let isInFile: boolean;
    try {
      file = await MerchantFile.open(path(ROWS));
      isInFile = restore(store, file, path);
    } catch (error) {
      if (isDiskFull(error)) throw error;
      const why = error instanceof Error ? error.message : String(error);
      throw new Error(`The data in ${folder} can't be read: ${why}. ${WAY_OUT}`, { cause: error });
    }
    if (isInFile && existsSync(path(OLD_LOG)) && !isTakenOver(store, path(OLD_LOG))) {
      throw new Error(
        `An older version has worked in ${folder} since: what it took is in ${OLD_LOG}, what was there before in ${ROWS}. ` +
          `Nothing was changed. Move one of the two to another folder (${ROWS} with ${ROWS}-wal), and start again to go on ` +
          'with the other.',
      );
    }
    // The key is made once a merchant was kept.
    const hadMerchant = existsSync(path(SIGNING_KEY)) || existsSync(path(OLD_LOG));
    if (store.isEmpty && hadMerchant) throw new Error(`The data in ${folder} is gone: ${ROWS} is empty. ${WAY_OUT}`);
    if (store.isEmpty) options.seed(store);
    store.keepIn(file, { isNew: !isInFile });
    if (existsSync(path(OLD_LOG))) renameSync(path(OLD_LOG), freeName(path(READ_LOG)));
    return {
      store,
      signingKey: signingKey(folder),
      close() {
        store.close();
        release();
      },
    };
  } catch (error) {
    file?.close();
    release();
    if (isDiskFull(error)) throw new Error(`The disk with ${folder} is full. Make room, then start again.`);
    throw error;
  }
}

const isDiskFull = (error: unknown): boolean => /ENOSPC|disk is full|no space left/i.test(String(error));

function forget(path: (name: string) => string): void {
  for (const suffix of ['', '-wal', '-journal']) rmSync(path(ROWS + suffix), { force: true });
  for (const name of [OLD_LOG, READ_LOG, SIGNING_KEY]) rmSync(path(name), { force: true });
  rmSync(path('uploads'), { recursive: true, force: true });
}

/** A crash can have come between taking the log over and putting it aside. Nothing was written since then. */
function isTakenOver(store: Store, log: string): boolean {
  const { marks, rows } = readOldLog(log);
  let last: StoredChange | undefined;
  for (const change of rows) last = change;
  if (!last) return true;
  const isSame = JSON.stringify(store.get(last.table, last.key)) === JSON.stringify(last.row);
  return isSame && Math.max(marks.head, last.position) === store.head;
}

const freeName = (path: string, number = 1): string => {
  const name = number === 1 ? path : `${path}.${number}`;
  return existsSync(name) ? freeName(path, number + 1) : name;
};

/** Takes over the rows that the folder has. False when they come from elsewhere than the file. */
function restore(store: Store, file: MerchantFile, path: (name: string) => string): boolean {
  const marks = file.marks();
  if (marks) store.restore(marks, file.rows());
  if (marks || !existsSync(path(OLD_LOG))) return marks !== undefined;
  const log = readOldLog(path(OLD_LOG));
  store.restore(log.marks, log.rows);
  return false;
}
