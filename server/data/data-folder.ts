import { existsSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { lockFolder } from './folder-lock';
import { MerchantFile } from './merchant-file';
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
    try {
      file = await MerchantFile.open(path(ROWS));
      const marks = file.marks();
      if (marks) store.restore(marks, file.rows());
    } catch (error) {
      if (isDiskFull(error)) throw error;
      const why = error instanceof Error ? error.message : String(error);
      throw new Error(`The data in ${folder} can't be read: ${why}. ${WAY_OUT}`, { cause: error });
    }
    const isNew = store.isEmpty;
    // The key is made once a merchant was kept.
    if (isNew && existsSync(path(SIGNING_KEY)))
      throw new Error(`The data in ${folder} is gone: ${ROWS} is empty. ${WAY_OUT}`);
    if (isNew) options.seed(store);
    store.keepIn(file, { isNew });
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
  rmSync(path(SIGNING_KEY), { force: true });
  rmSync(path('uploads'), { recursive: true, force: true });
}
