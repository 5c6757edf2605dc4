import { mayEndSession } from '@/components/navigation/may-end-session';
import { confirm } from '@/components/overlays/alerts';
import { signOutAndLeave } from '@/services/session/unauthenticated-landing';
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

/** Asks first. At a lock the next person waits, who has no say in the open sale: it is paused. */
export async function signOut({ isLocked = false } = {}): Promise<void> {
  if (isLocked) return leaveSession();
  const text = hasOpenSale()
    ? 'The open sale on this till is discarded.'
    : 'The next person signs in with their passcode.';
  if (await confirm('Sign out?', text, { confirmText: 'Sign out', destructive: true })) await discardSaleAndLeave();
}
