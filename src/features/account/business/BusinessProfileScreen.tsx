/*
 * Shows the verification panel of the active business to its owner or an admin, and a locked
 * notice to other members. The active merchant's id leads to one load, which checks the role first
 * and then fetches the details; its result, or null, decides what is drawn.
 */
import { Loaded, useServerData } from '@/components/data';
import { EmptyState, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { BusinessVerificationPanel } from '@/components/verification/BusinessVerificationPanel';
import { listMyMerchants } from '@/services/access/merchants/my-merchants';
import { extractMerchantProfileState, getBusinessDetail } from '@/services/catalog/business-api-service';

/** Null for whoever doesn't manage it. */
async function loadBusiness(merchantId: string) {
  const isManaged = (await listMyMerchants()).some(
    ({ id, member_role_key: role }) => id === merchantId && (role === 'owner' || role === 'admin'),
  );
  // The details are requested only after the role check has passed. The keys of this object are
  // spread into the panel as its props.
  return isManaged ? { merchantId, start: extractMerchantProfileState(await getBusinessDetail(merchantId)) } : null;
}

export function BusinessProfileScreen() {
  const { merchantId, loading } = useActiveMerchantId();
  // The key stays null while the active merchant is being found, and contains its id afterwards,
  // so each business has its own entry.
  const business = useServerData(loading ? null : `business-profile:${merchantId}`, async () =>
    merchantId ? loadBusiness(merchantId) : null,
  );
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
