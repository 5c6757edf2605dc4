/*
 * Works out which setup steps an outlet still needs. planWizard reads the outlet's state from
 * several services at once, decides yes or no for each step, and returns the needed ones in a
 * fixed order, with the phone and merchant id that the screen passes on to them.
 */
import type { AuthUser } from '@/lib/access/auth-user';
import { getStoreMigrationStatus } from '@/services/session/landing';
import { categoryOnboardingService } from '@/services/settings/category-onboarding';
import { ownerWizardService } from '@/services/settings/owner-wizard';
import { readStoreContact } from '@/services/settings/store-profile';
import type { SelectedStore } from '@/stores/session-state';

/**
 * A key added here also needs a row in planWizard and a branch in the wizard screen, or it is
 * never shown.
 */
export const WIZARD_STEPS = {
  name: { title: 'Your last name', description: 'The owner’s full name belongs with the store’s records.' },
  phone: { title: 'Store phone', description: 'The number on which customers reach this store.' },
  category: { title: 'What You Sell', description: 'Pick the broad category that best matches what you mainly sell.' },
  products: {
    title: 'Classify your products',
    description: 'Customers of the marketplace find products by their category.',
  },
  verification: {
    title: 'Business Verification',
    description: 'Submit identity documents for payouts and marketplace.',
  },
};

type WizardStep = keyof typeof WIZARD_STEPS;

export interface WizardPlan {
  isOwner: boolean;
  steps: WizardStep[];
  phone: string | null;
  /**
   * Null rules out the verification step, which can't work without it.
   */
  merchantId: string | null;
}

/** Only what is missing is asked. The papers are offered once on a device, or when the address asks for them. */
export async function planWizard(store: SelectedStore, user: AuthUser, askedStep?: string): Promise<WizardPlan> {
  // One failed read rejects the whole plan, so a half-known outlet never yields a list.
  const [status, contact, wasSetUp, categories, toClassify] = await Promise.all([
    // The way here has just taken the outlet's record from the server.
    getStoreMigrationStatus(store.id, user.id, user, store, { storeFetched: true }),
    readStoreContact(store),
    ownerWizardService.isComplete(store.id),
    categoryOnboardingService.getStatus(store.id),
    categoryOnboardingService.getProductCounts(store.id),
  ]);
  // The order of the rows is the order of asking. An outlet that was set up before gets
  // verification only when the address names it, and one without a merchant id never does.
  const isNeeded: [WizardStep, boolean][] = [
    ['name', status.missingOwnerLastName],
    ['phone', status.missingStorePhone],
    ['category', status.missingPlatformCategory],
    ['products', toClassify.unclassified > 0 && !categories.categorySetupCompleted && !categories.categorySetupSkipped],
    ['verification', contact.merchantId !== null && (!wasSetUp || askedStep === 'verification')],
  ];
  // With only phone and verification needed this gives ['phone', 'verification']. The steps are
  // worked out for non-owners too; the screen drops them by isOwner.
  return { ...contact, isOwner: status.isOwner, steps: isNeeded.flatMap(([step, needed]) => (needed ? [step] : [])) };
}
