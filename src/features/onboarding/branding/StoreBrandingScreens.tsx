/*
 * Shows the same branding picker in two places: as a step of the sign-up, where continuing
 * finishes the step, and as a page for an existing store, where continuing goes back.
 */
import { usePermission } from '@/components/access/use-permission';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { StoreBrandingPicker } from '@/components/outlets/setup/StoreBrandingPicker';
import { SignupText } from '@/components/signup';
import { useAuthStore } from '@/stores/auth-store';
import { finishStep } from '../frame/navigation';
import { SignupFrame } from '../frame/SignupFrame';
import { SignupStepContainer } from '../frame/SignupStepContainer';
import { StoreStep } from '../store/StoreStep';

export function StoreBrandingScreen() {
  return (
    <StoreStep stepId="store-branding">
      <SignupStepContainer stepId="store-branding">
        <StoreBrandingPicker embedded onContinue={finishStep} />
      </SignupStepContainer>
    </StoreStep>
  );
}

export function StoreBrandingUpdateScreen() {
  const goBack = useSafeBackHandler();
  const name = useAuthStore((state) => state.selectedStore?.name);
  const { can, loading } = usePermission();
  // Nothing is shown until the permissions are loaded, so neither the picker nor the refusal
  // appears too early. After that the picker needs the right to update settings; others are told
  // to ask the owner.
  return (
    <SignupFrame title="Store Branding" description={`How customers see ${name ?? 'your store'}.`} onBack={goBack}>
      {loading ? null : can('settings', 'update') ? (
        <StoreBrandingPicker onContinue={goBack} />
      ) : (
        <SignupText tone="lead">Ask the owner to change the store’s pictures.</SignupText>
      )}
    </SignupFrame>
  );
}
