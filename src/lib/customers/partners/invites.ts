/**
 * Holds the wording and the input parsing for partner invitations. inviteSummary builds one line
 * from separate parts and takes its expiry part from expiryText, which gets the day from
 * inviteExpiryDay. Parts that are null or false drop out before the rest are joined.
 */
export const INVITE_STATUS_LABELS = {
  active: 'active',
  disabled: 'switched off',
  expired: 'expired',
  used_up: 'used up',
} as const;

/** Null for a blank text, undefined for what is no whole number from 1 to the most. */
export function parseOptionalWholeNumber(text: string, most: number): number | null | undefined {
  const typed = text.trim();
  if (!typed) return null;
  // Text that isn't all digits becomes 0, which the range check then turns into undefined, so
  // "1.5" and "-3" end just like "0".
  const value = /^\d+$/.test(typed) ? Number(typed) : 0;
  return value >= 1 && value <= most ? value : undefined;
}

interface InviteFacts {
  use_count: number;
  max_uses: number | null;
  expires_at: string | null;
  status: keyof typeof INVITE_STATUS_LABELS;
  requires_approval: boolean;
  pending_requests: number;
}

/**
 * No time zone is set, so the day is the one in the device's own zone.
 */
const DAY = new Intl.DateTimeFormat('en-GB', { day: 'numeric', month: 'short', year: 'numeric' });

/** Null for none, and for one that can't be read. */
export function inviteExpiryDay(expiresAt: string | null): string | null {
  const time = Date.parse(expiresAt ?? '');
  return Number.isNaN(time) ? null : DAY.format(time);
}

function expiryText({ expires_at, status }: InviteFacts): string | null {
  if (!expires_at) return 'no expiry';
  const day = inviteExpiryDay(expires_at);
  // An unreadable date gives null, so the summary leaves the part out instead of claiming "no
  // expiry".
  return day && `${status === 'expired' ? 'expired' : 'expires'} ${day}`;
}

export const inviteSummary = (invite: InviteFacts): string =>
  [
    `${invite.use_count}${invite.max_uses === null ? '' : ` of ${invite.max_uses}`} used`,
    expiryText(invite),
    invite.requires_approval && 'needs approval',
    invite.pending_requests > 0 && `${invite.pending_requests} waiting`,
  ]
    .filter(Boolean)
    .join(' · ');
