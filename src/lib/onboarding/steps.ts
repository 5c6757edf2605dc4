/*
 * Holds the sign-up flow as a table of steps and answers what comes next, what came before and how
 * far along a step is. Going forward follows the `next` ids, with one branch after
 * account-complete that depends on the store intent. Going back follows the order of the table
 * instead, and progress is counted within two separate lists of ids. A new step therefore has to
 * fit the links, the table order and, if it is to be counted, one of the lists.
 */
import { CONTROL_CENTRE_HOME_HREF, STORE_SELECTION_HREF } from '@/lib/landing/routes';

export interface OnboardingStep {
  id: string;
  title: string;
  description: string;
  route: string;
  /**
   * Id of the step that follows; absent where the flow ends.
   */
  next?: string;
}

/** "later" means the same as "defer". */
export type StoreIntent = 'create-now' | 'join-existing' | 'defer' | 'later';
export type AccountKind = 'business' | 'personal';

/**
 * The route defaults to the id, so 'country' gets `/(auth)/country`. Without a `next` the key is
 * left out altogether, not set to undefined.
 */
const step = (id: string, title: string, description: string, next?: string, route = `/(auth)/${id}`) => ({
  id,
  title,
  description,
  route,
  ...(next && { next }),
});

// biome-ignore format: one step a line
export const ONBOARDING_STEPS: readonly OnboardingStep[] = [
  step('country', 'Country', 'Select your country of operation.', 'phone'),
  step('phone', 'Phone Number', 'Get verification code via SMS.', 'otp'),
  step('otp', 'Verify Code', 'Enter the 6-digit code sent to you.', 'first-name'),
  step('first-name', 'First Name', 'Tell us your name.', 'passcode'),
  step('passcode', 'Passcode', 'Quick 6-digit code for daily sign-in.', 'email-password'),
  step('email-password', 'Email and password', 'Optional sign-in you can use if you forget your PIN.', 'account-complete'),
  step('account-complete', 'Account Ready', 'Choose how you want to use Vesk POS.', 'store-category'),
  step('store-category', 'What You Sell', 'Pick the broad category that best matches what you mainly sell.', 'store-setup'),
  step('store-setup', 'Store Setup', 'Configure your store details.', 'business-verification'),
  step('business-verification', 'Business Verification', 'Submit identity documents for payouts and marketplace.', 'store-branding'),
  step('store-branding', 'Store Branding', 'Add store icon and storefront banner.', 'bootstrap'),
  step('bootstrap', 'Download Data', 'Syncing store data for offline use.', 'account-summary'),
  step('account-summary', 'Account Summary', 'Review details to share with staff.', 'merchant-home'),
  step('merchant-home', 'Merchant Home', 'Organisation hub — outlets, invitations, and merchant tools.', undefined, CONTROL_CENTRE_HOME_HREF),
  step('store-selection', 'Store Access', 'Choose a store to open (till roles / outlet picker).', undefined, STORE_SELECTION_HREF),
];

/** Of earlier releases: their addresses lead to the passcode. */
const LEGACY_STEPS: readonly OnboardingStep[] = [
  step('username', 'Username', 'Choose a unique username for your account.', 'password'),
  step('password', 'Password', 'Create a strong password.', 'store-setup'),
];

/**
 * `progressOf` counts within this list or the next one; account-complete is in neither and so has
 * no progress.
 */
export const ACCOUNT_CREATION_STEPS = ['country', 'phone', 'otp', 'first-name', 'passcode', 'email-password'];
export const STORE_CREATION_STEPS = [
  'store-category',
  'store-setup',
  'business-verification',
  'store-branding',
  'bootstrap',
  'account-summary',
];
export const FIRST_ONBOARDING_STEP = 'country';
export const FINAL_ONBOARDING_STEP = 'merchant-home';

/**
 * An unknown id throws, so a misspelt `next` shows as soon as that link is followed. Legacy ids
 * still resolve.
 */
export function getStep(id: string): OnboardingStep {
  const found = [...ONBOARDING_STEPS, ...LEGACY_STEPS].find((known) => known.id === id);
  if (!found) throw new Error(`Unknown onboarding step: ${id}`);
  return found;
}

/**
 * Null becomes undefined, which leaves one absent value to test for.
 */
export const normalizeStoreIntent = (intent?: StoreIntent | null): Exclude<StoreIntent, 'later'> | undefined =>
  intent === 'later' ? 'defer' : intent || undefined;

export function getNextStep(id: string, context: { storeIntent?: StoreIntent } = {}): OnboardingStep | undefined {
  const { next } = getStep(id);
  const intent = normalizeStoreIntent(context.storeIntent);
  // A missing intent is treated like create-now: both fall through to the table's link,
  // store-category. The intent matters at no other step.
  if (id === 'account-complete' && intent && intent !== 'create-now') return getStep(FINAL_ONBOARDING_STEP);
  return next ? getStep(next) : undefined;
}

/**
 * The first step gives index 0 - 1 = -1 and an id outside the table -1 - 1 = -2; both read
 * undefined, so legacy steps have no previous one. Row order decides here: store-selection gets
 * merchant-home, though no `next` joins them.
 */
export const getPreviousStep = (id: string): OnboardingStep | undefined =>
  ONBOARDING_STEPS[ONBOARDING_STEPS.findIndex((known) => known.id === id) - 1];

export interface StepProgress {
  /** Counted from 1. */
  position: number;
  /**
   * Size of the step's own group, not of the whole flow.
   */
  of: number;
}

/** Where a step stands among those for the account, or those for the store. */
export function progressOf(id: string): StepProgress | undefined {
  // 'otp' has index 2 among the six account steps, so it is 3 of 6. An id in neither list yields
  // undefined.
  const group = [ACCOUNT_CREATION_STEPS, STORE_CREATION_STEPS].find((steps) => steps.includes(id));
  return group && { position: group.indexOf(id) + 1, of: group.length };
}
