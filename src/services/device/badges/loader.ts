import { currentAppState, subscribeToAppState } from '@/platform/app/app-state';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { syncEvents } from '@/stores/sync-events';

/** The sale's own screen comes first, and a burst of changes brings one count. */
const SETTLE_MS = 300;
const EVERY_MS = 300_000;
const LEAST_PAUSE_MS = 2000;
const MOST_CHANGES_KEPT = 50;

interface BadgeRule<Subject, Count> {
  name: string;
  /** With the changes since the last count, or null when anything may have changed. */
  count(subject: Subject, changes: readonly LocalDataEvent[] | null): Promise<Count>;
  isChangedBy?(event: LocalDataEvent): boolean;
  /** For what a cycle changes without telling the screens. */
  afterSync?: boolean;
  everyMs?: number;
}

export interface Badge<Subject, Count> {
  /** Counts for as long as anybody follows, once for all of them. */
  follow(subject: Subject, listener: () => void): () => void;
  /** Undefined until the first answer. */
  read(subject: Subject): Count | undefined;
  recount(subject: Subject): void;
}

export const inTables =
  (...names: string[]) =>
  ({ tables }: LocalDataEvent): boolean =>
    tables.some((table) => names.includes(table));

/** A figure that the frame shows in several places. Its subject, plain data, says whose it is. */
export function defineBadge<Subject, Count>(rule: BadgeRule<Subject, Count>): Badge<Subject, Count> {
  const counters = new Map<string, Counter<Count>>();
  return {
    follow(subject, listener) {
      const key = JSON.stringify(subject);
      const counter = counters.get(key) ?? startCounter(rule, subject);
      counters.set(key, counter);
      counter.listeners.add(listener);
      return () => {
        counter.listeners.delete(listener);
        // Another screen's frame may follow at once, and a count goes through every product.
        setTimeout(() => {
          if (counter.listeners.size > 0 || counters.get(key) !== counter) return;
          counter.stop();
          counters.delete(key);
        }, SETTLE_MS);
      };
    },
    read: (subject) => counters.get(JSON.stringify(subject))?.value,
    recount: (subject) => counters.get(JSON.stringify(subject))?.markStale(),
  };
}

interface Counter<Count> {
  value?: Count;
  listeners: Set<() => void>;
  markStale(): void;
  stop(): void;
}

/** One count at a time, none in the background. A change during a count brings one more; a failure keeps the last. */
function startCounter<Subject, Count>(rule: BadgeRule<Subject, Count>, subject: Subject): Counter<Count> {
  let isStale = true;
  let changes: LocalDataEvent[] | null = null;
  let isBusy = false;
  let countedAt = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function schedule(waitMs: number): void {
    if (isBusy || !isStale || currentAppState() !== 'active') return;
    isBusy = true;
    timer = setTimeout(countOnce, waitMs);
  }

  async function countOnce(): Promise<void> {
    isStale = false;
    countedAt = Date.now();
    const counted = changes;
    changes = [];
    await rule.count(subject, counted).then(publish, (error) => {
      console.warn(`[badges] Could not count ${rule.name}`, error);
      changes = null;
    });
    isBusy = false;
    schedule(SETTLE_MS);
  }

  function publish(value: Count): void {
    if (JSON.stringify(value) === JSON.stringify(counter.value)) return;
    counter.value = value;
    for (const listener of [...counter.listeners]) listener();
  }

  function markStale(change?: LocalDataEvent): void {
    changes = change && changes && changes.length < MOST_CHANGES_KEPT ? [...changes, change] : null;
    isStale = true;
    schedule(SETTLE_MS);
  }

  const interval = setInterval(() => markStale(), rule.everyMs ?? EVERY_MS);
  const subscriptions = [
    localDataEvents.subscribe((event) => rule.isChangedBy?.(event) && markStale(event)),
    syncEvents.subscribe((isSyncing) => !isSyncing && rule.afterSync && markStale()),
    subscribeToAppState(() => (isStale || Date.now() - countedAt >= LEAST_PAUSE_MS) && markStale()),
  ];
  const counter: Counter<Count> = {
    listeners: new Set(),
    markStale,
    stop() {
      isStale = false;
      clearTimeout(timer);
      clearInterval(interval);
      for (const unsubscribe of subscriptions) unsubscribe();
    },
  };
  schedule(0);
  return counter;
}
