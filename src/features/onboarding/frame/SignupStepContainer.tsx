import { useEffect } from 'react';
import { useIsInFront } from '@/components/data/in-front';
import { DemoEnd } from '@/components/signup/DemoEnd';
import { getStep, progressOf, STORE_CREATION_STEPS } from '@/lib/onboarding/steps';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { DemoStepperBar } from './DemoStepperBar';
import { SignupFrame, type SignupFrameProps } from './SignupFrame';

/** From these on there has to be a real account. */
const STEPS_WITHOUT_DEMO = STORE_CREATION_STEPS.slice(1);

type SignupStepContainerProps = { stepId: string } & Omit<
  SignupFrameProps,
  'title' | 'description' | 'progress' | 'beforeCard'
>;

/** A step of the catalogue in its frame. The one that is shown is the current one. */
export function SignupStepContainer({ stepId, footer, ...frame }: SignupStepContainerProps) {
  const { title, description } = getStep(stepId);
  const isInFront = useIsInFront();
  const endsDemo = useOnboardingStore((state) => state.isDemoMode) && STEPS_WITHOUT_DEMO.includes(stepId);
  useEffect(() => {
    if (isInFront) useOnboardingStore.getState().goToStep(stepId);
  }, [stepId, isInFront]);
  return (
    <SignupFrame
      title={title}
      description={description}
      progress={progressOf(stepId)}
      beforeCard={<DemoStepperBar currentStepId={stepId} />}
      footer={endsDemo ? <DemoEnd /> : footer}
      {...frame}
    />
  );
}
