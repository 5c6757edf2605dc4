/*
 * Keeps the JSON record that ties each asset to its file on the device, and clears the folder of
 * files the record doesn't name. Trouble with reading, writing or deleting is logged and not
 * thrown, so it can't stop the caching around it.
 */
import { nowIso } from '@/lib/dates/time';
import { isRecord } from '@/lib/values/guards';
import type { MediaFolder } from '@/platform/files/media-folder';
import { isSafeName, MANIFEST_NAME } from './file-names';

export interface MediaEntry {
  filename: string;
  url?: unknown;
  checksum?: unknown;
  [about: string]: unknown;
}

/** By the key of their asset. */
export type MediaEntries = Map<string, MediaEntry>;

/**
 * An entry whose file name fails the check is dropped, so a damaged manifest can't point outside
 * the folder or at the manifest itself.
 */
const isEntry = (pair: [string, unknown]): pair is [string, MediaEntry] =>
  isRecord(pair[1]) && typeof pair[1].filename === 'string' && isSafeName(pair[1].filename);

export async function readManifest(folder: MediaFolder): Promise<MediaEntries> {
  try {
    // A folder without a manifest counts as empty and gives no warning; text that isn't JSON does.
    const manifest: unknown = JSON.parse((await folder.readText(MANIFEST_NAME)) ?? '{}');
    return new Map(
      isRecord(manifest) && isRecord(manifest.entries) ? Object.entries(manifest.entries).filter(isEntry) : [],
    );
  } catch (error) {
    console.warn('[Bootstrap] Failed to read media manifest, rebuilding', error);
    return new Map();
  }
}

export async function writeManifest(folder: MediaFolder, storeId: string, entries: MediaEntries): Promise<void> {
  const manifest = { storeId, updatedAt: nowIso(), entries: Object.fromEntries(entries) };
  await folder
    .writeText(MANIFEST_NAME, JSON.stringify(manifest, null, 2))
    .catch((error) => console.warn('[Bootstrap] Failed to write media manifest', error));
}

/** Whatever no entry names goes: files of assets that are gone, and downloads that were cut off. */
export async function pruneFolder(folder: MediaFolder, entries: MediaEntries): Promise<void> {
  const kept = new Set([MANIFEST_NAME, ...[...entries.values()].map(({ filename }) => filename)]);
  const names = await folder
    .list()
    .catch((error) => console.warn('[Bootstrap] Failed to prune media directory', error));
  // If listing failed, names is undefined and nothing is removed.
  for (const name of names ?? []) {
    if (kept.has(name)) continue;
    // Caught one by one, so a file that can't be deleted doesn't keep the others from going.
    await folder.remove(name).catch((error) => console.warn('[Bootstrap] Failed to remove orphaned media file', error));
  }
}
