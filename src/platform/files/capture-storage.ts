import { createStore, del, get, promisifyRequest, type UseStore } from 'idb-keyval';
import { currentAppState } from '../app/app-state';
import { photoFiles } from './photo-files';

/** A photo to show or to send. `release` ends its address. */
export interface StoredPhoto {
  uri: string;
  release: () => void;
}

/**
 * Drafts of new products with their photos. They outlast a closed application, and don't lie in an outlet's database:
 * a draft is somebody's own, whatever outlet is open.
 */
export interface CaptureStorage {
  /** The page may go any moment, so a save has no time to wait for the one before. They keep their order all the same. */
  isLeaving(): boolean;
  /** Waits until no other tab holds the draft. */
  claim(scope: string): Promise<() => void>;
  load(scope: string): Promise<string | null>;
  /** Replaces the whole draft, and forgets what was appended to the old one. */
  save(scope: string, json: string): Promise<void>;
  /** What changed since the draft was saved whole: a few rows, in place of thousands. */
  append(scope: string, json: string): Promise<void>;
  loadAppended(scope: string): Promise<string[]>;
  /** Copies the picture, unless it is here already. */
  putPhoto(scope: string, id: string, from: string): Promise<void>;
  hasPhoto(scope: string, id: string): Promise<boolean>;
  removePhoto(scope: string, id: string): Promise<void>;
  photoUri(scope: string, id: string): Promise<StoredPhoto>;
}

const PHOTO_MISSING = 'The saved photo is missing. Add it again before processing.';
const PHOTO_NOT_SAVED = 'The photo could not be saved. Check device storage.';

function assertPhotoId(id: string): void {
  if (!/^[A-Za-z0-9-]+$/.test(id)) throw new Error('Invalid local photo identifier.');
}

interface Shelf {
  get(key: string): Promise<unknown>;
  set(key: string, value: unknown): Promise<void>;
  remove(key: string): Promise<void>;
  /** The draft and the end of its appended changes, at once. */
  replace(scope: string, json: string): Promise<void>;
  append(scope: string, json: string): Promise<void>;
  changes(scope: string): Promise<string[]>;
}

const documentKey = (scope: string) => `draft:${scope}`;
const changesKey = (scope: string) => `changes:${scope}`;
const photoKey = (scope: string, id: string) => `photo:${scope}/${id}`;

/** The changes of a draft, in the order in which they were appended. */
const changesOf = (scope: string) => IDBKeyRange.bound(`${changesKey(scope)}\n`, `${changesKey(scope)}\n\uffff`);

let appended = 0;

/** Ended at once, a change holds even if the page goes the next moment: a tab that is closed saves its last words. */
const write = (use: UseStore, change: (store: IDBObjectStore) => void): Promise<void> =>
  use('readwrite', (store) => {
    change(store);
    const ended = promisifyRequest(store.transaction);
    store.transaction.commit();
    return ended;
  });

function browserShelf(): Shelf {
  const use = createStore('product-intake', 'entries');
  return {
    get: (key) => get(key, use),
    set: (key, value) => write(use, (store) => store.put(value, key)),
    remove: (key) => del(key, use),
    replace: (scope, json) =>
      write(use, (store) => {
        store.put(json, documentKey(scope));
        store.delete(changesOf(scope));
      }),
    async append(scope, json) {
      const number = [Date.now(), ++appended].map((part) => String(part).padStart(15, '0')).join('-');
      await write(use, (store) => store.put(json, `${changesKey(scope)}\n${number}`));
    },
    changes: (scope) => use('readonly', (store) => promisifyRequest(store.getAll(changesOf(scope)))),
  };
}

/** Scripts and tests have no such database. */
function memoryShelf(): Shelf {
  const entries = new Map<string, unknown>();
  const changes = new Map<string, string[]>();
  return {
    get: async (key) => entries.get(key),
    set: async (key, value) => void entries.set(key, value),
    remove: async (key) => void entries.delete(key),
    async replace(scope, json) {
      entries.set(documentKey(scope), json);
      changes.delete(scope);
    },
    append: async (scope, json) => void changes.set(scope, [...(changes.get(scope) ?? []), json]),
    changes: async (scope) => changes.get(scope) ?? [],
  };
}

/** Holds the name for this tab until it is released. Without browser locks there are no other tabs. */
function holdLock(name: string): Promise<() => void> {
  const locks = typeof navigator === 'undefined' ? undefined : navigator.locks;
  if (!locks) return Promise.resolve(() => {});
  return new Promise((resolve, reject) => {
    locks.request(name, () => new Promise<void>((release) => resolve(release))).catch(reject);
  });
}

function createCaptureStorage(): CaptureStorage {
  const shelf = typeof indexedDB === 'undefined' ? memoryShelf() : browserShelf();
  const photo = async (scope: string, id: string) => {
    assertPhotoId(id);
    const stored = await shelf.get(photoKey(scope, id));
    return stored instanceof Blob && stored.size > 0 ? stored : null;
  };
  return {
    isLeaving: () => currentAppState() !== 'active',
    claim: (scope) => holdLock(`product-intake:${scope}`),
    load: async (scope) => {
      const text = await shelf.get(documentKey(scope));
      return typeof text === 'string' ? text : null;
    },
    save: (scope, json) => shelf.replace(scope, json),
    append: (scope, json) => shelf.append(scope, json),
    loadAppended: (scope) => shelf.changes(scope),
    hasPhoto: async (scope, id) => (await photo(scope, id)) !== null,
    async putPhoto(scope, id, from) {
      if (await photo(scope, id)) return;
      const address = (await photoFiles.drawable(from)) ?? from;
      const copy = await (await fetch(address)).blob();
      if (!copy.size) throw new Error(PHOTO_NOT_SAVED);
      await shelf.set(photoKey(scope, id), copy);
    },
    async removePhoto(scope, id) {
      assertPhotoId(id);
      await shelf.remove(photoKey(scope, id));
      await shelf.remove(photoKey(scope, `${id}-preview`));
    },
    async photoUri(scope, id) {
      const stored = await photo(scope, id);
      if (!stored) throw new Error(PHOTO_MISSING);
      const uri = URL.createObjectURL(stored);
      return { uri, release: () => URL.revokeObjectURL(uri) };
    },
  };
}

let storage: Promise<CaptureStorage> | undefined;

export function intakeCaptureStorage(): Promise<CaptureStorage> {
  storage ??= Promise.resolve(createCaptureStorage());
  return storage;
}
