import { withLocalDb } from '@/db';
import { withPausedSyncUnbrickRetry } from '@/db/faults/unbrick-local-sqlite';
import { isOplogCursorString } from '@/db/marks/oplog-cursor';
import { clearSyncRecoveryState } from '@/db/marks/sync-recovery-state';
import type { AuthUser } from '@/lib/access/auth-user';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { combineAbortSignals, delayWithAbort, throwIfAborted } from '@/lib/async/abort';
import { isSlowServer, withinServerWait } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import { filledText } from '@/lib/values/server-row';
import { authService } from '@/services/access/auth';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { pauseSync, resumeSync } from '@/services/sync/background-sync';
import { restorePendingUploadsBackupIfNeeded } from '@/services/sync/emergency-rescue-service';
import { localStoreService, type OutletRecord } from '@/services/sync/local-store';
import { readSettledReloads, type SettledReloads } from '@/services/sync/local-store/settled-reloads';
import { syncService } from '@/services/sync/outbox';
import { readSnapshotId } from '@/services/sync/sync-apply/pull-position';
import { localDataEvents } from '@/stores/local-data-events';
import type { SelectedStore } from '@/stores/session-state';
import { isAnybodyMidSale } from '@/stores/till';
import { type BootstrapPayload, NO_JOB_WATERMARK } from './bootstrap-payload';
import { fetchBootstrapEnvelope } from './envelope';
import { fetchBootstrapStatus, isBootstrapFresh, owesSnapshot, returnLostWork, wasSyncedLately } from './freshness';
import { getLocalStore } from './local-outlets';
import { repairPlaceholderMerchantIfNeeded } from './merchant-repair';
import { normalizeBootstrapPayload } from './normalize-payload';
import {
  type BootstrapMetadata,
  getBootstrapMetadata,
  getLastBootstrapTime,
  saveBootstrapMetadata,
  setLastBootstrapTime,
  stampLastSuccessfulSyncAt,
} from './stamps';

/** The steps of a download, with what the person who waits for it reads. */
export const BOOTSTRAP_STAGE_MESSAGES = {
  checking: 'Checking for recent data…',
  presync: 'Sending local changes…',
  context: 'Preparing download…',
  fetching: 'Fetching store snapshot…',
  processing: 'Processing data…',
  importing: 'Saving to local database…',
  finalizing: 'Almost there…',
  completed: 'Done!',
} as const;

type BootstrapStage = keyof typeof BOOTSTRAP_STAGE_MESSAGES;

export interface BootstrapDownloadOptions {
  /** Download although the outlet's data is recent. */
  force?: boolean;
  /** The caller has sent or saved the outlet's unsent changes. */
  skipPreSync?: boolean;
  skipCatchUp?: boolean;
  signal?: AbortSignal;
  /** Nobody asked for it: it waits for the end of a sale, and whoever needs the outlet now ends it and goes first. */
  canWait?: boolean;
  onProgress?: (progress: { stage: BootstrapStage; message: string }) => void;
  /** Written in place of a download. */
  preparedPayload?: BootstrapPayload;
}

export interface BootstrapDownloadResult {
  store: SelectedStore;
  metadata: BootstrapMetadata;
  /** "fresh": the data on this device was recent and nothing was downloaded. */
  status: 'fresh' | 'updated';
  /** The data here is older than a day, and was opened all the same: a new snapshot has to follow. */
  owesSnapshot?: boolean;
}

/** Whoever waits for a download on a slow line hears this often that it is coming. */
const SIGN_OF_LIFE_MS = 10_000;

interface Running {
  result: Promise<BootstrapDownloadResult>;
  /** Ends a download that can wait. */
  wait?: AbortController;
}

const running = new Map<string, Running>();

export function isBootstrapInProgress(storeId: string): boolean {
  return running.has(storeId);
}

/** One download for each outlet at a time. Who asks meanwhile gets the same result, or the data that is here already. */
export async function runDownload(
  storeId: string,
  options: BootstrapDownloadOptions,
): Promise<BootstrapDownloadResult> {
  enter('checking', options);
  const copy = options.force ? null : await readUsableCopy(storeId, options.signal);
  if (copy) {
    enter('completed', options);
    return copy;
  }
  const underWay = running.get(storeId);
  if (underWay && (options.canWait || !underWay.wait)) {
    console.info(`[StoreService] Joining existing download for store ${storeId}`);
    return underWay.result;
  }
  underWay?.wait?.abort();
  const wait = options.canWait ? new AbortController() : undefined;
  const { signal, cleanup } = combineAbortSignals(options.signal, wait?.signal);
  const begin = () => bringOutletToDevice(storeId, { ...options, signal }, wait);
  // Not before the other has ended: it would write over this one, and keeps unsent changes from being sent.
  const result = (underWay ? underWay.result.then(begin, begin) : begin()).finally(() => {
    cleanup();
    if (running.get(storeId)?.result === result) running.delete(storeId);
  });
  running.set(storeId, { result, wait });
  result.then(
    () => repairPlaceholderMerchantIfNeeded(storeId),
    () => undefined,
  );
  return result;
}

/** Nothing is sent meanwhile, so a cart that is left standing ends the wait. */
const LONGEST_WAIT_MS = 5 * 60_000;

const LOOK_AGAIN_MS = 500;

/** Fails once it has taken too long, or somebody needs the outlet now. */
async function untilNobodySells(wait: AbortController, signal?: AbortSignal): Promise<void> {
  const startedAt = Date.now();
  while (await isAnybodyMidSale()) {
    if (Math.abs(Date.now() - startedAt) > LONGEST_WAIT_MS) wait.abort();
    await delayWithAbort(LOOK_AGAIN_MS, signal);
  }
}

async function bringOutletToDevice(
  storeId: string,
  options: BootstrapDownloadOptions,
  wait?: AbortController,
): Promise<BootstrapDownloadResult> {
  const { skipPreSync, signal } = options;
  enter('presync', options);
  if (!options.preparedPayload) {
    // The snapshot is written around what is unsent, also around what a lost database has left.
    const isFirst = (await withLocalDb((db) => readSnapshotId(db, storeId))) === null;
    if (isFirst) await restorePendingUploadsBackupIfNeeded(storeId, { askServer: false });
    await returnLostWork(storeId, signal);
  }
  // Before sync is paused, or nothing would be sent.
  if (!skipPreSync) await sendUnsentChanges(storeId);

  // Kept for the second run after a busy database, which must not download everything again.
  let payload = options.preparedPayload;
  // What was prepared earlier may be older than they are.
  let settled: SettledReloads | undefined = payload && { stock: null, credit: null, tables: [] };
  return withPausedSyncUnbrickRetry(
    `bootstrap:${storeId}`,
    async () => {
      enter('context', options);
      const user = await resolveBootstrapUserContext();
      settled ??= await withLocalDb((db) => readSettledReloads(db, storeId));
      payload ??= await fetchPayload(storeId, options);
      throwIfAborted(signal);
      const copy = payload.oplog_watermark === NO_JOB_WATERMARK ? await readFreshOutlet(storeId) : null;
      if (copy) {
        enter('completed', options);
        return copy;
      }
      // The import holds the database for seconds, and a sale may have begun during the download.
      if (wait) await untilNobodySells(wait, signal);
      enter('importing', options);
      await localStoreService.importBootstrapPayload(await outletOf(storeId, payload), payload, {
        owner: user,
        settled,
      });
      enter('finalizing', options);
      const result = await finishImport(storeId, payload);
      enter('completed', options);
      return result;
    },
    { pause: pauseSync, resume: resumeSync },
  );
}

/**
 * An older copy will do where the server can bring it up to date from there. Nor does anybody wait for a silent line in
 * front of an outlet that is here.
 */
async function readUsableCopy(storeId: string, signal?: AbortSignal): Promise<BootstrapDownloadResult | null> {
  if (!(await getLastBootstrapTime(storeId))) return null;
  if (!(await isBootstrapFresh(storeId)) && !(await canCatchUp(storeId, signal))) return null;
  const copy = await readFreshOutlet(storeId);
  return copy && (await owesSnapshot(storeId)) ? { ...copy, owesSnapshot: true } : copy;
}

async function canCatchUp(storeId: string, signal?: AbortSignal): Promise<boolean> {
  if (await wasSyncedLately(storeId)) return true;
  try {
    return (await withinServerWait(fetchBootstrapStatus(storeId, { signal }))).incremental_ok;
  } catch (error) {
    return isSlowServer(error);
  }
}

function enter(stage: BootstrapStage, { signal, onProgress }: BootstrapDownloadOptions): void {
  // What is written is finished, whoever has stopped waiting.
  if (stage !== 'finalizing' && stage !== 'completed') throwIfAborted(signal);
  onProgress?.({ stage, message: BOOTSTRAP_STAGE_MESSAGES[stage] });
}

/** Null when only the time of a download is left of the outlet's data. */
async function readFreshOutlet(storeId: string): Promise<BootstrapDownloadResult | null> {
  const store = await getLocalStore(storeId);
  const metadata = await getBootstrapMetadata(storeId);
  return store && metadata && { store, metadata, status: 'fresh' };
}

/** The import keeps what stays unsent, so a failure here is no reason to stop. */
async function sendUnsentChanges(storeId: string): Promise<void> {
  try {
    const unsent = await syncService.countUnsentForStore(storeId, { sendableOnly: true });
    if (unsent > 0) await triggerForegroundSync('manual');
  } catch (error) {
    console.warn('[StoreService] Sync before the download failed', error);
  }
}

/** The signed-in user. Their role in the outlet comes from the snapshot, not from here. */
export async function resolveBootstrapUserContext(): Promise<Pick<AuthUser, 'id' | 'username' | 'phone' | 'role'>> {
  const stored = { id: await secureStorage.getUserId(), username: await secureStorage.getUsername() };
  const { id, username } = stored.id && stored.username ? stored : await recoverUser();
  if (!id || !username) throw new ApiError('User information not found. Please log in again.');
  return { id, username, phone: '', role: 'owner' };
}

async function recoverUser(): Promise<{ id: string | null; username: string | null }> {
  try {
    const user = await authService.getCurrentUser();
    if (user?.id && user.username) {
      await secureStorage.setUserId(user.id);
      await secureStorage.setUsername(user.username);
      return user;
    }
  } catch (error) {
    console.warn('[StoreService] Failed to recover bootstrap user context', error);
  }
  return { id: null, username: null };
}

async function fetchPayload(storeId: string, options: BootstrapDownloadOptions): Promise<BootstrapPayload> {
  enter('fetching', options);
  // An access token that ran out while the device was away would have every attempt refused.
  await authService.ensureActiveServerSession();
  let toldAtMs = Date.now();
  const onPiece = () => {
    if (Date.now() - toldAtMs < SIGN_OF_LIFE_MS) return;
    toldAtMs = Date.now();
    enter('fetching', options);
  };
  const { payload = {} } = await fetchBootstrapEnvelope(storeId, { signal: options.signal, onPiece });
  enter('processing', options);
  return normalizeBootstrapPayload(payload);
}

/** Refuses an answer that would empty the outlet or put another one in its place. */
async function outletOf(storeId: string, payload: BootstrapPayload): Promise<OutletRecord> {
  const { store, products, version } = payload;
  if (!store && !version && products.length === 0) {
    throw new ApiError('The server sent no data for this store. Nothing on this device was changed.');
  }
  if (store?.id !== undefined && store.id !== storeId) {
    throw new ApiError("The server sent another store's data. Nothing on this device was changed.");
  }
  const record = store ?? (await getLocalStore(storeId));
  if (!record) throw new ApiError('The server sent no details of this store. Nothing on this device was changed.');
  return { ...record, id: storeId };
}

async function finishImport(storeId: string, payload: BootstrapPayload): Promise<BootstrapDownloadResult> {
  const generatedAt = payload.generatedAt ?? null;
  const version = filledText(payload.version) ?? filledText(payload.etag) ?? generatedAt ?? nowIso();
  const metadata = { version, generatedAt, counts: payload.counts };
  await saveBootstrapMetadata(storeId, metadata);
  await setLastBootstrapTime(storeId);
  await stampLastSuccessfulSyncAt(storeId);
  if (isOplogCursorString(payload.oplog_watermark)) await clearSyncRecoveryState(storeId);
  localDataEvents.emit({ source: 'bootstrap', reason: 'store-snapshot', tables: SNAPSHOT_TABLES });

  const store = await getLocalStore(storeId);
  if (!store) throw new ApiError("The store's data was saved but can't be read. Please try again.");
  return { store, metadata, status: 'updated' };
}

/** What screens show of a snapshot. */
const SNAPSHOT_TABLES = [
  'stores',
  'store_settings',
  'store_members',
  'merchants',
  'product_categories',
  'products',
  'product_images',
  'product_uom_stacks',
  'product_price_tiers',
  'store_products',
  'store_product_sell_options',
  'global_units',
  'inventory',
  'inventory_balances',
  'customers',
  'credit_transactions',
  'transactions',
  'transaction_items',
  'sales',
  'sale_items',
  'orders',
  'order_items',
];
