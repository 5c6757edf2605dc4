import { mayEndSession } from '@/components/navigation/may-end-session';
import { confirm } from '@/components/overlays/alerts';
import { isOnline } from '@/lib/network';
import { logoutOrInvalidate } from '@/services/api/session-expiry';
import { signOutAndLeave } from '@/services/session/unauthenticated-landing';
import { replaceRoute } from '@/stores/navigation';
import { hasOpenSale } from '@/stores/till';

/** Asks only for typed work. An open sale is paused. */
export async function leaveSession(): Promise<void> {
  if (await mayEndSession()) await signOutAndLeave();
}

/** For a person who was told that the open sale goes. Any other end of a session pauses it. */
export async function discardSaleAndLeave(): Promise<void> {
  if (!(await mayEndSession())) return;
  if (hasOpenSale()) (await import('@/stores/cart')).useCartStore.getState().clearLiveSale();
  await signOutAndLeave();
}

/** The next person of a shared till names themselves at once. The open sale is paused for whoever rang it up. */
export async function handOverTill(): Promise<void> {
  if (!(await mayEndSession())) return;
  // Without a line nobody gets in by the store's code, but by their number.
  if (!(await isOnline())) return signOutAndLeave();
  // First, as whoever is signed out on another screen is led to the sign-in by number.
  replaceRoute('/(auth)/store-login');
  await logoutOrInvalidate('[Session] Sign-out failed; ending the session on this device');
}

/** Asks first. At a lock the next person waits, who has no say in the open sale: it is paused. */
export async function signOut({ isLocked = false } = {}): Promise<void> {
  if (isLocked) return leaveSession();
  const text = hasOpenSale()
    ? 'The open sale on this till is discarded.'
    : 'The next person signs in with their passcode.';
  if (await confirm('Sign out?', text, { confirmText: 'Sign out', destructive: true })) await discardSaleAndLeave();
}
