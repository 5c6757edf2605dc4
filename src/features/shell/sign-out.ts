/*
 * Asks for a confirmation that names what is lost, and logs out only after a yes.
 */
import { confirm } from '@/components/alerts';
import { useAuthStore } from '@/stores/auth-store';
import { getTill } from '@/stores/till';

/** Asks first: an open sale goes with the session. */
export async function signOut(): Promise<void> {
  // With no till there is no sale to lose, so the milder text is used.
  const loss = getTill()?.hasLines()
    ? 'The open sale on this till is discarded.'
    : 'The next person signs in with their passcode.';
  if (!(await confirm('Sign out?', loss, { confirmText: 'Sign out', destructive: true }))) return;
  await useAuthStore.getState().logout();
}
