/*
 * Closes the sign-up with what the person should remember: the store's code and how they sign in.
 * Each value comes from the signed-in account or the open store first and from the onboarding
 * answers second, so the page can still fill in when one of them lacks it. It changes nothing
 * itself; its one button leaves the onboarding.
 */
import {
  SignupFact,
  SignupInfoCard,
  SignupPrimaryButton,
  SignupSection,
  SignupStack,
  SignupText,
} from '@/components/signup';
import { formatPhoneForDisplay, phoneIn } from '@/lib/countries/phone';
import { useAuthStore } from '@/stores/auth-store';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { leaveOnboarding } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';
import { StoreCodeCard } from '../store/StoreCodeCard';

export function AccountSummaryScreen() {
  const user = useAuthStore((state) => state.user);
  const store = useAuthStore((state) => state.selectedStore);
  const data = useOnboardingStore((state) => state.data);
  // The fallback works value by value: an account with a phone but no email shows its own phone
  // beside the email from the answers.
  const phone = user?.phone ?? data.phoneNumber;
  const email = user?.email ?? data.email;
  const storeName = store?.name ?? data.storeName;

  // Without a store name the success card is left out, and the phone and email rows go the same
  // way. The passcode row is a fixed row of dots: no passcode is read here, so its length tells
  // nothing.
  return (
    <SignupStepContainer
      stepId="account-summary"
      pinsFooter
      footer={<SignupPrimaryButton label="Go to my stores" onPress={leaveOnboarding} />}
    >
      <SignupStack>
        {storeName ? (
          <SignupInfoCard tone="success" icon="checkmark-circle" title={`${storeName} is ready`}>
            <SignupText>It sells with or without a network.</SignupText>
          </SignupInfoCard>
        ) : null}
        <SignupSection title="Store code" helper="Your staff find your store by it.">
          <StoreCodeCard code={store?.store_code ?? data.storeCode} />
        </SignupSection>
        <SignupSection title="How you sign in" helper="Keep your passcode to yourself: everyone gets their own.">
          <SignupInfoCard>
            {phone ? (
              <SignupFact label="Phone" value={formatPhoneForDisplay(phoneIn(user?.country_code, phone))} />
            ) : null}
            <SignupFact label="Passcode" value="••••••" />
            {email ? <SignupFact label="Email" value={email} /> : null}
          </SignupInfoCard>
        </SignupSection>
      </SignupStack>
    </SignupStepContainer>
  );
}
