/*
 * Lets people into the bulk upload when they hold the right to import. It gathers merchant, user,
 * rights and outlet, checks them with passesCatalogImportGate, and hands the screen the four finer
 * rights it needs, already worked out. While merchant or rights load, and when the check fails,
 * the same fallback layout is returned.
 */
import { usePermission } from '@/components/access/use-permission';
import { EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { usePriceBookOutletId } from '@/components/organisation/use-partners-scope';
import { ReportScreenLayout } from '@/components/report';
import { canPersistBusinessIntakeProfile, passesCatalogImportGate } from '@/lib/intake/gates';
import { useAuthStore } from '@/stores/auth-store';
import { BulkProductAddScreen } from './BulkProductAddScreen';

/** For those who may import products, also when somebody comes by address. */
export function MerchantBulkUploadRoute() {
  const onBack = useSafeBackHandler();
  const { merchantId, loading } = useActiveMerchantId();
  const { can, loading: areRightsLoading } = useMerchantRights();
  const userId = useAuthStore(({ user }) => user?.id ?? null);
  const { storeId, storeName, choices, chooseOutlet } = usePriceBookOutletId();
  // The role is looked up for the price book's outlet, while `can` comes from the merchant's
  // rights; the gate weighs both.
  const { gateRole } = usePermission(storeId);
  // Rights still loading count as no right here. The key mounts the screen anew for another person
  // or merchant, so its state does not pass between them.
  if (merchantId && userId && !areRightsLoading && passesCatalogImportGate(gateRole, can))
    return (
      <BulkProductAddScreen
        key={`${userId}:${merchantId}`}
        merchantId={merchantId}
        userId={userId}
        outlet={{ storeId, storeName, choices, chooseOutlet }}
        rights={{
          canAdjustStock: can('inventory', 'adjust'),
          canReadMedia: can('product_media', 'read'),
          canUploadMedia: can('product_media', 'create'),
          canManageBusinessProfile: canPersistBusinessIntakeProfile(gateRole, can),
        }}
      />
    );
  return (
    <ReportScreenLayout title="Bulk upload" onBack={onBack} loading={loading || areRightsLoading}>
      <EmptyState icon="lock-closed-outline" title="Ask a manager for the right to import products." />
    </ReportScreenLayout>
  );
}
