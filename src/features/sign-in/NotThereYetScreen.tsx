import { useEffect } from 'react';
import { EmptyState, FormScreenLayout } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { holdNavigationCheck } from '@/stores/navigation';
import { succeedOutletLaunch } from '@/stores/outlet-launch-store';

/** Stands at the addresses of sign-up and account screens that this version doesn't have. */
export function NotThereYetScreen() {
  const goBack = useSafeBackHandler();
  useEffect(() => holdNavigationCheck(), []);
  // The setup of an outlet is one of them: the launch that led here has arrived.
  useEffect(() => succeedOutletLaunch(), []);
  return (
    <FormScreenLayout onBack={goBack}>
      <EmptyState
        icon="construct-outline"
        title="This isn’t possible here yet"
        description="Ask the owner of your store, or sign in with an account that you have."
        actionLabel="Go back"
        onAction={goBack}
      />
    </FormScreenLayout>
  );
}
