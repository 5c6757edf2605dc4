/*
 * Keeps old onboarding routes working by redirecting each to the step that now stands in its
 * place.
 */
import { Redirect } from 'expo-router';
import { useEffect } from 'react';
import { STORE_SELECTION_HREF } from '@/lib/landing/routes';
import { updateOnboardingData } from '@/stores/onboarding-store';

// Steps of earlier releases lead to those that took their place.

export const ToStoreSetup = () => <Redirect href="/(auth)/store-setup" />;
export const ToPasscode = () => <Redirect href="/(auth)/passcode" />;
export const ToStoreCategory = () => <Redirect href="/(auth)/store-category" />;
export const ToStoreSelection = () => <Redirect href={STORE_SELECTION_HREF} />;

export function DeprecatedEmailScreen() {
  // Runs once on mount and drops a stored email, so that the steps that follow do not find one in
  // the onboarding data.
  useEffect(() => updateOnboardingData({ email: undefined }), []);
  return <ToStoreSetup />;
}
