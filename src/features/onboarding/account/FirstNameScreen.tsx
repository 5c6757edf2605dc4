/*
 * Takes the first name and creates the account with it. The button and the keyboard's submit both
 * run createAccount, which checks the name, registers and finishes the step. Its errors come back
 * through run to the field, where typing clears them. Someone who already has an account is
 * redirected to store setup instead.
 */
import { Redirect } from 'expo-router';
import { useState } from 'react';
import { showErrorToast } from '@/components/overlays/toast';
import { SignupFormField, SignupPrimaryButton, useStepWork } from '@/components/signup';
import { firstNameError } from '@/lib/onboarding/account-rules';
import { PhoneUnverifiedError, registerAccount, registerDemoAccount } from '@/services/session/sign-up';
import { onboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { finishStep, openStep } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';

export function FirstNameScreen() {
  // All three must be present; a known user without a first name still gets the form.
  const hasAccount = useOnboardingStore(({ data }) =>
    Boolean(data.isAddingStoreForSelf && data.existingUserId && data.firstName),
  );
  const [name, setName] = useState(() => onboardingData().firstName ?? '');
  const { isBusy, error, setError, run } = useStepWork('Failed to create account. Please try again.');
  if (hasAccount) return <Redirect href="/(auth)/store-setup" />;

  // Trimmed before the check, so a name made of spaces is judged as an empty one.
  const goOn = () => void run(() => createAccount(name.trim()));
  return (
    <SignupStepContainer
      stepId="first-name"
      footer={<SignupPrimaryButton label="Continue" loading={isBusy} onPress={goOn} />}
    >
      <SignupFormField
        autoFocus
        label="First name"
        helper="This is how we'll greet you in the app."
        placeholder="First name"
        autoCapitalize="words"
        autoComplete="given-name"
        autoCorrect={false}
        value={name}
        error={error}
        onChangeText={(text) => {
          setName(text);
          setError(undefined);
        }}
        onSubmitEditing={goOn}
      />
    </SignupStepContainer>
  );
}

async function createAccount(firstName: string): Promise<void> {
  const problem = firstNameError(firstName);
  // Thrown rather than returned, so that a bad name takes the same way to the field as a failed
  // request.
  if (problem) throw new Error(problem);
  try {
    // Demo mode registers without waiting; both ways then share finishStep.
    if (useOnboardingStore.getState().isDemoMode) registerDemoAccount(firstName);
    else await registerAccount(firstName);
    finishStep();
  } catch (error) {
    // An unverified phone cannot be put right on this screen, so this one error leads back to the
    // code step. The others go to the field.
    if (!(error instanceof PhoneUnverifiedError)) throw error;
    // The field's own line would leave with the screen.
    showErrorToast(error.message);
    openStep('otp');
  }
}
