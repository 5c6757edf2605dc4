/*
 * Keeps one saved view for each merchant, user and report in the device's key-value store, as
 * JSON. A new write replaces the earlier view under the same key.
 */
import { nowIso } from '@/lib/dates/time';
import {
  type MerchantReportSavedView,
  type MerchantReportViewQuery,
  merchantReportSavedViewKey,
  parseMerchantReportSavedView,
} from '@/lib/reports/merchant/preferences';
import { keyValueStore } from '@/platform/storage/key-value';

interface ViewOwner {
  merchantId: string;
  userId: string;
  reportId: string;
}

const keyOf = ({ merchantId, userId, reportId }: ViewOwner) => merchantReportSavedViewKey(merchantId, userId, reportId);

/** Null when there is none, or none that can be read. */
export async function readMerchantReportSavedView(owner: ViewOwner): Promise<MerchantReportSavedView | null> {
  try {
    return parseMerchantReportSavedView(await keyValueStore.getItem(keyOf(owner)));
  } catch {
    // A storage failure looks the same to the caller as having no saved view. Writing is
    // different: its failures reach the caller.
    return null;
  }
}

export async function writeMerchantReportSavedView(
  view: ViewOwner & { query: MerchantReportViewQuery },
): Promise<MerchantReportSavedView> {
  const saved = { report_id: view.reportId, updated_at: nowIso(), query: view.query };
  await keyValueStore.setItem(keyOf(view), JSON.stringify(saved));
  return saved;
}
