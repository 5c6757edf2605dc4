import { createStore } from 'zustand/vanilla';
import { withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { createTabChannel } from '@/db/driver/cross-tab';
import { createSingleTimer } from '@/lib/async/single-timer';
import { filledText, readRecord } from '@/lib/values/server-row';
import { keyValueStore } from '@/platform/storage/key-value';

// Counts, deliveries and transfers while they are typed. They outlast their screen and a restart, until they are posted or
// discarded.

type Documents = Readonly<Record<string, object | null>>;

/** A burst of digits costs one write. */
const WRITE_DELAY_MS = 300;

const delayedWrite = createSingleTimer();
const unwritten = new Set<string>();

/** The release before kept the place beside what was typed. */
function readDocument(value: unknown): object | null {
  const document = readRecord(value);
  const { header, typedFor, route } = document ?? {};
  const [head, ends] = [readRecord(header), readRecord(route)];
  const id = filledText(head?.placeId) ?? filledText(typedFor) ?? filledText(ends?.fromPlaceId);
  return id ? { place: { id, toId: ends?.toPlaceId ?? ends?.toStoreId }, notes: ends?.notes, ...document } : document;
}

/** By name; null where none is in progress, and missing until it was read. */
export const keptDocuments = createStore<Documents>(() => ({}));

/** All tabs of a browser show the same: one that knew only its own copy would write that over the others'. */
const otherTabs = createTabChannel<Documents>('stock-documents', (data) => {
  const documents = readRecord(data);
  return (
    documents && Object.fromEntries(Object.entries(documents).map(([name, content]) => [name, readDocument(content)]))
  );
});
otherTabs.subscribe((changed) => keptDocuments.setState(changed));

export const KEPT_DOCUMENT = 'stock_document';

export const keptDocumentName = (kind: string, storeId: string, userId: string): string =>
  `${KEPT_DOCUMENT}:${kind}:${storeId}:${userId}`;

/** Never fails: what can't be read is begun anew. */
export async function loadKeptDocument(name: string): Promise<void> {
  await takeUpWhatWasLeft();
  const stored = await withLocalDb((db) => readAppState(db, name)).catch(() => null);
  if (!(name in keptDocuments.getState())) keptDocuments.setState({ [name]: readDocument(stored) });
}

export function keepDocument(name: string, content: object | null): void {
  keptDocuments.setState({ [name]: content });
  otherTabs.post({ [name]: content });
  unwritten.add(name);
  delayedWrite.arm(WRITE_DELAY_MS, () => void writeKeptDocuments());
}

/** Where the last digits wait while a page is loaded anew: it takes the database along before they are written. */
const LEFT_KEY = 'stock_documents:unwritten';

/** When nobody sees the application any more, which may be its end. */
export async function leaveKeptDocuments(): Promise<void> {
  if (unwritten.size === 0) return;
  const all = keptDocuments.getState();
  const left = Object.fromEntries([...unwritten].map((name) => [name, all[name]]));
  await keyValueStore
    .setItem(LEFT_KEY, JSON.stringify(left))
    .catch((error) => console.warn('[Stockloom] no room for what is typed', error));
  await writeKeptDocuments();
}

async function takeUpWhatWasLeft(): Promise<void> {
  const left = readRecord(await keyValueStore.getItem(LEFT_KEY));
  if (!left) return;
  for (const [name, content] of Object.entries(left)) {
    if (!(name in keptDocuments.getState())) keepDocument(name, readDocument(content));
  }
  await writeKeptDocuments();
}

/** At once: before a save, so that its key outlives a crash. */
export async function writeKeptDocuments(): Promise<void> {
  delayedWrite.disarm();
  const names = [...unwritten];
  const written: Record<string, object | null | undefined> = {};
  if (names.length === 0) return;
  try {
    await withDbTransaction(async (db) => {
      for (const name of names) {
        const content = keptDocuments.getState()[name];
        written[name] = content;
        await (content ? writeAppState(db, name, JSON.stringify(content)) : deleteAppState(db, name));
      }
    }, 'stock-documents');
    // Not before: the page may go during the write, and what was typed meanwhile is still to come.
    for (const name of names) if (keptDocuments.getState()[name] === written[name]) unwritten.delete(name);
    if (unwritten.size === 0) await keyValueStore.removeItem(LEFT_KEY);
  } catch (error) {
    console.warn('[Stockloom] could not keep what is typed', error);
  }
}
