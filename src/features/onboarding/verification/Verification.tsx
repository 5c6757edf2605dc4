import { useServerData } from '@/components/data';
import { SignupPrimaryButton, SignupStack } from '@/components/signup';
import { Fetched } from '@/components/signup/Fetched';
import { BusinessVerificationPanel } from '@/components/verification/BusinessVerificationPanel';
import { extractMerchantProfileState, getBusinessDetail } from '@/services/catalog/business-api-service';

/** The papers as a step, which never stands in the way. */
export function Verification({ merchantId, onContinue }: { merchantId: string; onContinue: () => void }) {
  const detail = useServerData(`business:${merchantId}`, () => getBusinessDetail(merchantId));
  return (
    <SignupStack gap={8}>
      <Fetched reading={detail} failure="Your business details could not be loaded. You can add them later.">
        {(loaded) => (
          <BusinessVerificationPanel
            merchantId={merchantId}
            start={extractMerchantProfileState(loaded)}
            onContinue={onContinue}
          />
        )}
      </Fetched>
      {detail.data ? null : <SignupPrimaryButton variant="ghost" label="Skip for now" onPress={onContinue} />}
    </SignupStack>
  );
}
