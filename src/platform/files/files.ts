import { createStore, del, get, set } from 'idb-keyval';
import { type KeyValueStore, keyValueStore } from '../storage/key-value';
import { withWebLock } from '../tabs/web-lock';

/** "documents" stays until the application removes it; the system may empty "cache" when space runs out. */
export type FileFolder = 'documents' | 'cache';

/** One text file of the application's own. Every call looks at the file afresh. */
export interface TextFile {
  /** In bytes; null when there is no such file. */
  size(): Promise<number | null>;
  /** Null when there is no such file. */
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  /** Creates the file when it is missing. */
  append(text: string): Promise<void>;
  /** A file that doesn't exist is no error. */
  remove(): Promise<void>;
}

const FILES_DIRECTORY = 'app-files';

const isMissing = (error: unknown) => error instanceof DOMException && error.name === 'NotFoundError';

/** A browser's private file system, when pages may write to it; plain-HTTP pages and older browsers have none. */
function privateFileSystem(): StorageManager | null {
  const canWrite = typeof FileSystemFileHandle !== 'undefined' && 'createWritable' in FileSystemFileHandle.prototype;
  return canWrite ? navigator.storage : null;
}

function browserFile(storage: StorageManager, folder: FileFolder, name: string): TextFile {
  const fileName = `${folder}-${name}`;
  // There it lies from before an update let pages write files, as Safari's to version 26 does.
  const before = storedFile(folder, name);
  const readBefore = () => before.read().catch(() => null);
  const directory = async () => (await storage.getDirectory()).getDirectoryHandle(FILES_DIRECTORY, { create: true });
  const open = async () => {
    try {
      return await (await (await directory()).getFileHandle(fileName)).getFile();
    } catch (error) {
      if (isMissing(error)) return null;
      throw error;
    }
  };
  // A writer works on a copy that replaces the file at its end, so two tabs at once would lose one's text.
  const put = (text: string, isAppended: boolean) =>
    withWebLock(`file:${fileName}`, async () => {
      const old = await readBefore();
      const handle = await (await directory()).getFileHandle(fileName, { create: true });
      const end = isAppended ? (await handle.getFile()).size : 0;
      const writer = await handle.createWritable({ keepExistingData: isAppended });
      const data = isAppended && end === 0 && old ? old + text : text;
      await writer.write({ type: 'write', position: end, data });
      await writer.close();
      if (old !== null) await before.remove();
    });
  return {
    size: async () => {
      const size = (await open())?.size ?? null;
      return size || (await before.size().catch(() => null)) || size;
    },
    read: async () => {
      const text = (await (await open())?.text()) ?? null;
      return text || (await readBefore()) || text;
    },
    write: (text) => put(text, false),
    append: (text) => put(text, true),
    remove: async () => {
      if ((await readBefore()) !== null) await before.remove();
      try {
        await (await directory()).removeEntry(fileName);
      } catch (error) {
        if (!isMissing(error)) throw error;
      }
    },
  };
}

type Shelf = Pick<KeyValueStore, 'getItem' | 'setItem' | 'removeItem'>;

let browserShelf: Shelf | undefined;

/** Local storage has 5 MB for everything, and an outlet's download is more. Earlier versions kept their texts there. */
function openBrowserShelf(): Shelf {
  const files = createStore('app-files', 'texts');
  return {
    getItem: async (key) => (await get<string>(key, files)) ?? keyValueStore.getItem(key),
    async setItem(key, text) {
      await set(key, text, files);
      await keyValueStore.removeItem(key);
    },
    async removeItem(key) {
      await del(key, files);
      await keyValueStore.removeItem(key);
    },
  };
}

function shelf(): Shelf {
  if (typeof indexedDB === 'undefined') return keyValueStore;
  browserShelf ??= openBrowserShelf();
  return browserShelf;
}

/** Stands in where there is no file system: browsers whose pages may not write there, and a script's or test's memory. */
function storedFile(folder: FileFolder, name: string): TextFile {
  const key = `file:${folder}/${name}`;
  const read = () => shelf().getItem(key);
  return {
    size: async () => {
      const text = await read();
      return text === null ? null : new TextEncoder().encode(text).length;
    },
    read,
    write: (text) => shelf().setItem(key, text),
    append: (text) => withWebLock(key, async () => shelf().setItem(key, ((await read()) ?? '') + text)),
    remove: () => shelf().removeItem(key),
  };
}

export function textFile(folder: FileFolder, name: string): TextFile {
  const storage = privateFileSystem();
  return storage ? browserFile(storage, folder, name) : storedFile(folder, name);
}
