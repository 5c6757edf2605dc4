/*
 * Adds an email and password to the account, or lets the person skip both. The button stays
 * disabled until the email is valid, the password passes the rules and both entries agree. Saving
 * sends the pair to the server first; the email enters the onboarding data after that has worked.
 * An email already in use is reported at its field, other failures above the buttons.
 */
import { useState } from 'react';
import { STORE_PASSWORD_HINT } from '@/components/account/ForgotPasswordPanel';
import { NewPasswordFields } from '@/components/kit';
import {
  SignupError,
  SignupFormField,
  SignupPrimaryButton,
  SignupStack,
  SignupText,
  useStepWork,
} from '@/components/signup';
import { isValidEmail, validatePassword } from '@/lib/access/password-rules';
import { authService } from '@/services/access/auth';
import { ApiError } from '@/services/api';
import { updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { finishStep } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';

export function EmailPasswordScreen() {
  const data = useOnboardingStore((state) => state.data);
  const [typedEmail, setTypedEmail] = useState(data.email ?? '');
  const [password, setPassword] = useState('');
  const [confirm, setConfirm] = useState('');
  const [emailError, setEmailError] = useState<string>();
  const { isBusy, error, run } = useStepWork();
  const email = typedEmail.trim().toLowerCase();
  // Given both to validatePassword and to the password fields, so that the button and the fields
  // judge by the same name and phone.
  const identity = { firstName: data.firstName, phone: data.phoneNumber };
  const isComplete = isValidEmail(email) && validatePassword(password, identity).ok && confirm === password;

  const save = async () => {
    setEmailError(undefined);
    try {
      await authService.setPassword({ email, password });
    } catch (failure) {
      // Something other than an answer from the server, so the message points to skipping as a way
      // on.
      if (!(failure instanceof ApiError))
        throw new Error('Could not save your password. You can skip and add it later.');
      // Either sign is enough for an email in use: status 409 without a code, or the code
      // 'email_in_use' with another status. A 500 without that code is thrown on to run.
      if (failure.statusCode !== 409 && failure.payload?.code !== 'email_in_use') throw failure;
      return setEmailError('This email is already in use.');
    }
    // The password is not stored here; it goes no further than the request and this screen's
    // state.
    updateOnboardingData({ email });
    finishStep();
  };

  return (
    <SignupStepContainer
      stepId="email-password"
      footer={
        <>
          <SignupError>{error}</SignupError>
          <SignupPrimaryButton
            label="Continue"
            disabled={!isComplete}
            loading={isBusy}
            onPress={() => void run(save)}
          />
          <SignupPrimaryButton variant="secondary" label="Skip for now" disabled={isBusy} onPress={finishStep} />
        </>
      }
    >
      <SignupStack gap={16}>
        <SignupFormField
          label="Email"
          placeholder="you@example.com"
          inputMode="email"
          autoComplete="email"
          autoCapitalize="none"
          autoCorrect={false}
          value={typedEmail}
          error={emailError}
          onChangeText={(text) => {
            setTypedEmail(text);
            // The complaint was about the former text and would be wrong beside a new one.
            setEmailError(undefined);
          }}
        />
        <SignupText>{STORE_PASSWORD_HINT}</SignupText>
        <NewPasswordFields
          password={password}
          confirm={confirm}
          onPasswordChange={setPassword}
          onConfirmChange={setConfirm}
          identity={identity}
          editable={!isBusy}
        />
      </SignupStack>
    </SignupStepContainer>
  );
}
