import { nowIso } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import { buildOfflineCoreCatalog, type Can, type ReportCatalog, readCatalog } from '@/lib/reports/catalog';
import { readRecord } from '@/lib/values/server-row';
import { keyValueStore } from '@/platform/storage/key-value';
import { apiClient } from '@/services/api';

export const REPORT_CATALOG_STORAGE_PREFIX = 'report-catalog:';

export const reportCatalogStorageKey = (storeId: string) => REPORT_CATALOG_STORAGE_PREFIX + storeId;

export async function readCachedReportCatalog(storeId: string): Promise<ReportCatalog | null> {
  return readCatalog(readRecord(await keyValueStore.getItem(reportCatalogStorageKey(storeId))), 'cache');
}

/** The server answers for the open outlet; `storeId` only names the copy that is kept. */
export async function refreshAndCacheReportCatalog(
  storeId: string,
  options?: { suppressPermissionDenied?: boolean },
): Promise<ReportCatalog> {
  const answer = readCatalog(await apiClient.get<unknown>('/reports/catalog', undefined, options), 'network');
  if (!answer) throw new Error('The answer is no report catalog.');
  const catalog = { ...answer, cached_at: nowIso() };
  await keyValueStore.setItem(reportCatalogStorageKey(storeId), JSON.stringify(catalog));
  return catalog;
}

/** What the device has without asking: the last catalog, else the core. */
export async function getLocalReportCatalog(storeId: string, can?: Can): Promise<ReportCatalog> {
  return (await readCachedReportCatalog(storeId)) ?? buildOfflineCoreCatalog(storeId, can);
}

/** Never fails for the network. */
export async function getReportCatalog(storeId: string, can?: Can): Promise<ReportCatalog> {
  try {
    if (await isOnline()) return await refreshAndCacheReportCatalog(storeId);
  } catch (error) {
    console.warn('[report-catalog] network refresh failed', error);
  }
  return getLocalReportCatalog(storeId, can);
}
