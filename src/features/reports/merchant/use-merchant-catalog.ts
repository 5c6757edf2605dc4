import { useServerData } from '@/components/data';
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

/** The organisation's reports, and which of its outlets offer them. */
export const useMerchantCatalog = (merchantId: string | null) =>
  useServerData(merchantId && `merchant-reports:${merchantId}`, () => load(merchantId ?? ''));
