import type { AuthUser } from '@/lib/access/auth-user';

/** The name that people at the outlet know somebody by; the user name when the account has no other. */
export function displayNameOf(user: Pick<AuthUser, 'first_name' | 'last_name' | 'username'> | null): string {
  const fullName = [user?.first_name, user?.last_name].map((part) => part?.trim()).filter(Boolean);
  return fullName.join(' ') || user?.username.trim() || '';
}

/** Who served, as a receipt says it. */
export const resolveStaffDisplayName = (user: Parameters<typeof displayNameOf>[0]): string =>
  displayNameOf(user) || 'Cashier';
