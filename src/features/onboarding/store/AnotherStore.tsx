/*
 * Asks an owner who already has a store what kind of addition they want. One way opens the form
 * for an outlet with the same products, the other goes through the signup steps to a separate
 * store, and the rest lead back to the list of stores. Whether the first way is offered depends on
 * the open outlet and the role held there.
 */
import { runsOrganisation, usePermission } from '@/components/access/use-permission';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { SignupInfoCard, SignupPrimaryButton, SignupText } from '@/components/signup';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { startAnotherStore } from '@/services/session/sign-up';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { replaceOnboardingRoute } from '../frame/navigation';
import { SignupFrame } from '../frame/SignupFrame';

/**
 * The new start is made before the route changes, so the category step doesn't open ahead of it.
 */
function takeStoreSteps(): void {
  startAnotherStore();
  replaceOnboardingRoute('/(auth)/store-category?draft=1');
}

/** For an owner who may have been looking for the store they have. */
export function StoreConfirmationScreen() {
  const goBack = useSafeBackHandler(CONTROL_CENTRE_HOME_HREF);
  const access = usePermission();
  // With no outlet open, or no role known, isElsewhere is false and both ways are offered. With an
  // outlet open and a role that doesn't run the organisation, the first button goes and "Create
  // another store" takes its place as the primary one.
  const hasOutlet = useAuthStore(openStoreIdOf) !== null;
  // The other way adds to the organisation of the open outlet, where this owner may only be a cashier.
  const isElsewhere = hasOutlet && access.role !== null && !runsOrganisation(access);
  return (
    <SignupFrame
      title="Create another store?"
      description="You already own a store. This adds a new one beside it."
      onBack={goBack}
      footer={
        <>
          {isElsewhere ? null : (
            <SignupPrimaryButton
              label="Sell the same products there"
              onPress={() => replaceOnboardingRoute('/merchant/outlets/create')}
            />
          )}
          <SignupPrimaryButton
            variant={isElsewhere ? 'primary' : 'secondary'}
            label="Create another store"
            onPress={takeStoreSteps}
          />
          <SignupText centred>For a shop that sells something else. It starts empty.</SignupText>
          <SignupPrimaryButton
            variant="ghost"
            label="Back to my stores"
            onPress={() => replaceOnboardingRoute(CONTROL_CENTRE_HOME_HREF)}
          />
        </>
      }
    >
      <SignupInfoCard icon="storefront-outline" title="Its own books">
        <SignupText>
          It has its own stock, sales, customers and team. You sign in with the same phone number and passcode.
        </SignupText>
      </SignupInfoCard>
    </SignupFrame>
  );
}
