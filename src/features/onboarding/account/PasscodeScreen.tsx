/*
 * Takes a new passcode during sign-up, puts it among the onboarding answers and finishes the step.
 */
import { SignupPrimaryButton } from '@/components/signup';
import { updateOnboardingData, useOnboardingStore } from '@/stores/onboarding-store';
import { finishStep } from '../frame/navigation';
import { SignupStepContainer } from '../frame/SignupStepContainer';
import { NewPasscode } from './NewPasscode';

export function PasscodeScreen() {
  const isDemoMode = useOnboardingStore((state) => state.isDemoMode);
  const keep = (passcode: string) => {
    updateOnboardingData({ passcode });
    finishStep();
  };
  // In a demo the footer's button finishes the step without storing a passcode; outside one,
  // choosing a passcode is the way on.
  return (
    <SignupStepContainer
      stepId="passcode"
      footer={isDemoMode ? <SignupPrimaryButton label="Use the demo passcode" onPress={finishStep} /> : null}
    >
      <NewPasscode onChosen={keep} />
    </SignupStepContainer>
  );
}
