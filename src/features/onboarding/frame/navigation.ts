import { router } from 'expo-router';
import { getStep } from '@/lib/onboarding/steps';
import { useOnboardingStore } from '@/stores/onboarding-store';

export const FIRST_STORE_SETUP_HREF = '/(auth)/store-setup?firstStore=1';

/** No step leaves an entry in the history: Back doesn't walk through an account that is made already. */
export const replaceOnboardingRoute = (href: string): void => router.replace(href);

export const openStep = (stepId: string): void => replaceOnboardingRoute(getStep(stepId).route);

/** The step on the screen is done. */
export function finishStep(): void {
  useOnboardingStore.getState().goToNext();
  openStep(useOnboardingStore.getState().currentStep);
}

/** The answers go, the passcode among them. */
export function leaveOnboarding(): void {
  openStep('merchant-home');
  useOnboardingStore.getState().reset();
}
