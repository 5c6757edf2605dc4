/*
 * Checks the code sent to the phone number and offers a new one once a waiting time has passed.
 * Typing, the button and the keyboard's submit all lead to verify, which checks the length, asks
 * the server unless in demo mode, and finishes the step. Errors from the check and from NewCode
 * share the line below the field. Without a phone number there is nothing to verify, and the
 * screen redirects to the phone step.
 */
import { Redirect } from 'expo-router';
import { useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { showSuccessToast } from '@/components/overlays/toast';
import { SignupFormField, SignupLinkButton, SignupPrimaryButton, SignupText, useStepWork } from '@/components/signup';
import { digitsOnlyPasscode, PASSCODE_LENGTH } from '@/lib/access/passcode-rules';
import { ApiError } from '@/lib/api/api-error';
import { formatPhoneForDisplay, parseE164 } from '@/lib/countries/phone';
import { messageOr } from '@/lib/values/error-message';
import { sendCode, verifyCode } from '@/services/session/sign-up';
import { onboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { finishStep, openStep } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';

export function CodeScreen() {
  const phoneNumber = useOnboardingStore((state) => state.data.phoneNumber);
  const isDemoMode = useOnboardingStore((state) => state.isDemoMode);
  // Starts from a code already in the onboarding data, if there is one. It is read once and does
  // not follow later changes of the store.
  const [code, setCode] = useState(() => onboardingData().otp ?? '');
  const { isBusy, error, setError, run } = useStepWork('The code could not be checked. Please try again.');
  // Stands below the hooks because React needs the same hooks to run on each render, whether or
  // not it redirects.
  if (!phoneNumber) return <Redirect href="/(auth)/phone" />;

  const verify = (digits: string) =>
    void run(async () => {
      // The button and the submit key work with a short code too, so the length is checked here;
      // the thrown message appears at the field.
      if (digits.length < PASSCODE_LENGTH) throw new Error('Enter all 6 digits of the code.');
      // In demo mode a code of full length passes without a request.
      if (!isDemoMode)
        await verifyCode(digits).catch((error) => {
          // A field that is full takes no further digits, so the right code would be ignored. Without an answer it stays.
          if (error instanceof ApiError && error.statusCode) setCode('');
          // Thrown on after the clearing, so that finishStep is not reached and run learns of the
          // failure.
          throw error;
        });
      finishStep();
    });
  const type = (text: string) => {
    const digits = digitsOnlyPasscode(text);
    setCode(digits);
    setError(undefined);
    // Checks by itself once the last digit is in. The comparison with the previous code prevents a
    // second request when a change leaves the same digits, such as a letter typed after a full
    // code.
    if (digits.length === PASSCODE_LENGTH && digits !== code) verify(digits);
  };

  return (
    <SignupStepContainer
      stepId="otp"
      onBack={() => openStep('phone')}
      footer={
        <>
          <SignupPrimaryButton label="Verify" loading={isBusy} onPress={() => verify(code)} />
          {isDemoMode ? null : <NewCode onFailure={setError} />}
        </>
      }
      afterCard={<SignupLinkButton label="Wrong number? Change it" onPress={() => openStep('phone')} />}
    >
      <SignupFormField
        autoFocus
        label="Verification code"
        helper={`Sent to ${formatPhoneForDisplay(parseE164(phoneNumber))}`}
        placeholder="······"
        inputMode="numeric"
        autoComplete="one-time-code"
        value={code}
        error={error}
        onChangeText={type}
        onSubmitEditing={() => verify(code)}
        inputStyle={styles.code}
      />
    </SignupStepContainer>
  );
}

function NewCode({ onFailure }: { onFailure: (message: string) => void }) {
  const [now, setNow] = useState(Date.now);
  // By the clock: timers stand still while the person reads the message in another application.
  const [allowedAt, setAllowedAt] = useState(() => now + (onboardingData().otpRetryAfterSeconds ?? 0) * 1000);
  const { isBusy, run } = useStepWork();
  // Ticks once a second to redraw the countdown. The cleanup stops the timer when the screen goes.
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000);
    return () => clearInterval(timer);
  }, []);

  const resend = () =>
    sendCode().then(
      (seconds) => {
        // The last tick may be almost a second old. Without a fresh now, a wait of 30 s could
        // start at 31.
        setNow(Date.now());
        setAllowedAt(Date.now() + seconds * 1000);
        showSuccessToast('A new code is on its way.');
      },
      (error) => onFailure(messageOr(error, 'We could not send your verification code right now. Please try again.')),
    );
  // With 17,600 ms left this gives 18. At 0 or below, the button takes the place of the text.
  const secondsLeft = Math.round((allowedAt - now) / 1000);
  if (secondsLeft > 0)
    return <SignupText centred style={styles.wait}>{`You can ask for a new code in ${secondsLeft} s`}</SignupText>;
  return (
    <SignupPrimaryButton variant="ghost" label="Send a new code" loading={isBusy} onPress={() => void run(resend)} />
  );
}

const styles = StyleSheet.create({
  code: { fontSize: FONT_SIZE.xl, letterSpacing: 12, textAlign: 'center', fontVariant: ['tabular-nums'] },
  wait: { paddingVertical: 12, fontVariant: ['tabular-nums'] },
});
