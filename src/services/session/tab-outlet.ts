import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';

// Each tab of a browser may show another outlet. One that is loaded anew, as also when the browser had put it to sleep,
// comes back with its own: people would sell from one outlet and book it at the other.

const KEY = 'open-outlet';

const storage = () => (typeof sessionStorage === 'undefined' ? null : sessionStorage);

useAuthStore.subscribe((state) => {
  // While a start still looks for the session, what the tab showed before counts.
  if (state.isLoading) return;
  const storeId = openStoreIdOf(state);
  if (state.user && storeId) storage()?.setItem(KEY, `${state.user.id} ${storeId}`);
  else storage()?.removeItem(KEY);
});

export function outletOfThisTab(userId: string): string | null {
  const [ownerId, storeId] = storage()?.getItem(KEY)?.split(' ') ?? [];
  return (ownerId === userId && storeId) || null;
}
