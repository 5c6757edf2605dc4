/*
 * Fetches a merchant's report catalog and keeps a copy of it on the device, under one key per
 * merchant. An answer from the server is checked for its shape, stamped with the time and stored;
 * a stored copy must pass the same check when it is read, and is then marked as coming from the
 * cache. The last function joins both ways, and passes the copy as a function so that storage
 * isn't read before it is asked for.
 */
import { serverOrDevice } from '@/lib/async/server-or-device';
import { nowIso } from '@/lib/dates/time';
import {
  type MerchantReportCatalog,
  type OutletReportCatalog,
  withoutRepeats,
} from '@/lib/reports/merchant/availability';
import { isRecord } from '@/lib/values/guards';
import { readRecord } from '@/lib/values/server-row';
import { keyValueStore } from '@/platform/storage/key-value';
import { apiClient } from '@/services/api';

// The reports of all an organisation's outlets, from the server or as they were last known.

export const MERCHANT_REPORT_CATALOG_STORAGE_PREFIX = 'merchant-report-catalog:';

export const merchantReportCatalogStorageKey = (merchantId: string): string =>
  MERCHANT_REPORT_CATALOG_STORAGE_PREFIX + merchantId;

function isOutletCatalog(value: unknown): value is OutletReportCatalog {
  if (!isRecord(value)) return false;
  const { artifacts, exclusions, audiences, resolved_artifacts: resolved } = value;
  // Only the outer shape is checked: the first three must be arrays, whatever they hold, while
  // resolved_artifacts may also be null or absent.
  return [artifacts, exclusions, audiences].every(Array.isArray) && (resolved == null || Array.isArray(resolved));
}

const isCatalog = (value: unknown): value is MerchantReportCatalog =>
  isRecord(value) && Array.isArray(value.outlets) && value.outlets.every(isOutletCatalog);

export function parseCachedMerchantReportCatalog(text: string | null): MerchantReportCatalog | null {
  const stored = readRecord(text);
  // The copy was stored with the source 'network', so that is overwritten here. Text that yields
  // no catalog counts as no copy.
  return isCatalog(stored) ? { ...stored, source: 'cache' } : null;
}

export const readCachedMerchantReportCatalog = async (merchantId: string): Promise<MerchantReportCatalog | null> =>
  parseCachedMerchantReportCatalog(await keyValueStore.getItem(merchantReportCatalogStorageKey(merchantId)));

export async function writeCachedMerchantReportCatalog(
  merchantId: string,
  catalog: MerchantReportCatalog,
): Promise<MerchantReportCatalog> {
  const stored: MerchantReportCatalog = { ...withoutRepeats(catalog), source: 'network', cached_at: nowIso() };
  await keyValueStore.setItem(merchantReportCatalogStorageKey(merchantId), JSON.stringify(stored));
  return stored;
}

export async function fetchMerchantReportCatalog(merchantId: string): Promise<MerchantReportCatalog> {
  const answer = await apiClient.get<unknown>(`/merchants/${encodeURIComponent(merchantId)}/reports/catalog`);
  if (!isCatalog(answer)) throw new Error('The answer is no report catalog.');
  const catalog: MerchantReportCatalog = { ...answer, source: 'network', cached_at: nowIso() };
  // A failed write doesn't lose the answer. The caller then gets the catalog as the server sent
  // it, with its repeats still in it.
  return writeCachedMerchantReportCatalog(merchantId, catalog).catch(() => catalog);
}

/** Fails only where there is neither an answer nor a copy. On a silent line the copy does. */
export const getMerchantReportCatalog = (merchantId: string): Promise<MerchantReportCatalog> =>
  serverOrDevice(fetchMerchantReportCatalog(merchantId), () => readCachedMerchantReportCatalog(merchantId));
