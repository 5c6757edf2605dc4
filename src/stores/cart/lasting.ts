import { readRecord } from '@/lib/values/server-row';
import { textFile } from '@/platform/files/files';
import { keyValueStore } from '@/platform/storage/key-value';

// A browser writes its key-value store to the disk up to a minute late: after a power cut a cart would lack what was rung up
// last, and nobody would notice. So the till's sales stand in files too, and of the two the later one counts.

const copyOf = (key: string) => (typeof sessionStorage === 'undefined' ? null : textFile('documents', `${key}.json`));

const writtenAt = (text: string): number => Number(readRecord(text)?.writtenAt);

/** The text to write. */
export const stamped = (state: object): string => JSON.stringify({ state, version: 0, writtenAt: Date.now() });

export async function writeLasting(key: string, text: string): Promise<void> {
  await keyValueStore.setItem(key, text);
  await copyOf(key)
    ?.write(text)
    .catch((error) => console.warn('[Cart] A power cut could now take this with it:', key, error));
}

export interface Lasting {
  text: string;
  /** The browser died before it had written this, so whatever else it kept is as old. */
  isRescued: boolean;
}

export async function readLasting(key: string): Promise<Lasting | null> {
  const kept = await keyValueStore.getItem(key);
  const copy = await copyOf(key)
    ?.read()
    .catch(() => null);
  if (copy && (kept === null || writtenAt(copy) > writtenAt(kept))) return { text: copy, isRescued: true };
  return kept === null ? null : { text: kept, isRescued: false };
}

export async function removeLasting(key: string): Promise<void> {
  await keyValueStore.removeItem(key);
  await copyOf(key)?.remove();
}
