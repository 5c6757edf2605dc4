/*
 * Builds the hub's list from a report catalog, then drops entries this device or outlet can't show
 * and locks stock valuation for those who may not see costs. The local and the server catalog are
 * asked for under the same key; the server's answer replaces the local one when it arrives.
 */
import { usePermission } from '@/components/access/use-permission';
import { useOutletSomeoneEndsShift } from '@/components/cash-up/use-end-shift';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { useLocalData, useServerData } from '@/components/data';
import { useWhenBackOnline } from '@/components/data/use-when-back-online';
import { useScreenExists } from '@/components/navigation/use-screen-exists';
import { useFiscalInboxOffered } from '@/components/receipts/use-fiscal-inbox-offered';
import { FISCAL_INBOX_REPORT_ID } from '@/lib/fiscal/inbox';
import { isOutletOwnerOrManagerRole } from '@/lib/permissions/team-leads';
import { buildOfflineCoreCatalog } from '@/lib/reports/catalog';
import { composeTillHubEntries, type TillHubEntry } from '@/lib/reports/hub';
import { getLocalReportCatalog, getReportCatalog } from '@/services/reports/catalog';
import { useAuthStore } from '@/stores/auth-store';

/** The reports of the open outlet: from what the device has at once, and from the server's catalog when that comes. */
export function useHubEntries(): TillHubEntry[] | null {
  const storeId = useAuthStore((state) => state.selectedStore?.id ?? '');
  const userId = useAuthStore((state) => state.user?.id);
  const { can, loading, gateRole } = usePermission();
  const screenExists = useScreenExists();
  const hasFiscalInbox = useFiscalInboxOffered();
  const seesCosts = useCanViewCosts();
  const staffCashUpsVisible = useOutletSomeoneEndsShift(storeId) || isOutletOwnerOrManagerRole(gateRole);
  // Null until the store is known and permissions have loaded. The role is part of the key, so a
  // changed role asks for both catalogs again.
  const key = storeId && !loading ? `${storeId} ${userId} ${gateRole}` : null;
  const local = useLocalData(key, [], () => getLocalReportCatalog(storeId, can));
  const fresh = useServerData(key, () => getReportCatalog(storeId, can));
  // Without the server the page would go on lacking what only that one offers.
  const isKept = fresh.data !== undefined && fresh.data.source !== 'network';
  useWhenBackOnline(isKept, fresh.retry);
  // Waits for the local reading alone, so a slow server doesn't hold up the page.
  if (local.status === 'loading') return null;
  // The newest source wins, and the built-in core catalog is the last resort when neither reading
  // has data.
  const catalog = fresh.data ?? local.data ?? buildOfflineCoreCatalog(storeId, can);
  // Only an entry that is still open is relocked, so one locked for another reason keeps its own
  // permission.
  return composeTillHubEntries(catalog, can, { staffCashUpsVisible })
    .filter(({ id, href }) => screenExists(href) && (id !== FISCAL_INBOX_REPORT_ID || hasFiscalInbox))
    .map((entry) =>
      entry.id === 'stock_valuation' && entry.state === 'open' && !seesCosts
        ? { ...entry, state: 'locked', permission: 'products:update' }
        : entry,
    );
}
