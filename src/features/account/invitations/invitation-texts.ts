/*
 * Words an invitation's outlet, inviter and expiry for display, with fallbacks for missing names.
 */
import type { MyInvitation } from '@/services/session/staff';

export const outletNameOf = ({ store }: MyInvitation): string => store?.name || 'Unknown Store';

export function inviterNameOf({ inviter }: MyInvitation): string {
  if (inviter?.firstName && inviter.lastName) return `${inviter.firstName} ${inviter.lastName}`;
  return inviter?.username || 'Store owner';
}

export function expiryText(expiresAt: string, now: number): string {
  // Rounding down makes one minute past expiry -1, thus expired, while 47 hours ahead reads as 1d.
  const hours = Math.floor((Date.parse(expiresAt) - now) / 3_600_000);
  if (hours < 0) return 'Expired';
  return hours < 24 ? `Expires in ${hours}h` : `Expires in ${Math.floor(hours / 24)}d`;
}
