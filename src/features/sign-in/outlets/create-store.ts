/*
 * Decides which screen the creation of a store begins with. Being offline ends it with an alert;
 * after that the first match wins: a sign-in still waiting for its outlet, no user, an owner, an
 * organisation's admin, and last somebody without either role. What is already known goes into the
 * onboarding store before the route changes.
 */
import { showAlert } from '@/components/overlays/alerts';
import { parseE164 } from '@/lib/countries/phone';
import { isOnline } from '@/lib/network';
import { clearPendingStoreLogin, readPendingStoreLogin } from '@/lib/session/sign-in-handoff';
import { parseStoreChoices } from '@/lib/session/store-choice';
import { authService, type UserStore } from '@/services/access/auth';
import type { EntryRouter } from '@/services/session/outlet-entry';
import { firstOutletAnswers } from '@/services/session/sign-up/first-outlet';
import { useAuthStore } from '@/stores/auth-store';
import { useOnboardingStore } from '@/stores/onboarding-store';
import type { SelectionVariant } from './selection-flow';

const PROFILE_COMPLETION = '/(auth)/profile-completion?firstStore=1';

interface CreateRouter extends EntryRouter {
  push(route: string): void;
}

/** Leads somebody to a store of their own, by the shortest way for what is known about them. */
export async function handleCreateStore(router: CreateRouter, variant?: SelectionVariant): Promise<void> {
  if (!(await isOnline())) return showAlert('Internet Required', 'Connect to the internet to create a new store.');
  const { user, isAuthenticated } = useAuthStore.getState();
  const { updateData, data } = useOnboardingStore.getState();

  // The waiting sign-in counts only on the login path and without a session.
  const handoff = variant === 'login' && !isAuthenticated ? readPendingStoreLogin() : null;
  if (handoff) {
    // `tempAuthStoreId` becomes the first choice's store, or undefined when there are no choices.
    const { phone, passcode, choices } = handoff;
    const { dialCode, countryCode } = parseE164(phone);
    updateData({
      isCreatingFirstStore: true,
      skipPhoneVerification: true,
      skipPasscodeCreation: true,
      phoneNumber: phone,
      passcode,
      tempAuthStoreId: parseStoreChoices(choices)[0]?.storeId,
      phoneDialCode: dialCode,
      countryCode,
    });
    clearPendingStoreLogin();
    return router.replace(PROFILE_COMPLETION);
  }
  if (!user) return router.replace('/(auth)/country');

  let stores: UserStore[];
  try {
    stores = await authService.getUserStores();
  } catch {
    // Without the memberships an owner can't be told from a newcomer, so nothing is guessed.
    return showAlert('Error', 'Failed to verify your account. Please try again.');
  }
  // The owner's role is tested first and decides for somebody who is also an admin.
  if (stores.some(({ role }) => role === 'owner')) return router.replace('/(auth)/store-confirmation');
  if (stores.some(({ orgRole }) => orgRole === 'admin')) return router.push('/merchant/outlets/create');

  updateData(firstOutletAnswers(user));
  // First name, passcode and country must all be there; with one missing, the profile comes first.
  const hasSignedUp = variant === 'onboarding' && data.firstName && data.passcode && data.countryCode;
  router.replace(hasSignedUp ? '/(auth)/store-setup?firstStore=1' : PROFILE_COMPLETION);
}
