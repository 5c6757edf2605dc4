/*
 * Copies a device's unsent work to the server before its data is wiped. The open outbox rows are
 * matched to their outlets, one rescue pack is built and posted per outlet, and the resulting plan
 * carries those same rows on, so the wipe can tell what is already saved. If the outbox, or the
 * first outlet's pack, can't be read, the last backup is posted instead, provided the person
 * agreed to that. Any other failure rejects, so the caller must wipe only once the plan is there.
 */
import { withLocalDb } from '@/db';
import { getOrCreateDeviceId } from '@/lib/access/device-utils';
import { reportUnforeseen } from '@/lib/diagnostics/report-failure';
import { normalizeId } from '@/lib/ids/normalize-id';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';
import { type Outlet, outletName, type Progress, type SavedRows } from '@/services/device/replace-data';
import { listOpenQueueItems } from '@/services/local-write/open-rows';
import {
  buildRescuePack,
  type RescuePack,
  rowOwnerStoreId,
} from '@/services/sync/emergency-rescue-service/rescue-pack';
import { getUnreadableDeviceResetPack } from '@/services/sync/emergency-rescue-service/reset-pack';
import { readDatabaseId } from '@/services/sync/emergency-rescue-service/take-over';
import { resolveQueueStoreId } from '@/services/sync/outbox';

const MOST_PACK_BYTES = 4 * 1024 * 1024;

/**
 * A class of its own lets the caller tell this case from other failures and try again with
 * `allowUnreadableData`.
 */
export class DeviceDataUnreadableError extends Error {
  override readonly name = 'DeviceDataUnreadableError';
  constructor() {
    super('This device’s saved records could not be read. Nothing has been cleared.');
  }
}

/** The server's receipt for unsent work that it keeps for support. */
export interface ServerResetArchive {
  storeId: string;
  archiveId: string;
  unsentChanges: number;
}

export interface ArchivePlan {
  /** That of the outlet being restored comes first. */
  archives: ServerResetArchive[];
  /** The outbox couldn't be read, and only the last backup was archived. */
  incompleteBackup: boolean;
  /**
   * The wipe compares open rows with these by id and payload, so a row added or changed after this
   * reading stops it.
   */
  saved: SavedRows;
  /** Names the backups of which the archives hold everything. */
  covers: string | null;
}

interface ArchiveRequest {
  eligible: readonly Outlet[];
  /** Gets an archive even without unsent work. */
  requiredStoreId?: string;
  allowUnreadableData: boolean;
  progress: Progress;
}

export async function archiveBeforeWipe(request: ArchiveRequest): Promise<ArchivePlan> {
  const { eligible, requiredStoreId, progress } = request;
  const unsent = await readUnsentWork().catch(unreadable);
  if (!unsent) return archiveLastBackup(request);
  // The required outlet leads, and the set in `outletsOf` keeps first places: A required with
  // owners B, A, B gives A, B.
  const outlets = outletsOf([...(requiredStoreId ? [normalizeId(requiredStoreId)] : []), ...unsent.owners], eligible);

  const archives: ServerResetArchive[] = [];
  for (const outlet of outlets) {
    progress(`Saving unsaved sales for ${outletName(outlet)}…`);
    // A null for the first outlet leads to the last backup. Once an archive is posted it throws
    // instead, because the plan claims all the rows as saved.
    const pack = await buildRescuePack({ storeId: outlet.id, items: unsent.items }).catch(unreadable);
    if (pack) archives.push(await postServerResetArchive(outlet.id, pack));
    else if (archives.length === 0) return archiveLastBackup(request);
    else throw new Error('Could not save unsaved sales for every shop. Nothing was cleared.');
  }
  return { archives, incompleteBackup: false, saved: unsent.items, covers: unsent.databaseId };
}

/**
 * Serves as a catch handler for reading and packing only. A failed upload doesn't pass through it
 * and rejects the whole archive.
 */
function unreadable(error: unknown): null {
  console.warn('[DeviceRestore] The unsent work could not be read', error);
  reportUnforeseen(error, 'Restore');
  return null;
}

async function readUnsentWork() {
  const items: OutboxEntry[] = await listOpenQueueItems();
  const owners: (string | null)[] = [];
  await withLocalDb(async (db) => {
    // The owners stay in step with the items; null means that neither the database nor the row
    // names an outlet.
    for (const row of items) owners.push((await resolveQueueStoreId(db, row)) ?? rowOwnerStoreId(row));
  });
  return { items, owners, databaseId: await readDatabaseId() };
}

/**
 * Throws rather than skips: a row without an archive would still count as saved in the plan, and
 * be wiped. The ids must come in normalised, as only the known outlet's side is normalised here.
 */
function outletsOf(ids: readonly (string | null)[], eligible: readonly Outlet[]): Outlet[] {
  if (ids.includes(null)) {
    throw new Error('This device has unsaved sales that could not be matched to a shop. Nothing was cleared.');
  }
  return [...new Set(ids)].map((id) => {
    const outlet = eligible.find((known) => normalizeId(known.id) === id);
    if (!outlet) throw new Error('This device has unsaved sales for a shop you cannot restore. Nothing was cleared.');
    return outlet;
  });
}

async function archiveLastBackup(request: ArchiveRequest): Promise<ArchivePlan> {
  const storeId = request.requiredStoreId ?? request.eligible[0]?.id;
  if (!request.allowUnreadableData || !storeId) throw new DeviceDataUnreadableError();
  request.progress('Saving the last backup for support…');
  const pack = await getUnreadableDeviceResetPack(storeId, await getOrCreateDeviceId());
  const archive = await postServerResetArchive(storeId, pack);
  // The backup of one outlet says nothing of what its database held for the others.
  const covers = (pack.scope === 'device' && pack.databaseId) || pack.checksum;
  return { archives: [archive], incompleteBackup: true, saved: 'unreadable', covers };
}

async function postServerResetArchive(storeId: string, pack: RescuePack): Promise<ServerResetArchive> {
  // Counts encoded bytes, not characters: "é" has length 1 but takes 2 bytes.
  if (new TextEncoder().encode(JSON.stringify(pack)).length > MOST_PACK_BYTES) {
    throw new Error(
      'This device has more unsaved sales than can be saved for support. Export them or contact support before restoring. Nothing was cleared.',
    );
  }
  const deviceId = await getOrCreateDeviceId();
  const path = `/stores/${encodeURIComponent(storeId)}/devices/${encodeURIComponent(deviceId)}/server-reset-backup`;
  const answer: unknown = await apiClient.post(path, { pack }, { 'X-Device-Id': deviceId });
  // A reply alone is no receipt. Without `ok` and an archive id the data must stay, since the wipe
  // follows on the strength of this.
  if (!isRecord(answer) || answer.ok !== true || !answer.archive_id) {
    throw new Error('The recovery backup was not saved. This device has not been reset.');
  }
  return { storeId, archiveId: String(answer.archive_id), unsentChanges: pack.queue.length };
}
