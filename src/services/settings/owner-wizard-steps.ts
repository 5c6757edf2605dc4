import { OWNER_SETUP_HREF } from '@/lib/landing/routes';
import { categoryOnboardingService } from './category-onboarding';

interface Replacing {
  replace(href: string): void;
}

export const completeOwnerWizardProductsStep = async (storeId: string): Promise<void> => {
  await categoryOnboardingService.autoDetectAndUpdateStatus(storeId);
};

export const advanceOwnerWizardToStep = (router: Replacing, step: string): void =>
  router.replace(`${OWNER_SETUP_HREF}?step=${step}`);

/** Brings an owner who sorted their products back to the setup, at the step after that. */
export async function finishOwnerWizardProductsAndAdvance(storeId: string | null, router: Replacing): Promise<void> {
  if (storeId) await completeOwnerWizardProductsStep(storeId);
  advanceOwnerWizardToStep(router, 'verification');
}
