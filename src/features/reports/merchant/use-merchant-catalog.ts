import { useServerData } from '@/components/data';
import { useWhenBackOnline } from '@/components/data/use-when-back-online';
import {
  aggregateCcReportArtifacts,
  type CcReportAvailability,
  type MerchantReportCatalog,
} from '@/lib/reports/merchant/availability';
import { getMerchantReportCatalog } from '@/services/reports/merchant/catalog';

export interface MerchantCatalog {
  catalog: MerchantReportCatalog;
  reports: CcReportAvailability[];
}

async function load(merchantId: string): Promise<MerchantCatalog> {
  const catalog = await getMerchantReportCatalog(merchantId);
  return { catalog, reports: aggregateCcReportArtifacts(catalog) };
}

/** The organisation's reports, and which of its outlets offer them. A kept copy is replaced once there is a connection. */
export function useMerchantCatalog(merchantId: string | null) {
  const reading = useServerData(merchantId && `merchant-reports:${merchantId}`, () => load(merchantId ?? ''));
  useWhenBackOnline(reading.data?.catalog.source === 'cache', reading.retry);
  return reading;
}
