import type { ReactNode } from 'react';
import { useServerData } from '@/components/data';
import { Fetched } from '@/components/signup/Fetched';
import { recallNewStore } from '@/services/session/sign-up';
import { useAuthStore } from '@/stores/auth-store';
import { SignupStepContainer } from '../frame/SignupStepContainer';

/** A step about the new store. After a reload the session has only its id, as its data isn't on this device yet. */
export function StoreStep({ stepId, children }: { stepId: string; children: ReactNode }) {
  const missingId = useAuthStore(({ selectedStore, currentStoreId }) => (selectedStore ? null : currentStoreId));
  const recalled = useServerData(missingId && `new-store:${missingId}`, recallNewStore);
  if (!missingId) return children;
  return (
    <SignupStepContainer stepId={stepId}>
      <Fetched reading={recalled} failure="Your new store could not be loaded.">
        {() => null}
      </Fetched>
    </SignupStepContainer>
  );
}
