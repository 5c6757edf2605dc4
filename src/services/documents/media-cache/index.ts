/*
 * Downloads the media files a snapshot lists into the store's folder and reports progress as text.
 * The earlier manifest helps decide for each asset whether its file can be kept or must be
 * fetched, and the entries gathered on the way then decide which files survive pruning and make up
 * the new manifest. One summary object is filled in as the work goes on, and a shared finishing
 * step reports, logs and returns it. A failed asset is counted and passed over, so the rest still
 * load.
 */
import { delay, nowIso } from '@/lib/dates/time';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { type MediaFolder, mediaFolderOf } from '@/platform/files/media-folder';
import { newFileName } from './file-names';
import { type MediaEntries, type MediaEntry, pruneFolder, readManifest, writeManifest } from './manifest';

export interface MediaCacheSummary {
  total: number;
  downloaded: number;
  reused: number;
  failed: number;
  /** Without an address. */
  skipped: number;
  failedAssets: string[];
  finalMessage: string;
}

type Report = (text: string) => void;

/** Brings a snapshot's media files onto the device, one by one. Fails only when their folder can't be made. */
export async function cacheBootstrapMedia(
  storeId: string,
  assets: readonly ServerRow[],
  onProgress: Report,
  folder = mediaFolderOf(storeId),
): Promise<MediaCacheSummary> {
  const summary: MediaCacheSummary = {
    total: assets.length,
    downloaded: 0,
    reused: 0,
    failed: 0,
    skipped: 0,
    failedAssets: [],
    finalMessage: '',
  };
  const finish = async (finalMessage: string, pauseMs = 0) => {
    onProgress(finalMessage);
    await delay(pauseMs);
    logSummary(storeId, summary);
    return { ...summary, finalMessage };
  };

  if (assets.length === 0) return finish('No media assets to cache.', 150);
  if (!folder) {
    console.warn('[Bootstrap] Unable to access device storage; skipping media cache');
    summary.failed = assets.length;
    // An asset with neither name nor address adds nothing here, so this list can be shorter than
    // the failed count.
    summary.failedAssets = assets.flatMap(({ filename, url }) => filledText(filename) ?? filledText(url) ?? []);
    return finish('Device storage unavailable. Media files will download when storage is accessible.', 250);
  }
  await folder.create();
  const entries = await cacheEach(folder, assets, summary, onProgress);
  // Pruning needs the complete entries: with only some of them it would delete files that are
  // still wanted.
  await pruneFolder(folder, entries);
  await writeManifest(folder, storeId, entries);
  return finish(closingText(summary));
}

async function cacheEach(
  folder: MediaFolder,
  assets: readonly ServerRow[],
  summary: MediaCacheSummary,
  report: Report,
): Promise<MediaEntries> {
  const earlier = await readManifest(folder);
  // Names from the earlier manifest are taken from the start, so a new asset can't overwrite the
  // file of a known one that comes later in the list.
  const inUse = new Set([...earlier.values()].map(({ filename }) => filename));
  const entries: MediaEntries = new Map();
  for (const [index, asset] of assets.entries()) {
    const count = `(${index + 1}/${assets.length})`;
    const url = filledText(asset.url);
    if (!url) {
      summary.skipped += 1;
      report(`Skipping invalid asset ${count}…`);
      continue;
    }
    const { entityType, entityId, productId, checksum = null, mimeType = null } = asset;
    // The key has to stay the same from pass to pass, since the earlier entry is looked up by it.
    // The address serves only when there is no id of any kind.
    const key = String(asset.id ?? entityId ?? productId ?? url);
    const old = earlier.get(key);
    // A known asset keeps its file name even if its address has changed, so the new download takes
    // the place of the old file.
    const filename = old?.filename ?? newFileName(asset, url, index + 1, inUse);
    const shownName = filledText(asset.filename) ?? filename;
    const entry = {
      url,
      checksum,
      path: folder.pathOf(filename),
      filename,
      entityType,
      entityId,
      productId,
      updatedAt: nowIso(),
      mimeType,
    };
    report(`Caching ${shownName} ${count}…`);
    try {
      // A matching entry isn't enough, since the file itself may be missing from the folder.
      const isKept = isUnchanged(entry, old) && (await folder.has(filename));
      if (!isKept) await downloadWhole(folder, url, filename);
      summary[isKept ? 'reused' : 'downloaded'] += 1;
      inUse.add(filename);
      entries.set(key, entry);
    } catch (error) {
      console.warn(`[Bootstrap] Failed to cache asset from ${url}`, error);
      report(`Failed to cache ${shownName}. Continuing…`);
      // A new asset that fails gets no entry, so the next pass treats it as new again.
      summary.failed += 1;
      summary.failedAssets.push(shownName);
      // An older picture is better than none.
      if (old) entries.set(key, old);
    }
  }
  return entries;
}

/** Without an older entry, only a file that has no checksum to be held against is taken as found. */
const isUnchanged = (entry: MediaEntry, old: MediaEntry | undefined) =>
  old ? old.url === entry.url && (old.checksum ?? null) === entry.checksum : entry.checksum === null;

/**
 * Downloads under a temporary name and renames at the end, so a download that breaks off leaves an
 * older file under the proper name untouched. The caller gets the first error; a failed cleanup
 * only warns.
 */
async function downloadWhole(folder: MediaFolder, url: string, name: string): Promise<void> {
  const unfinished = `${name}.tmp-${Date.now()}`;
  try {
    await folder.download(url, unfinished);
    await folder.rename(unfinished, name);
  } catch (error) {
    await folder
      .remove(unfinished)
      .catch((failure) => console.warn('[Bootstrap] Failed cleaning up temp download', failure));
    throw error;
  }
}

function closingText({ total, downloaded, reused, failed }: MediaCacheSummary): string {
  const rest =
    failed === 0
      ? 'All media files are ready for offline use.'
      : `${failed} ${failed === 1 ? 'file' : 'files'} will retry when you're back online.`;
  // Skipped assets count in the total only: one reused, one downloaded, one failed and one skipped
  // give 2/4.
  return `Cached ${downloaded + reused}/${total} media files. ${rest}`;
}

/**
 * The closing text is taken out of the counts because it was already reported, and at most five
 * failed names are logged.
 */
function logSummary(storeId: string, { failedAssets, finalMessage: _text, ...counts }: MediaCacheSummary): void {
  const about = { storeId, ...counts, failedSamples: failedAssets.slice(0, 5) };
  if (counts.failed === 0) console.info('[Bootstrap] Media cache completed', about);
  else console.warn('[Bootstrap] Media cache completed with issues', about);
}
