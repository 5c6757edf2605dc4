import { Loaded, useServerData } from '@/components/data';
import { EmptyState, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { BusinessVerificationPanel } from '@/components/verification/BusinessVerificationPanel';
import { listMyMerchants } from '@/services/access/merchants/my-merchants';
import { extractMerchantProfileState, getBusinessDetail } from '@/services/catalog/business-api-service';
import { useAuthStore } from '@/stores/auth-store';

/** Of the open outlet's organisation, else of the person's first. Null when they don't manage it. */
async function loadBusiness(outletsMerchantId?: string | null) {
  const managed = (await listMyMerchants())
    .filter(({ member_role_key: role }) => role === 'owner' || role === 'admin')
    .map(({ id }) => String(id));
  const merchantId = managed.find((id) => !outletsMerchantId || id === outletsMerchantId);
  return merchantId ? { merchantId, start: extractMerchantProfileState(await getBusinessDetail(merchantId)) } : null;
}

export function BusinessProfileScreen() {
  const merchantId = useAuthStore((state) => state.selectedStore?.merchant_id);
  const business = useServerData(`business-profile:${merchantId}`, () => loadBusiness(merchantId));
  return (
    <FormScreenLayout
      title="Business profile"
      subtitle={business.data?.start.businessName}
      onBack={useSafeBackHandler()}
    >
      <Loaded from={business} what="the business profile">
        {(found) =>
          found ? (
            <BusinessVerificationPanel {...found} />
          ) : (
            <EmptyState icon="lock-closed-outline" title="Only the owner or an admin can see this" />
          )
        }
      </Loaded>
    </FormScreenLayout>
  );
}
