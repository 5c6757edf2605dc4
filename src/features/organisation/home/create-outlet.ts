import { showAlert } from '@/components/overlays/alerts';
import { isOnline } from '@/lib/network';
import { authService } from '@/services/access/auth';
import type { EntryRouter } from '@/services/session/outlet-entry';
import { firstOutletAnswers } from '@/services/session/sign-up/first-outlet';
import { useAuthStore } from '@/stores/auth-store';
import { useOnboardingStore } from '@/stores/onboarding-store';

const ACCOUNT_KINDS = ['business', 'personal'] as const;

/** Leads to a new outlet: its owner's steps, an administrator's form, or somebody's very first one. */
export async function startNewOutlet(router: EntryRouter & { push(route: string): void }): Promise<void> {
  if (!(await isOnline())) {
    return showAlert('Internet Required', 'Connect to the internet to create a new outlet.');
  }
  const { user } = useAuthStore.getState();
  if (!user) return showAlert('Sign in required', 'Please sign in again to create an outlet.');
  try {
    const stores = await authService.getUserStores();
    if (stores.some(({ role }) => role === 'owner')) return router.replace('/(auth)/store-confirmation');
    if (stores.some(({ orgRole }) => orgRole === 'admin')) return router.push('/merchant/outlets/create');
    const { updateData, data } = useOnboardingStore.getState();
    updateData({
      ...firstOutletAnswers(user),
      accountKind: ACCOUNT_KINDS.find((kind) => kind === user.account_kind) ?? data.accountKind,
    });
    // By way of what the account may still lack: somebody who left the sign-up early has no passcode yet.
    router.replace('/(auth)/profile-completion?firstStore=1');
  } catch (error) {
    console.warn('[MerchantHome] Failed to start create outlet', error);
    showAlert('Error', 'Could not start outlet setup. Please try again.');
  }
}
