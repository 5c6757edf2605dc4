import { useRouter } from 'expo-router';
import { askToSignOut } from '@/components/account/ask-to-sign-out';
import { leavePage } from '@/components/navigation/safe-back';
import { CONTROL_CENTRE_HOME_HREF, TILL_HOME_HREF } from '@/lib/landing/routes';
import { persistActiveMerchantId } from '@/services/access/merchants/active-merchant';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

/** What the rail and both menus do. `close` folds whatever menu is open. */
export function useShellActions(merchantId: string | null, close: () => void) {
  const router = useRouter();
  const leaveFor = (href: string) => {
    close();
    leavePage(() => router.push(href));
  };
  return {
    /** The organisation is kept first, so that the Control Centre opens on it next time. */
    open(href: string) {
      close();
      if (merchantId) {
        persistActiveMerchantId(merchantId).catch((error) => console.warn('[MerchantShell] Not kept', error));
      }
      leavePage(() => (href === CONTROL_CENTRE_HOME_HREF ? router.replace(href) : router.push(href)));
    },
    openInvitations: () => leaveFor('/invitations'),
    openProfile: () => leaveFor('/(auth)/profile'),
    /** On top of the Control Centre, so that a step back leads here again. */
    openTill: () => leaveFor(TILL_HOME_HREF),
    signOut() {
      close();
      void askToSignOut(openStoreIdOf(useAuthStore.getState()) ?? undefined);
    },
  };
}

export type ShellActions = ReturnType<typeof useShellActions>;
