import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { SignupPrimaryButton, SignupText } from '@/components/signup';
import { finishStep, openStep } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';
import { StoreStep } from '../store/StoreStep';
import { Verification } from './Verification';

export function BusinessVerificationScreen() {
  return (
    <StoreStep stepId="business-verification">
      <BusinessVerification />
    </StoreStep>
  );
}

function BusinessVerification() {
  const { merchantId, loading } = useActiveMerchantId();
  if (loading) return <SignupStepContainer stepId="business-verification" />;
  return (
    <SignupStepContainer
      stepId="business-verification"
      footer={
        merchantId ? null : <SignupPrimaryButton label="Set up your store" onPress={() => openStep('store-setup')} />
      }
    >
      {merchantId ? (
        <Verification merchantId={merchantId} onContinue={finishStep} />
      ) : (
        <SignupText tone="lead">You can send your documents once you have a store.</SignupText>
      )}
    </SignupStepContainer>
  );
}
