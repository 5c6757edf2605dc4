/*
 * Takes the owner of the selected outlet through its missing details, one card at a time, and then
 * enters the outlet. Wizard loads a plan of the steps once per outlet, and the step on show comes
 * from the `step` parameter of the address, so going forward means changing that parameter and not
 * a piece of state. A step that is finished calls goOn, which opens the next one or, after the
 * last, goes into the store.
 */
import { Redirect, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { useLocalData } from '@/components/data';
import { StoreCategoryPicker } from '@/components/outlets/setup/StoreCategoryPicker';
import { showErrorToast } from '@/components/overlays/toast';
import { SignupLinkButton, SignupPrimaryButton } from '@/components/signup';
import type { AuthUser } from '@/lib/access/auth-user';
import { CONTROL_CENTRE_HOME_HREF } from '@/lib/landing/routes';
import { navigateAfterStoreEntry } from '@/services/session/landing';
import { outletOpenFailure } from '@/services/session/outlet-entry';
import { useAuthStore } from '@/stores/auth-store';
import { succeedOutletLaunch } from '@/stores/outlet-launch-store';
import type { SelectedStore } from '@/stores/session-state';
import { SignupFrame } from '../frame/SignupFrame';
import { Verification } from '../verification/Verification';
import { ProductsStep } from './ProductsStep';
import { planWizard, WIZARD_STEPS } from './wizard-plan';
import { LastNameStep, StorePhoneStep } from './wizard-steps';

/** Leads an owner through what their outlet still lacks, and then into it. */
export function OwnerSetupWizardScreen() {
  const store = useAuthStore((state) => state.selectedStore);
  const user = useAuthStore((state) => state.user);
  const isLoading = useAuthStore((state) => state.isLoading);
  // The launch that led here has arrived.
  useEffect(() => succeedOutletLaunch(), []);
  // The key mounts a new wizard when another outlet is selected, so nothing held for the former
  // one carries over.
  if (store && user) return <Wizard key={store.id} store={store} user={user} />;
  // Blank while the session loads: a redirect at that moment would send away an owner whose store
  // is about to appear.
  return isLoading ? null : <Redirect href={CONTROL_CENTRE_HOME_HREF} />;
}

function Wizard({ store, user }: { store: SelectedStore; user: AuthUser }) {
  const router = useRouter();
  const asked = useLocalSearchParams<{ step?: string }>().step;
  // Read once: a step that is done stays in the count.
  const { data: plan, status } = useLocalData(`owner-wizard:${store.id}`, [], () => planWizard(store, user, asked));
  // Without this the empty list below would flash the "nothing to set up" card.
  if (status === 'loading') return null;

  // Without a plan, or for someone who isn't the owner, the list is empty and only the button into
  // the store is left.
  const steps = plan?.isOwner ? plan.steps : [];
  const step = steps.find((known) => known === asked) ?? steps[0];
  // Counted from 1, it is also the index of the step after this one. With phone and products
  // planned, phone gives position 1 and next is products; products gives 2 and no next.
  const position = step ? steps.indexOf(step) + 1 : 0;
  const next = steps[position];
  // Changing the parameter keeps this screen and its plan. A failed entry ends as a toast, so the
  // caller sees no rejection.
  const goOn = async () => {
    if (next) return router.setParams({ step: next });
    await navigateAfterStoreEntry(store.id, router, { hydration: { storeFetched: true } }).catch((error) =>
      showErrorToast(outletOpenFailure(error).message),
    );
  };
  const buttonLabel = next ? 'Continue' : 'Open my store';

  return (
    <SignupFrame
      {...(step
        ? WIZARD_STEPS[step]
        : { title: store.name ?? 'Your store', description: 'There is nothing for you to set up here.' })}
      progress={steps.length > 1 ? { position, of: steps.length } : undefined}
      afterCard={
        <SignupLinkButton label="Choose another store" onPress={() => router.replace(CONTROL_CENTRE_HOME_HREF)} />
      }
    >
      {step === 'name' ? <LastNameStep buttonLabel={buttonLabel} onSaved={goOn} /> : null}
      {step === 'phone' ? (
        <StorePhoneStep
          storeId={store.id}
          countryCode={store.country_code}
          known={plan?.phone ?? user.phone}
          buttonLabel={buttonLabel}
          onSaved={goOn}
        />
      ) : null}
      {step === 'category' ? (
        <StoreCategoryPicker storeId={store.id} countryCode={store.country_code} onSaved={() => void goOn()} />
      ) : null}
      {step === 'products' ? <ProductsStep storeId={store.id} onSkipped={goOn} /> : null}
      {step === 'verification' && plan?.merchantId ? (
        <Verification merchantId={plan.merchantId} onContinue={() => void goOn()} />
      ) : null}
      {step ? null : <SignupPrimaryButton label={buttonLabel} onPress={() => void goOn()} />}
    </SignupFrame>
  );
}
