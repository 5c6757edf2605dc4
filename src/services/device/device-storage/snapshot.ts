import { type ReadDb, withLocalDb } from '@/db';
import { readAppState } from '@/db/app-state';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { lastSuccessfulSyncAtKeyForStore, SYNC_STATUS_KEYS } from '@/lib/sync/cycle/status-keys';
import { inGroups } from '@/lib/text/grouping';
import { getElectronApi } from '@/platform/app/runtime';
import { measureCdnCacheFromWindow, measureImageFolder } from '@/services/catalog/product-images';
import { type QueueSummary, syncService } from '@/services/sync/outbox';
import { getRealtimeChannel } from '@/services/sync/realtime/channel';

/** How much the device holds. The counts are those of the open outlet, or of all while none is open. */
export interface DeviceStorageSnapshot {
  dbBytesApprox: number | null;
  productCount: number;
  saleCount: number;
  transactionCount: number;
  syncQueue: QueueSummary;
  lastSuccessfulSyncAt: string | null;
  /** As the realtime client reports it; null while it isn't loaded. */
  socketState: unknown;
  imageCacheBytesApprox: number | null;
  cdnCacheBytesApprox: number | null;
  cdnCacheEntryCount: number;
  cdnCacheMeasurable: boolean;
  /** The desktop shell's cache. */
  httpCacheBytesApprox: number | null;
  httpCacheMaxBytes: number | null;
  httpCacheMeasurable: boolean;
  generatedAt: string;
}

export async function getDeviceStorageSnapshot(): Promise<DeviceStorageSnapshot> {
  const storeId = await secureStorage.getCurrentStoreId();
  const syncQueue = await syncService.getSummary();
  const database = await withLocalDb((db) => measureDatabase(db, storeId));
  const cdnCache = await measureCdnCacheFromWindow();
  return {
    ...database,
    syncQueue,
    socketState: getRealtimeChannel()?.getState() ?? null,
    imageCacheBytesApprox: await measureImageFolder(),
    cdnCacheBytesApprox: cdnCache.bytes,
    cdnCacheEntryCount: cdnCache.entries,
    cdnCacheMeasurable: cdnCache.measurable,
    ...(await measureHttpCache()),
    generatedAt: nowIso(),
  };
}

async function measureDatabase(db: ReadDb, storeId: string | null) {
  const count = async (table: 'products' | 'sales' | 'transactions') => {
    const scope = storeId ? ' AND store_id = ?' : '';
    const row = await db.getFirstAsync<{ n: number }>(
      `SELECT COUNT(*) AS n FROM ${table} WHERE deleted_at IS NULL${scope}`,
      storeId ? [storeId] : [],
    );
    return row?.n ?? 0;
  };
  const ofOutlet = storeId && (await readAppState(db, lastSuccessfulSyncAtKeyForStore(storeId)));
  return {
    dbBytesApprox: await databaseBytes(db),
    productCount: await count('products'),
    saleCount: await count('sales'),
    transactionCount: await count('transactions'),
    lastSuccessfulSyncAt: ofOutlet || (await readAppState(db, SYNC_STATUS_KEYS.LAST_SUCCESSFUL_SYNC_AT)),
  };
}

async function databaseBytes(db: ReadDb): Promise<number | null> {
  try {
    const row = await db.getFirstAsync<{ bytes: number }>(
      'SELECT page_count * page_size AS bytes FROM pragma_page_count(), pragma_page_size()',
    );
    return row?.bytes ?? null;
  } catch {
    return null;
  }
}

async function measureHttpCache() {
  const stats = await getElectronApi()
    ?.getHttpCacheStats?.()
    .catch(() => undefined);
  return {
    httpCacheBytesApprox: stats?.bytes ?? null,
    httpCacheMaxBytes: stats?.maxBytes ?? null,
    httpCacheMeasurable: stats?.measurable === true && stats.bytes !== undefined,
  };
}

const LARGE_CATALOGUE = 2000;
const LARGE_DATABASE_BYTES = 200 * 1024 * 1024;

export function getDeviceStorageWarnings(
  snapshot: Pick<DeviceStorageSnapshot, 'productCount' | 'dbBytesApprox'>,
): string[] {
  const { productCount, dbBytesApprox } = snapshot;
  const warnings: string[] = [];
  if (productCount > LARGE_CATALOGUE) {
    const count = inGroups(productCount.toLocaleString());
    warnings.push(`This device has ${count} products — consider using filters and search.`);
  }
  if (dbBytesApprox !== null && dbBytesApprox > LARGE_DATABASE_BYTES) {
    warnings.push('Local database is large. Free up space only after a recent successful sync.');
  }
  return warnings;
}

export function formatCacheUsageLines(snapshot: DeviceStorageSnapshot): string[] {
  const { imageCacheBytesApprox: imageBytes, cdnCacheBytesApprox: cdnBytes, cdnCacheEntryCount: entries } = snapshot;
  const { httpCacheBytesApprox: httpBytes, httpCacheMaxBytes: httpLimit } = snapshot;
  const lines: string[] = [];
  if (imageBytes !== null) lines.push(`Native image cache: ${formatBytes(imageBytes)}`);
  if (snapshot.cdnCacheMeasurable && cdnBytes !== null) {
    lines.push(`ImageKit cache: ${formatBytes(cdnBytes)} (${entries} entries)`);
  } else if (entries > 0) {
    lines.push(`ImageKit cache: ${entries} entries (opaque bytes not measurable)`);
  }
  if (snapshot.httpCacheMeasurable && httpBytes !== null) {
    const limit = httpLimit === null ? '' : ` / ${formatBytes(httpLimit)}`;
    lines.push(`HTTP cache: ${formatBytes(httpBytes)}${limit}`);
  }
  return lines;
}

export function formatBytes(bytes: number | null | undefined): string {
  if (typeof bytes !== 'number' || !Number.isFinite(bytes)) return 'Unknown';
  if (bytes < 1024) return `${bytes} B`;
  const kilobytes = bytes / 1024;
  return kilobytes < 1024 ? `${kilobytes.toFixed(1)} KB` : `${(kilobytes / 1024).toFixed(1)} MB`;
}
