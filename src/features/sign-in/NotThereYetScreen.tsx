/*
 * Tells the person that a screen isn't available and offers the way back, both in the header and
 * as the main action. The advice depends on whether somebody is signed in.
 */
import { useEffect } from 'react';
import { EmptyState, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useAuthStore } from '@/stores/auth-store';
import { holdNavigationCheck } from '@/stores/navigation';

/** Stands at the addresses of sign-up and account screens that this version doesn't have. */
export function NotThereYetScreen() {
  const goBack = useSafeBackHandler();
  const isSignedIn = useAuthStore((state) => state.isAuthenticated);
  const advice = isSignedIn
    ? 'It comes with a later version.'
    : 'Ask the owner of your store, or sign in with an account that you have.';
  // Holds the navigation check from mounting on. The arrow has no braces on purpose: what the call
  // returns goes to React as the effect's cleanup.
  useEffect(() => holdNavigationCheck(), []);
  return (
    <FormScreenLayout onBack={goBack}>
      <EmptyState
        icon="construct-outline"
        title="This isn’t possible here yet"
        description={advice}
        actionLabel="Go back"
        onAction={goBack}
      />
    </FormScreenLayout>
  );
}
