/*
 * Asks for the mobile number and decides what has to follow from it. A demo finishes the step
 * without the server, a signed-in person's own number leads straight to the store's setup, and
 * other numbers go through startVerification, which sends a code or offers signing in. The answers
 * live in the onboarding store, while the typed number stays local until one of these paths takes
 * it.
 */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { PhoneNumberField } from '@/components/kit/PhoneNumberField';
import { showAlert } from '@/components/overlays/alerts';
import { SignupLinkButton, SignupPrimaryButton, SignupSection, useStepWork } from '@/components/signup';
import type { AuthUser } from '@/lib/access/auth-user';
import { findCountryByCode } from '@/lib/countries/country-dial-codes';
import { type PhoneValue, parseE164, toE164 } from '@/lib/countries/phone';
import { looksLikeDemoNumber } from '@/lib/onboarding/account-rules';
import { messageOr } from '@/lib/values/error-message';
import { SIGN_IN_ROUTE } from '@/services/api/session-expiry';
import { leaveDemo, phoneAnswers, startPhoneVerification, verifyDemoPhone } from '@/services/session/sign-up';
import { useAuthStore } from '@/stores/auth-store';
import { DEMO_CODE, onboardingData, updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { FIRST_STORE_SETUP_HREF, finishStep, openStep, replaceOnboardingRoute } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';
import { phoneError } from '../phone-error';

export function PhoneScreen() {
  const { firstStore } = useLocalSearchParams<{ firstStore?: string }>();
  const user = useAuthStore((state) => (state.isAuthenticated ? state.user : null));
  const isKnown = useOnboardingStore(({ data }) => Boolean(data.skipPhoneVerification && data.existingUserId));
  // The function itself is passed, so the stored answers are read on the first render only and
  // don't overwrite what is typed later.
  const [phone, setPhone] = useState(startingPhone);
  const { isBusy, error, setError, run } = useStepWork();
  // This return stands below all the hooks, because a redirect that came earlier would change how
  // many hooks run between renders.
  if (isKnown || (firstStore === '1' && user)) return <Redirect href={FIRST_STORE_SETUP_HREF} />;

  const verify = (isDemo: boolean) => void run(() => startVerification(phone, isDemo));
  // The order of the checks matters: an invalid number stops first, then the demo, then the
  // person's own number, and only then may a code be sent.
  const sendCode = () => {
    const problem = phoneError(phone, 'Enter your mobile number to continue');
    if (problem) return setError(problem);
    if (useOnboardingStore.getState().isDemoMode) {
      verifyDemoPhone(phone);
      return finishStep();
    }
    // Both sides are compared in E.164 form, so spacing in the typed number can't hide a match.
    if (user?.phone === toE164(phone)) return addStoreForSelf(user, phone);
    if (!looksLikeDemoNumber(phone.nationalNumber)) return verify(false);
    // Answering No doesn't stop here: it goes on with an ordinary verification, while Yes passes
    // isDemo as true.
    showAlert(
      'Demo Account Detected',
      `Would you like to register this as a demo account? (Choosing Yes enables mock verification code ${DEMO_CODE}).`,
      [
        { text: 'No', style: 'cancel', onPress: () => verify(false) },
        { text: 'Yes', onPress: () => verify(true) },
      ],
    );
  };

  return (
    <SignupStepContainer
      stepId="phone"
      onBack={() => openStep('country')}
      footer={<SignupPrimaryButton label="Send code" loading={isBusy} onPress={sendCode} />}
      afterCard={<SignupLinkButton label="Already have an account? Sign in" onPress={signIn} />}
    >
      <SignupSection title="Mobile number" helper="We'll text you a verification code.">
        <PhoneNumberField
          autoFocus
          showPreview
          accessibilityLabel="Mobile number"
          value={phone}
          error={error}
          onChange={(typed) => {
            setPhone(typed);
            // The old error belongs to the number before this change.
            setError(undefined);
          }}
          onSubmitEditing={sendCode}
        />
      </SignupSection>
    </SignupStepContainer>
  );
}

/**
 * Each part falls back by itself, and only on null or undefined. With no phoneCountryCode but a
 * countryCode of 'KE', the country is KE, and unless a phoneDialCode is stored the dial code is
 * looked up for KE before the stored number's own is used. An empty national number counts as an
 * answer and stays.
 */
function startingPhone(): PhoneValue {
  const data = onboardingData();
  const stored = parseE164(data.phoneNumber);
  const countryCode = data.phoneCountryCode ?? data.countryCode ?? stored.countryCode;
  const dialCode = data.phoneDialCode ?? findCountryByCode(countryCode)?.dialCode ?? stored.dialCode;
  return { countryCode, dialCode, nationalNumber: data.phoneNationalNumber ?? stored.nationalNumber };
}

function signIn(): void {
  replaceOnboardingRoute(SIGN_IN_ROUTE);
  if (useOnboardingStore.getState().isDemoMode) leaveDemo();
}

/**
 * The flags stand in for the steps that are passed over: the account is known, so neither a code
 * nor a passcode is asked for. isAddingStoreForSelf also makes the first download end without the
 * account summary.
 */
function addStoreForSelf({ id, first_name, username }: AuthUser, phone: PhoneValue): void {
  updateOnboardingData({
    ...phoneAnswers(phone),
    isAddingStoreForSelf: true,
    existingUserId: id,
    skipPhoneVerification: true,
    skipPasscodeCreation: true,
    firstName: first_name ?? undefined,
    username,
  });
  openStep('store-setup');
}

/**
 * Only 'sent' finishes the step; another result is told as an existing account. Failures are
 * caught here, so they appear as an alert and not under the field.
 */
async function startVerification(phone: PhoneValue, isDemo: boolean): Promise<void> {
  try {
    if ((await startPhoneVerification(phone, isDemo)) === 'sent') return finishStep();
    showAlert(
      'Account Exists',
      'This phone number is already registered. Would you like to log in to add a new store?',
      [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Log In', onPress: signIn },
      ],
    );
  } catch (error) {
    showAlert(
      'Unable to send code',
      messageOr(error, 'We could not send your verification code right now. Please try again.'),
    );
  }
}
