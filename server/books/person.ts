import type { Store } from '../data/store';

/** Who somebody is, as lists of people show them. */
export function personOf(store: Store, userId: unknown) {
  const user = store.get('users', String(userId));
  const name = [user?.first_name, user?.last_name].filter(Boolean).join(' ').trim();
  return {
    userId: String(userId),
    username: user?.username ?? null,
    displayName: name || user?.username || 'Staff Member',
    phone: user?.phone ?? null,
  };
}
