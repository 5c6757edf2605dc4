import { recoverCapturePhotos } from '@/lib/intake/capture-photos';
import { messageOr } from '@/lib/values/error-message';
import { type CaptureStorage, intakeCaptureStorage } from '@/platform/files/capture-storage';
import {
  changeText,
  type DraftSnapshot,
  draftSnapshot,
  ROW_REVISION,
  readDraftDocument,
  sameDraftSnapshot,
  snapshotText,
} from './draft-document';
import type { IntakeDraftState } from './draft-state';

// One draft, open in one place at a time. Whoever opens it again takes it over, with all that was saved.

export const REOPENED_MESSAGE = 'This draft was reopened elsewhere. Reload to continue.';
const DRAFT_CLOSED_MESSAGE = 'This draft is closed. Reopen it to continue.';
const NOT_LOADED_MESSAGE = 'The draft has not loaded. Reload before making changes.';
const NOT_RESTORED_MESSAGE = 'Could not restore the draft. Reload before making changes.';

/** A draft that was open in this tab a moment ago is free by then. */
const ELSEWHERE_AFTER_MS = 700;

/** A change of this many rows is appended; more are written with the whole draft. */
const MOST_APPENDED_ROWS = 50;
/** Then the whole is written again, so that opening a draft stays quick. */
const MOST_APPENDED = 400;

export interface IntakeDraft {
  readonly loaded: boolean;
  readonly saveError: string;
  /** Another tab holds the draft, and this one waits. */
  readonly isElsewhere: boolean;
  readonly state: IntakeDraftState;
  /** Applied to the newest state; the draft isn't stored by it. */
  update(change: (state: IntakeDraftState) => Partial<IntakeDraftState>): void;
  /** Settles once the draft is on the device. */
  save(): Promise<void>;
  /** Takes the draft back after another place opened it. */
  reclaim(): void;
  close(): void;
  subscribe(listener: () => void): () => void;
}

interface Holder {
  owner: object;
  /** Saves what it has and lets go of the draft. */
  leave: () => Promise<void>;
}

/** Whoever opened a draft last holds it, and nobody else may write it. */
const holders = new Map<string, Holder>();
/** The latest save of each draft: one ends before the next begins. */
const saves = new Map<string, Promise<void>>();

const nothing = () => {};
const settled = (work: Promise<unknown> | undefined): Promise<void> => Promise.resolve(work).then(nothing, nothing);

const EMPTY: IntakeDraftState = {
  rows: [],
  nameStyle: 'unit-size',
  captureRowId: null,
  imports: [],
  imported: [],
  wizard: { stage: 'profile', visited: [], decisions: {} },
};

interface Lease {
  store: CaptureStorage;
  unlock: () => void;
}

export function openIntakeDraft(scope: string, currency?: string): IntakeDraft {
  const owner = {};
  const listeners = new Set<() => void>();
  let state = EMPTY;
  let saveError = '';
  let loaded = false;
  let rev = ROW_REVISION;
  let lease: Lease | null = null;
  let written: DraftSnapshot | null = null;
  let appended = 0;
  /** A save failed, so a change can't be appended to what is on the device. */
  let isBroken = false;
  /** Each opening has its number, so that a late answer of an earlier one is dropped. */
  let opening = 0;
  let predecessor: Promise<void> = Promise.resolve();
  let isElsewhere = false;

  const holdsScope = () => holders.get(scope)?.owner === owner;
  const tell = () => {
    for (const listener of listeners) listener();
  };

  function store(target: CaptureStorage): Promise<void> {
    const snapshot = draftSnapshot({ ...state, rev: Math.max(rev, ROW_REVISION) });
    const latest = saves.get(scope);
    if (latest && written && sameDraftSnapshot(written, snapshot)) return latest;
    const change = written && appended < MOST_APPENDED ? changeText(written, snapshot, MOST_APPENDED_ROWS) : null;
    appended = change ? appended + 1 : 0;
    written = snapshot;
    const saved = settled(target.isLeaving() ? undefined : latest)
      .then(async () => {
        if (change && !isBroken) return target.append(scope, change);
        await target.save(scope, snapshotText(snapshot));
        isBroken = false;
      })
      .catch((error) => {
        // What is on the device now isn't known: the next save writes the whole.
        written = null;
        isBroken = true;
        throw error;
      });
    saves.set(scope, saved);
    return saved;
  }

  async function claim(storage: CaptureStorage, isCurrent: () => boolean): Promise<() => void> {
    const say = (waits: boolean) => {
      if (isElsewhere === waits || !isCurrent()) return;
      isElsewhere = waits;
      tell();
    };
    const notice = setTimeout(() => say(true), ELSEWHERE_AFTER_MS);
    try {
      return await storage.claim(scope);
    } finally {
      clearTimeout(notice);
      say(false);
    }
  }

  async function open(): Promise<void> {
    const mine = ++opening;
    const isCurrent = () => mine === opening;
    predecessor = settled(holdsScope() ? undefined : holders.get(scope)?.leave());
    holders.set(scope, { owner, leave });
    saveError = '';
    // One that couldn't be read is still held here.
    lease?.unlock();
    lease = null;
    await predecessor;
    try {
      const storage = await intakeCaptureStorage();
      const unlock = await claim(storage, isCurrent);
      if (!isCurrent()) return unlock();
      lease = { store: storage, unlock };
      await settled(saves.get(scope));
      const text = await storage.load(scope);
      const stored = readDraftDocument(text, await storage.loadAppended(scope), currency);
      const rows = await recoverCapturePhotos(stored.rows, scope, storage);
      if (!isCurrent()) return;
      const { rev: storedRev, isOlder, ...read } = stored;
      state = { ...read, rows };
      rev = storedRev;
      written = null;
      loaded = true;
      tell();
      if (isOlder) await settled(store(storage));
    } catch (error) {
      if (!isCurrent()) return;
      saveError = messageOr(error, NOT_RESTORED_MESSAGE);
      tell();
    }
  }

  async function leave(): Promise<void> {
    opening += 1;
    // Whoever comes next reads only what all before it have saved.
    await predecessor;
    const held = lease;
    lease = null;
    if (held && loaded) await settled(store(held.store));
    loaded = false;
    held?.unlock();
    if (!holdsScope()) saveError = REOPENED_MESSAGE;
    tell();
  }

  void open();
  return {
    get loaded() {
      return loaded;
    },
    get saveError() {
      return saveError;
    },
    get isElsewhere() {
      return isElsewhere;
    },
    get state() {
      return state;
    },
    update(change) {
      state = { ...state, ...change(state) };
      tell();
    },
    async save() {
      const holder = holders.get(scope);
      if (holder && holder.owner !== owner) throw new Error(REOPENED_MESSAGE);
      if (!holder || !lease) throw new Error(DRAFT_CLOSED_MESSAGE);
      if (!loaded) throw new Error(NOT_LOADED_MESSAGE);
      await store(lease.store);
    },
    reclaim: () => void open(),
    close() {
      void leave().then(() => {
        if (holdsScope()) holders.delete(scope);
      });
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
