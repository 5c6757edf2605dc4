/*
 * Loads the list of reports of an organisation and joins it with the rights of the person signed
 * in. The request waits until those rights are known, because load uses them to set the locks on a
 * kept copy. A fresh answer keeps the locks that it came with.
 */
import { runsOrganisation, usePermission } from '@/components/access/use-permission';
import { useServerData } from '@/components/data';
import { useWhenBackOnline } from '@/components/data/use-when-back-online';
import type { OutletOption } from '@/lib/organisation/outlet-options';
import { isAllowed } from '@/lib/reports/catalog';
import {
  aggregateCcReportArtifacts,
  type CcReportAvailability,
  type MerchantReportCatalog,
  withOwnLocks,
} from '@/lib/reports/merchant/availability';
import { getMerchantReportCatalog } from '@/services/reports/merchant/catalog';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

export interface MerchantCatalog {
  catalog: MerchantReportCatalog;
  reports: CcReportAvailability[];
}

/**
 * Outlets without an id are dropped, since nothing could be chosen by them. A missing name becomes
 * an empty string.
 */
export const outletsIn = ({ outlets }: MerchantReportCatalog): OutletOption[] =>
  outlets.flatMap(({ store_id: id, store_name: name = '' }) => (id ? { id, name } : []));

async function load(merchantId: string, may: Parameters<typeof withOwnLocks>[1]): Promise<MerchantCatalog> {
  const found = await getMerchantReportCatalog(merchantId);
  const catalog = found.source === 'cache' ? withOwnLocks(found, may) : found;
  return { catalog, reports: aggregateCcReportArtifacts(catalog) };
}

/** The organisation's reports, and which of its outlets offer them. A kept copy is replaced once there is a connection. */
export function useMerchantCatalog(merchantId: string | null) {
  const openId = useAuthStore(openStoreIdOf);
  const access = usePermission();
  const { can, loading } = access;
  const isOwner = runsOrganisation(access);
  // An owner may do everything. For others the session's rights speak for the open outlet alone,
  // so another outlet gives undefined, which means not known rather than refused.
  const may = (storeId: string, permission: string) =>
    isOwner || (storeId === openId ? isAllowed(permission, can) : undefined);
  // An owner needn't wait for the rights to load, as they wouldn't change the result of may.
  const isKnown = isOwner || !loading;
  const reading = useServerData(merchantId && isKnown ? `merchant-reports:${merchantId}` : null, () =>
    load(merchantId ?? '', may),
  );
  useWhenBackOnline(reading.data?.catalog.source === 'cache', reading.retry);
  return reading;
}
