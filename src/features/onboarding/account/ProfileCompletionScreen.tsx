/*
 * Collects a first name and, where none is known yet, a passcode from somebody about to make a
 * first store. Saving validates both, writes them to the onboarding answers, makes sure of a
 * session and completes the account, in that order, before the route is replaced. A thrown problem
 * ends up in the footer through useStepWork.
 */
import { Redirect } from 'expo-router';
import { useState } from 'react';
import { PasswordField } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import {
  SignupError,
  SignupFormField,
  SignupPrimaryButton,
  SignupStack,
  SignupText,
  useStepWork,
} from '@/components/signup';
import { digitsOnlyPasscode, newPasscodeError } from '@/lib/access/passcode-rules';
import { firstNameError } from '@/lib/onboarding/account-rules';
import { completeAccount, ensureSession } from '@/services/session/sign-up';
import { useAuthStore } from '@/stores/auth-store';
import { onboardingData, updateOnboardingData } from '@/stores/onboarding-store';
import { FIRST_STORE_SETUP_HREF, replaceOnboardingRoute } from '../frame/navigation';
import { SignupFrame } from '../frame/SignupFrame';

/** Before the first store of somebody who has an account: what the sign-up would have asked. */
export function ProfileCompletionScreen() {
  const goBack = useSafeBackHandler();
  const user = useAuthStore((state) => state.user);
  // A snapshot from the first render, on purpose not a subscription. Saving writes the passcode to
  // the same answers, and a live value would then hide the passcode field and lose the old value
  // that a failure has to restore.
  const [known] = useState(onboardingData);
  const [name, setName] = useState(known.firstName ?? user?.first_name ?? '');
  const [passcode, setPasscode] = useState(known.passcode ?? '');
  const { isBusy, error, run } = useStepWork();
  // Either a signed-in user or a tempAuthStoreId is needed to go on; with neither, the person
  // starts at the country.
  if (!user && !known.tempAuthStoreId) return <Redirect href="/(auth)/country" />;

  const save = async () => {
    // Trimming comes before the comparison, so ' Ana ' equals a first_name of 'Ana' and skips the
    // name rules.
    const firstName = name.trim();
    // A name that the account has already is good as it is.
    const problem =
      (firstName === user?.first_name ? null : firstNameError(firstName)) ??
      (known.passcode ? null : newPasscodeError(passcode));
    // Throwing hands the text to run, and nothing has been written yet at this point.
    if (problem) throw new Error(problem);
    // isCreatingFirstStore is read again at the end of the first download, where it leads past the
    // account summary.
    updateOnboardingData({
      firstName,
      passcode,
      isCreatingFirstStore: true,
      phoneNumber: known.phoneNumber ?? user?.phone,
    });
    await ensureSession();
    await completeAccount('create-now', user?.account_kind === 'personal' ? 'personal' : 'business').catch(
      (failure) => {
        // The store's steps would make a refused passcode the account's.
        updateOnboardingData({ passcode: known.passcode });
        // Thrown again so that the line after this call isn't reached and the person stays here
        // with the error.
        throw failure;
      },
    );
    replaceOnboardingRoute(FIRST_STORE_SETUP_HREF);
  };

  return (
    <SignupFrame
      title="Complete Profile"
      description="A little about you, then on to your store."
      onBack={goBack}
      footer={
        <>
          <SignupError>{error}</SignupError>
          <SignupPrimaryButton label="Continue" loading={isBusy} onPress={() => void run(save)} />
        </>
      }
    >
      <SignupStack gap={16}>
        <SignupFormField
          label="First name"
          autoCapitalize="words"
          autoCorrect={false}
          value={name}
          onChangeText={setName}
        />
        {known.passcode ? null : (
          <SignupStack gap={8}>
            <PasswordField
              label="Passcode"
              placeholder="6 digits"
              showRule={false}
              value={passcode}
              onChangeText={(text) => setPasscode(digitsOnlyPasscode(text))}
            />
            <SignupText>The one you sign in with. If you have none yet, this becomes it.</SignupText>
          </SignupStack>
        )}
      </SignupStack>
    </SignupFrame>
  );
}
