import { createTabChannel } from '@/db/driver/cross-tab';
import { nowIso } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';

type SyncHealthStatus = 'healthy' | 'warning' | 'error' | 'syncing';

export interface SyncHealthState {
  status: SyncHealthStatus;
  isSyncing: boolean;
  /** When the last cycle succeeded, by the server's clock where it told its time. */
  lastSuccessfulSync: string | null;
  pendingCount: number;
  /** Refused changes as last counted, and one more for every cycle that failed since. */
  failedCount: number;
  needsReviewCount: number;
  lastError: string | null;
}

export type SyncHealthListener = (state: SyncHealthState) => void;
export type SyncActivityListener = (isSyncing: boolean) => void;

const HEALTH_STATE_KEY = 'sync:health_state';

const START_STATE: SyncHealthState = {
  status: 'healthy',
  isSyncing: false,
  lastSuccessfulSync: null,
  pendingCount: 0,
  failedCount: 0,
  needsReviewCount: 0,
  lastError: null,
};

function healthStatus({ failedCount, pendingCount, isSyncing }: SyncHealthState): SyncHealthStatus {
  if (failedCount > 5) return 'error';
  if (pendingCount > 10 || failedCount > 0) return 'warning';
  return isSyncing ? 'syncing' : 'healthy';
}

/** A listener that fails must not make the sync cycle fail that it hears of. */
function tellAll<T>(listeners: readonly ((news: T) => void)[], news: T): void {
  for (const listener of [...listeners]) {
    try {
      listener(news);
    } catch (error) {
      console.error('[syncEvents] A listener failed', error);
    }
  }
}

/** One tab syncs for all, and each shows how that goes. */
const otherTabs = createTabChannel<Partial<SyncHealthState>>('sync-health', (data) => (isRecord(data) ? data : null));

/** Tells the rest of the application when a sync cycle starts and ends, and how this device's sync is doing. */
export class SyncEventEmitter {
  #state = START_STATE;
  /** What was said since the start is newer than the stored record. */
  #news: Partial<SyncHealthState> = {};
  #healthListeners: SyncHealthListener[] = [];
  #activityListeners: SyncActivityListener[] = [];
  /** Writes go out one after the other, or an older record could be the last one stored. */
  #lastWrite: Promise<void> = Promise.resolve();

  /** Takes up the record of the last run. */
  async init(): Promise<void> {
    try {
      const stored = await keyValueStore.getItem(HEALTH_STATE_KEY);
      if (!stored) return;
      const parsed: unknown = JSON.parse(stored);
      if (isRecord(parsed)) this.#state = { ...START_STATE, ...parsed, isSyncing: false, ...this.#news };
    } catch (error) {
      console.warn('[syncEvents] Failed to load health state:', error);
    }
  }

  emit(isSyncing: boolean): void {
    this.#change({ isSyncing });
    tellAll(this.#activityListeners, isSyncing);
    this.notifyAll();
  }

  updateHealth(patch: Partial<SyncHealthState>): void {
    this.hearHealth(patch);
    void this.persist();
    otherTabs.post(patch);
  }

  /** What another tab has stored and told. */
  hearHealth(patch: Partial<SyncHealthState>): void {
    this.#change({ ...patch, status: healthStatus({ ...this.#state, ...patch }) });
    this.notifyAll();
  }

  #change(patch: Partial<SyncHealthState>): void {
    this.#state = { ...this.#state, ...patch };
    this.#news = { ...this.#news, ...patch };
  }

  recordSyncSuccess(serverTimestamp?: string | null): void {
    this.updateHealth({ lastSuccessfulSync: serverTimestamp || nowIso() });
  }

  recordSyncFailure(message?: string | null): void {
    this.updateHealth({ failedCount: this.#state.failedCount + 1, lastError: message || 'Sync failed' });
  }

  setPendingCount(pendingCount: number): void {
    this.updateHealth({ pendingCount });
  }

  getState(): SyncHealthState {
    return { ...this.#state };
  }

  notifyAll(): void {
    tellAll(this.#healthListeners, this.#state);
  }

  persist(): Promise<void> {
    this.#lastWrite = this.#lastWrite
      .then(() => keyValueStore.setItem(HEALTH_STATE_KEY, JSON.stringify(this.#state)))
      .catch(() => {
        // The record in memory holds; the next update writes again.
      });
    return this.#lastWrite;
  }

  /** Calls the listener at once with the present state, then at every change. */
  subscribeHealth(listener: SyncHealthListener): () => void {
    this.#healthListeners.push(listener);
    listener(this.#state);
    return () => {
      this.#healthListeners = this.#healthListeners.filter((known) => known !== listener);
    };
  }

  /** Calls the listener whenever a cycle starts (true) or ends (false), not on subscribing. */
  subscribe(listener: SyncActivityListener): () => void {
    this.#activityListeners.push(listener);
    return () => {
      this.#activityListeners = this.#activityListeners.filter((known) => known !== listener);
    };
  }
}

export const syncEvents = new SyncEventEmitter();
void syncEvents.init();
otherTabs.subscribe((patch) => syncEvents.hearHealth(patch));
