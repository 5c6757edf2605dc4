/*
 * Offers to classify the products now or to put it off. The first pushes a screen on top of the
 * wizard, which stays beneath it; the second records the choice and moves the wizard on.
 */
import { useRouter } from 'expo-router';
import { SignupLinkButton, SignupPrimaryButton, SignupStack, SignupText, useStepWork } from '@/components/signup';
import { categoryOnboardingService } from '@/services/settings/category-onboarding';

/** The products are sorted on a screen of their own, which leads back here. */
export function ProductsStep({ storeId, onSkipped }: { storeId: string; onSkipped(): Promise<void> }) {
  const router = useRouter();
  const { isBusy, run } = useStepWork();
  // If recording the skip fails, onSkipped isn't reached and this step stays on the screen.
  const skip = async () => {
    await categoryOnboardingService.markSetupSkipped(storeId);
    await onSkipped();
  };
  return (
    <SignupStack>
      <SignupText>Most get a suggestion from their name, so a few taps are enough to begin with.</SignupText>
      <SignupPrimaryButton
        label="Classify products"
        loading={isBusy}
        onPress={() => router.push('/merchant/classify?from=setup')}
      />
      <SignupLinkButton label="Skip for now" onPress={() => void run(skip)} />
    </SignupStack>
  );
}
