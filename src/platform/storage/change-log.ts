import { entries, get, promisifyRequest, setMany, type UseStore } from 'idb-keyval';
import { nextTask } from '../next-task';
import { noteFailedWrite } from './no-room';

// Chromium writes local storage to the disk up to a minute late, and a power cut takes that minute with it: what was rung
// up last, or a photo that waits for the network. So each key's last change also stands in a log that is on the disk at once.
// Changes are numbered, and a start at which local storage has a lower number than the log brings it up to date.

const NUMBER_KEY = 'storage:last_change';
/** A browser that doesn't answer must not keep the till from starting. */
const PATIENCE_MS = 3000;

interface Change {
  number: number;
  /** Null where the key was removed. */
  value: string | null;
}

let database: Promise<IDBDatabase> | undefined;

async function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open('key-value-log');
  request.onupgradeneeded = () => request.result.createObjectStore('changes');
  const opened = await promisifyRequest(request);
  opened.onclose = () => {
    database = undefined;
  };
  return opened;
}

const log: UseStore = async (mode, work) => {
  database ??= openDatabase().catch((error) => {
    // There may be room for it later.
    database = undefined;
    throw error;
  });
  return work((await database).transaction('changes', mode, { durability: 'strict' }).objectStore('changes'));
};

const lastNumber = (storage: Storage) => Number(storage.getItem(NUMBER_KEY));

const unwritten = new Map<string, Change | number>();

/** After the change itself. Nobody waits for the log. */
export function logChange(storage: Storage, key: string, value: string | null): void {
  if (typeof indexedDB === 'undefined') return;
  // A clock that was set back counts on.
  const number = Math.max(Date.now(), lastNumber(storage) + 1);
  if (unwritten.size === 0) nextTask(() => void write());
  unwritten.set(key, { number, value }).set(NUMBER_KEY, number);
  try {
    storage.setItem(NUMBER_KEY, String(number));
  } catch {
    // Where there is no room for a number, the log is ahead, and says what local storage says.
  }
}

/** What was changed at one go stands together: a session is never half one person's and half another's. */
async function write(): Promise<void> {
  const changes = [...unwritten];
  unwritten.clear();
  try {
    await setMany(changes, log);
  } catch (error) {
    const keys = changes.map(([key]) => key);
    console.warn('[Storage] A power cut could now take this with it:', keys, error);
    noteFailedWrite(error);
  }
}

export async function restoreLostChanges(storage: Storage): Promise<void> {
  if (typeof indexedDB === 'undefined') return;
  const tooLate = new Promise<'too late'>((resolve) => setTimeout(resolve, PATIENCE_MS, 'too late'));
  try {
    const last = await Promise.race([get<number>(NUMBER_KEY, log), tooLate]);
    if (typeof last !== 'number' || last <= lastNumber(storage)) return;
    const changes = await Promise.race([entries<string, Change>(log), tooLate]);
    if (changes === 'too late') return;
    // Looked at again, and at one go: another tab may have done this meanwhile, and have written since.
    const known = lastNumber(storage);
    const lost = changes.filter(([key, { number }]) => key !== NUMBER_KEY && number > known);
    for (const [key, { value }] of lost) {
      if (value === null) storage.removeItem(key);
      else storage.setItem(key, value);
    }
    if (last > known) storage.setItem(NUMBER_KEY, String(last));
  } catch (error) {
    console.warn('[Storage] What a power cut may have taken was not looked for', error);
  }
}
