/*
 * Sees to it that a new store has a code fitting its country, and shows it. The effect asks for
 * one when the country appears or changes, and the link asks on demand; both go through the same
 * run and so share one busy state and one error. The code on show is read from the onboarding
 * store, not from the result of the call.
 */
import { useEffect, useEffectEvent } from 'react';
import { StatusBadge } from '@/components/kit';
import {
  SignupError,
  SignupInfoCard,
  SignupLinkButton,
  SignupSection,
  SignupText,
  useStepWork,
} from '@/components/signup';
import { issueStoreCode } from '@/services/session/sign-up';
import { useOnboardingStore } from '@/stores/onboarding-store';
import { StoreCodeCard } from './StoreCodeCard';

export function StoreCodeSection({ isFormBusy }: { isFormBusy: boolean }) {
  const countryCode = useOnboardingStore(({ data }) => data.countryCode);
  const storeCode = useOnboardingStore(({ data }) => data.storeCode);
  // In demo mode no code is requested, neither by the effect nor by a link.
  const isDemoMode = useOnboardingStore((state) => state.isDemoMode);
  const { isBusy, error, run } = useStepWork('Failed to generate code');

  // Nobody should have to ask for it. It ends in its country, so another country needs another.
  const issueFor = useEffectEvent((country: string) => {
    if (!isDemoMode && !storeCode?.endsWith(country)) void run(issueStoreCode);
  });
  // Only the country triggers this; the effect event reads the latest code without making it a
  // trigger. A code ending in GH is kept for GH, replaced once the country is NG, and a missing
  // code counts as not matching.
  useEffect(() => {
    if (countryCode) issueFor(countryCode);
  }, [countryCode]);

  return (
    <SignupSection
      title="Store Code"
      helper="Your staff find your store by it."
      badge={storeCode ? <StatusBadge tone="success" label="Auto-generated" /> : null}
    >
      {countryCode || storeCode ? null : (
        <SignupInfoCard>
          <SignupText>
            Pick your country on the previous step, capture location here, or enter coordinates manually to generate a
            store code.
          </SignupText>
        </SignupInfoCard>
      )}
      <StoreCodeCard code={storeCode} placeholder={countryCode && 'Generate code'} />
      {countryCode && !isDemoMode ? (
        <SignupLinkButton
          label={storeCode ? 'Regenerate Code' : 'Generate Code'}
          loading={isBusy}
          disabled={isFormBusy}
          onPress={() => void run(issueStoreCode)}
        />
      ) : null}
      <SignupError>{error}</SignupError>
    </SignupSection>
  );
}
