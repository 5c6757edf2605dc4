/*
 * Closes the demo with a note and one button that goes on to the first onboarding step; the demo
 * is left in the cleanup, and only if that button was pressed.
 */
import { useRouter } from 'expo-router';
import { useEffect, useRef } from 'react';
import { FIRST_ONBOARDING_STEP, getStep } from '@/lib/onboarding/steps';
import { leaveDemo } from '@/services/session/sign-up/demo';
import { SignupPrimaryButton } from './buttons';
import { SignupInfoCard, SignupStack, SignupText } from './parts';

export function DemoEnd() {
  const router = useRouter();
  // A ref, not state: the cleanup below is made once, on mount, and must still read the value of
  // now.
  const isLeaving = useRef(false);
  const signUp = () => {
    isLeaving.current = true;
    router.replace(getStep(FIRST_ONBOARDING_STEP).route);
  };
  // Once this screen is gone: signed out on it, the person would be sent to the sign-in instead.
  useEffect(
    () => () => {
      if (isLeaving.current) leaveDemo();
    },
    [],
  );
  return (
    <SignupStack gap={12}>
      <SignupInfoCard tone="info" icon="flask-outline" title="The demo ends here">
        <SignupText>Nothing was saved. A store needs a real account, and that takes only your phone number.</SignupText>
      </SignupInfoCard>
      <SignupPrimaryButton label="Create my account" onPress={signUp} />
    </SignupStack>
  );
}
