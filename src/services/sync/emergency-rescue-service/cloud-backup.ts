/*
 * Keeps a copy of the unsent rows at the server, one pack for each outlet, and remembers in the
 * key-value store which outlets have one. An upload splits the device's pack by outlet, sends the
 * parts one after another, clears the listed outlets that no longer have rows, and only then
 * rewrites the list. Both uploads and deletes first ask mayReplace, so a backup that may belong to
 * another database is left alone. Server errors are turned into outcomes instead of being thrown,
 * except for the download, which must not pass off a failure as an empty result.
 */
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { refusedWith } from '@/lib/api/api-error';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { isRecord } from '@/lib/values/guards';
import { keyValueStore } from '@/platform/storage/key-value';
import { type ApiRequestOptions, apiClient } from '@/services/api';
import { readRescuePack } from './parse-pack';
import { buildRescuePack, type RescuePack, rowOwnerStoreId, withPackProofs } from './rescue-pack';

/** The outlets for which the server holds a backup of this device. */
const OWNERS_KEY = 'rescue:cloud-backup-owners:v1';

/** Nobody asked for these calls. The session may have run out, or give no access to another outlet. */
const QUIETLY: ApiRequestOptions = {
  skipSessionInvalidation: true,
  suppressPermissionDenied: true,
  suppressExpectedNotFoundLog: true,
};

/**
 * 'denied' means that trying again won't help: a 403, a 404 or a no from mayReplace. 'failed' is
 * anything else, and is left for the next time.
 */
type CloudOutcome = 'ok' | 'denied' | 'failed';

/** False for an outlet whose backup at the server may be another database's, and hasn't been restored. */
export type MayReplace = (storeId: string) => Promise<boolean>;

/** Each outlet gets only its own rows. True when all that this session may upload has arrived. */
export async function uploadOutletPacksToCloud(
  pack: RescuePack,
  items: readonly OutboxEntry[],
  mayReplace: MayReplace,
): Promise<boolean> {
  // Without items there are no groups: nothing is uploaded, the listed backups are cleared, and
  // the result is true.
  const groups = groupByOutlet(items, pack.storeId);
  const uploaded: string[] = [];
  let isWhole = true;
  for (const [storeId, rows] of groups) {
    const outcome = (await mayReplace(storeId))
      ? await uploadPendingUploadsBackupToCloud(await outletPack(pack, storeId, rows))
      : 'denied';
    // A refusal counts only for the open outlet. With the own pack 'ok' and another outlet
    // 'denied' the result is true; with the own one 'denied' it is false.
    if (outcome === 'ok') uploaded.push(storeId);
    else if (outcome === 'failed' || storeId === pack.storeId) isWhole = false;
  }
  // An outlet that still has rows stays listed even if its upload has just failed, because its
  // earlier backup may still be there.
  const kept = await clearCloudBackupsExcept([...groups.keys()], mayReplace);
  await writeCloudBackupOwners([...kept, ...uploaded]);
  return isWhole;
}

/** The newest first, without those that no release could read. Fails when the server doesn't say what it has. */
export async function downloadPendingUploadsBackupsFromCloud(storeId: string): Promise<RescuePack[]> {
  let answer: unknown;
  // callCloud gives only the outcome, so the answer is carried out through the variable. A 404
  // becomes null before callCloud sees it: no backup is an empty list, while a 403 is 'denied' and
  // throws.
  const outcome = await callCloud('Cloud download', async () => {
    answer = await apiClient.get(backupPath(storeId, await getOrCreateDeviceId()), undefined, QUIETLY).catch(ifAbsent);
  });
  if (outcome !== 'ok') throw new Error('The backup at the server could not be fetched.');
  if (!isRecord(answer) || !answer.pack) return [];
  const earlier: unknown[] = Array.isArray(answer.earlier_packs) ? answer.earlier_packs : [];
  // Each pack is read on its own, so one that can't be read is logged and dropped without losing
  // the others.
  return [answer.pack, ...earlier].flatMap((pack) => {
    try {
      return [readRescuePack(pack)];
    } catch (error) {
      console.warn('[PendingUploadsBackup] Cloud download failed', error);
      return [];
    }
  });
}

function ifAbsent(error: unknown): null {
  if (refusedWith(error, 404)) return null;
  throw error;
}

export async function clearPendingUploadsBackupFromCloud(
  storeId: string,
  mayReplace: MayReplace,
): Promise<CloudOutcome> {
  if (!(await mayReplace(storeId))) return 'denied';
  return callCloud('Cloud clear', async () =>
    apiClient.delete(backupPath(storeId, await getOrCreateDeviceId()), undefined, undefined, QUIETLY),
  );
}

/** False when one is left for the next time. */
export async function clearRecordedCloudBackups(mayReplace: MayReplace): Promise<boolean> {
  const kept = await clearCloudBackupsExcept([], mayReplace);
  await writeCloudBackupOwners(kept);
  return kept.length === 0;
}

/**
 * Adds to the list without uploading anything, so that a later clearing reaches these outlets too.
 */
export async function recordCloudBackupOwners(ids: readonly string[]): Promise<void> {
  await writeCloudBackupOwners([...(await readCloudBackupOwners()), ...ids]);
}

async function outletPack(device: RescuePack, storeId: string, items: readonly OutboxEntry[]): Promise<RescuePack> {
  // Most tills serve one outlet: its rows needn't be read again.
  const isWhole = storeId === device.storeId && items.length === device.queue.length;
  // The checksum doesn't cover the scope, so changing it here leaves the checksum valid.
  if (isWhole) return { ...withPackProofs(device, 'store'), scope: 'outlet' };
  const { deviceId, databaseId } = device;
  return buildRescuePack({ storeId, deviceId, databaseId, items, proofs: 'store', scope: 'outlet' });
}

function groupByOutlet(items: readonly OutboxEntry[], ownStoreId: string): Map<string, OutboxEntry[]> {
  const groups = new Map<string, OutboxEntry[]>();
  for (const row of items) {
    const owner = rowOwnerStoreId(row);
    // A row without an owner goes to the open outlet. An owner that is the open outlet takes the
    // spelling of ownStoreId, so its rows form one group and the later comparisons with the pack's
    // storeId hold.
    const storeId = owner && owner !== normalizeId(ownStoreId) ? owner : ownStoreId;
    const group = groups.get(storeId);
    if (group) group.push(row);
    else groups.set(storeId, [row]);
  }
  return groups;
}

/** Gives the outlets that stay listed. One whose backup couldn't be reached stays too, for the next time. */
async function clearCloudBackupsExcept(storeIds: readonly string[], mayReplace: MayReplace): Promise<string[]> {
  const needed = storeIds.map(normalizeId);
  const kept: string[] = [];
  for (const owner of await readCloudBackupOwners()) {
    // The order matters: an outlet that is still needed is never sent a delete. Of the others,
    // only a failed one stays listed.
    if (needed.includes(owner) || (await clearPendingUploadsBackupFromCloud(owner, mayReplace)) === 'failed')
      kept.push(owner);
  }
  return kept;
}

function uploadPendingUploadsBackupToCloud(pack: RescuePack): Promise<CloudOutcome> {
  const body = { pack, checksum: pack.checksum, app_version: pack.appVersion };
  return callCloud('Cloud upload', async () =>
    apiClient.put(backupPath(pack.storeId, pack.deviceId ?? (await getOrCreateDeviceId())), body, undefined, QUIETLY),
  );
}

const backupPath = (storeId: string, deviceId: string) =>
  `/stores/${encodeURIComponent(storeId)}/devices/${encodeURIComponent(deviceId)}/pending-upload-backup`;

/**
 * Takes a function rather than a promise, so that whatever fails inside it, such as reading the
 * device id, ends as an outcome too.
 */
async function callCloud(label: string, call: () => Promise<unknown>): Promise<CloudOutcome> {
  try {
    await call();
    return 'ok';
  } catch (error) {
    if (refusedWith(error, 403, 404)) return 'denied';
    console.warn(`[PendingUploadsBackup] ${label} failed`, error);
    return 'failed';
  }
}

/**
 * An id that normalizeId turns into null or undefined is dropped, and duplicates are merged, such
 * as an outlet that was both kept and uploaded in one run.
 */
const storeKeys = (ids: readonly unknown[]) => [...new Set(ids.flatMap((id) => normalizeId(id) ?? []))];

export async function readCloudBackupOwners(): Promise<string[]> {
  try {
    const owners: unknown = JSON.parse((await keyValueStore.getItem(OWNERS_KEY)) ?? '[]');
    return Array.isArray(owners) ? storeKeys(owners) : [];
  } catch {
    return [];
  }
}

async function writeCloudBackupOwners(ids: readonly string[]): Promise<void> {
  const owners = storeKeys(ids);
  // The list is an aid for later clearing, so failing to write it is logged and doesn't fail the
  // backup.
  try {
    if (owners.length > 0) await keyValueStore.setItem(OWNERS_KEY, JSON.stringify(owners));
    else await keyValueStore.removeItem(OWNERS_KEY);
  } catch (error) {
    console.warn('[PendingUploadsBackup] Could not note the outlets with a cloud backup', error);
  }
}
