import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { SignupInfoCard, SignupPrimaryButton, SignupText } from '@/components/signup';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { startAnotherStore } from '@/services/session/sign-up';
import { replaceOnboardingRoute } from '../frame/navigation';
import { SignupFrame } from '../frame/SignupFrame';

function takeStoreSteps(): void {
  startAnotherStore();
  replaceOnboardingRoute('/(auth)/store-category?draft=1');
}

/** For an owner who may have been looking for the store they have. */
export function StoreConfirmationScreen() {
  const goBack = useSafeBackHandler(CONTROL_CENTRE_HOME_HREF);
  return (
    <SignupFrame
      title="Create another store?"
      description="You already own a store. This adds a new one beside it."
      onBack={goBack}
      footer={
        <>
          <SignupPrimaryButton label="Create another store" onPress={takeStoreSteps} />
          <SignupPrimaryButton
            variant="ghost"
            label="Back to my stores"
            onPress={() => replaceOnboardingRoute(CONTROL_CENTRE_HOME_HREF)}
          />
        </>
      }
    >
      <SignupInfoCard icon="storefront-outline" title="Its own books">
        <SignupText>
          It has its own stock, sales, customers and team. You sign in with the same phone number and passcode.
        </SignupText>
      </SignupInfoCard>
    </SignupFrame>
  );
}
