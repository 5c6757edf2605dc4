import { create } from 'zustand';
import { createTabChannel } from '@/db/driver/cross-tab';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { PARKED_TILL_CAP, type ParkedTillSession, parseParkedTillSessions } from '@/lib/cart/parked-till';
import { readRecord } from '@/lib/values/server-row';
import { keyValueStore } from '@/platform/storage/key-value';
import { withSharedKeys } from '@/platform/storage/shared-keys';

export const PARKED_TILLS_STORAGE_KEY = 'pos-parked-tills-v1';

type Sessions = ParkedTillSession[];
type Change = (sessions: Sessions) => Sessions;

export interface ParkedTillStore {
  /** Of all users and outlets, in the order of parking. */
  sessions: Sessions;
  addSession(session: ParkedTillSession): { ok: true; session: ParkedTillSession } | { ok: false; reason: 'cap' };
  removeSession(id: string): ParkedTillSession | null;
  clearSessionsForUser(userId: string): void;
  clearAllSessions(): void;
  sessionsFor(userId: string, storeId: string): Sessions;
}

export const useParkedTillStore = create<ParkedTillStore>()((_set, get) => ({
  sessions: [],
  addSession(session) {
    if (get().sessionsFor(session.userId, session.storeId).length >= PARKED_TILL_CAP)
      return { ok: false, reason: 'cap' };
    changeParkedTills((sessions) => [...sessions.filter(({ id }) => id !== session.id), session]);
    return { ok: true, session };
  },
  removeSession(sessionId) {
    const session = get().sessions.find(({ id }) => id === sessionId) ?? null;
    changeParkedTills((sessions) => sessions.filter(({ id }) => id !== sessionId));
    return session;
  },
  clearSessionsForUser: (userId) =>
    changeParkedTills((sessions) => sessions.filter((session) => session.userId !== userId)),
  clearAllSessions: () => changeParkedTills(() => []),
  sessionsFor: (userId, storeId) =>
    get().sessions.filter((session) => session.userId === userId && session.storeId === storeId),
}));

// The tabs of a browser share the list. So no tab writes its own copy: it makes its change to the stored one, in turn.

const inTurn = createKeyedQueue();
const otherTabs = createTabChannel<Sessions>('parked-tills', parseParkedTillSessions);

/** Shown already, and not stored yet. */
const unstored: Change[] = [];

const withUnstored = (stored: Sessions) => unstored.reduce((sessions, change) => change(sessions), stored);
const show = (stored: Sessions) => useParkedTillStore.setState({ sessions: withUnstored(stored) });

export function changeParkedTills(change: Change): void {
  unstored.push(change);
  useParkedTillStore.setState(({ sessions }) => ({ sessions: change(sessions) }));
  flushParkedTills().catch((error) => console.warn('[ParkedTills] The list could not be kept', error));
}

const store = (sessions: Sessions) =>
  keyValueStore.setItem(PARKED_TILLS_STORAGE_KEY, JSON.stringify({ state: { sessions }, version: 0 }));

/** Has the stored list to itself, across tabs, and stores what the work makes of it. The work may store a step between. */
export function withStoredParkedTills(
  work: (sessions: Sessions, storeMeanwhile: typeof store) => Sessions | Promise<Sessions>,
): Promise<void> {
  const inLock = async () => {
    const state = readRecord(readRecord(await keyValueStore.getItem(PARKED_TILLS_STORAGE_KEY))?.state);
    const stored = parseParkedTillSessions(state?.sessions);
    const taken = unstored.length;
    const sessions = await work(withUnstored(stored), store);
    if (sessions !== stored) {
      await store(sessions);
      otherTabs.post(sessions);
    }
    unstored.splice(0, taken);
    show(sessions);
  };
  return inTurn(PARKED_TILLS_STORAGE_KEY, () => withSharedKeys(PARKED_TILLS_STORAGE_KEY, inLock));
}

export const flushParkedTills = (): Promise<void> => withStoredParkedTills((sessions) => sessions);

otherTabs.subscribe(show);
flushParkedTills().catch((error) => console.warn('[ParkedTills] The list could not be read', error));
