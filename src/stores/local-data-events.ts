import { createTabChannel } from '@/db/driver/cross-tab';
import { isRecord } from '@/lib/values/guards';

const SOURCES = ['local-write', 'background-sync', 'realtime-sync', 'bootstrap'] as const;
export type LocalDataSource = (typeof SOURCES)[number];

/** Says that rows of these local tables changed, so that whatever shows them reads them again. */
export interface LocalDataEvent {
  source: LocalDataSource;
  /** A short text naming the change, such as "shelf-label-updated". */
  reason: string;
  tables: readonly string[];
  /** The products touched, where the writer knows them. A pull names only those whose stock changed. */
  productIds?: readonly string[];
  /** Set where the change is told of by another tab. */
  isFromOtherTab?: true;
}

export type LocalDataListener = (event: LocalDataEvent) => void;

const listeners = new Set<LocalDataListener>();

/** All tabs of a browser sell on the same data. */
const otherTabs = createTabChannel<LocalDataEvent>('local-data-events', readEvent);
otherTabs.subscribe((event) => deliver({ ...event, isFromOtherTab: true }));

function readEvent(data: unknown): LocalDataEvent | null {
  if (!isRecord(data)) return null;
  const { reason, tables, productIds } = data;
  const source = SOURCES.find((known) => known === data.source);
  if (!source || typeof reason !== 'string' || !isTextList(tables)) return null;
  return { source, reason, tables, ...(isTextList(productIds) && { productIds }) };
}

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((item) => typeof item === 'string');

function deliver(event: LocalDataEvent): void {
  for (const listener of [...listeners]) {
    try {
      listener(event);
    } catch (error) {
      console.error('[localDataEvents] A listener failed', event.reason, error);
    }
  }
}

export const localDataEvents = {
  /** Call it after the commit. Reaches every subscriber in every tab, and never fails for the caller. */
  emit(event: LocalDataEvent): void {
    deliver(event);
    try {
      otherTabs.post(event);
    } catch (error) {
      console.error('[localDataEvents] The other tabs were not told', event.reason, error);
    }
  },

  subscribe(listener: LocalDataListener): () => void {
    listeners.add(listener);
    return () => {
      listeners.delete(listener);
    };
  },

  /** Only for what the other tabs say, not this one. */
  subscribeToOtherTabs: otherTabs.subscribe,
};
