/*
 * Chooses the words and the buttons for somebody without an outlet to open. The result depends on
 * the arguments alone: switching, joining and deferring are tried in that order, and the first
 * that holds decides. Being online matters only when none of them does, and then only for the
 * subtitle.
 */
import type { SelectionVariant } from './selection-flow';

/**
 * 'create-new' is offered when switching, 'create' in the other cases.
 */
export type EmptyAction = 'invitations' | 'create' | 'create-new';

export interface EmptyOutletsView {
  subtitle: string;
  text: string;
  /** The first is the way that suits most. All of them need the server. */
  actions: readonly { label: string; action: EmptyAction }[];
  /** The account's own screens are offered as well. */
  hasAccountActions: boolean;
}

/** What to tell somebody who has no outlet to open. Who came to join a team isn't asked to found a shop. */
export function emptyOutletsView(at: {
  variant?: SelectionVariant;
  isOnline: boolean;
  isJoining: boolean;
  isDeferring: boolean;
  pendingInvitations: number;
}): EmptyOutletsView {
  const { variant, isOnline, isJoining, isDeferring, pendingInvitations } = at;
  // Zero leaves the label bare: 2 gives 'View Invitations (2)', 0 gives 'View Invitations'.
  const count = pendingInvitations > 0 ? ` (${pendingInvitations})` : '';
  const invitations = { label: `View Invitations${count}`, action: 'invitations' } as const;
  // Tested first, so it wins even when the person is also joining or deferring. It is the one case
  // that doesn't offer the account's own screens.
  if (variant === 'switch') {
    return {
      subtitle:
        'We could not find any stores associated with your account yet. Check your invitations or create a new store.',
      text: 'Ask the owner to send you an invitation, then check View Invitations to accept it.',
      actions: [invitations, { label: 'Create New Store', action: 'create-new' }],
      hasAccountActions: false,
    };
  }
  if (isJoining) {
    return {
      subtitle: 'Check your pending invitations or ask a store owner to invite you.',
      text: 'You do not need your own store to get started. Accept an invitation to join a team.',
      actions: [invitations, { label: 'Create a Store Instead', action: 'create' }],
      hasAccountActions: true,
    };
  }
  // From here on creating a store comes before the invitations, the reverse of the two cases
  // above.
  const actions = [{ label: 'Create Your First Store', action: 'create' } as const, invitations];
  if (isDeferring) {
    return {
      subtitle: 'Create your business store when you are ready, or accept an invitation to join a team.',
      text: 'Your account is ready. Create a store when you want to start selling.',
      actions,
      hasAccountActions: true,
    };
  }
  return {
    subtitle: isOnline
      ? 'Your account is ready. Create a store or accept an invitation to get started.'
      : 'No cached stores available offline. Connect to the internet to download or create a store.',
    text: "You don't have any stores yet. Create one, check invitations, or update your profile while you wait.",
    actions,
    hasAccountActions: true,
  };
}
