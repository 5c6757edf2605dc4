import { resolveNoOutletLanding } from '@/lib/landing/post-login';
import { deviceWallHref } from '@/lib/landing/routes';
import { isAuthOnboardingScreen, isAuthSegment, isTillTabsSegment } from './paths';

export interface NavigationCheckInput {
  segments: readonly string[];
  isAuthenticated: boolean;
  hasOpenOutlet: boolean;
  /** The open outlet, when its owner has blocked this device: then nothing of it may be shown. */
  blockedStoreId?: string | null;
  /** The account's role. */
  role?: string | null;
  /** A required update covers the application: whoever is signed out stays where they are. */
  mustUpdate: boolean;
}

export type NavigationDecision =
  | { type: 'stay' }
  /** An outlet is open, so its landing has to be looked up. */
  | { type: 'outlet-landing'; log: string }
  | { type: 'sign-in'; log: string }
  | { type: 'replace'; href: string; log: string };

const ENTRY_SCREENS: readonly (string | undefined)[] = ['welcome', 'login'];

/** Below `/store`, where the desk of the open outlet's team stands, these two lead on to the organisation's pages. */
const ORGANISATION_REDIRECTS: readonly (string | undefined)[] = ['team', 'assets'];

/** They stand among the sign-in screens, but are about somebody who is signed in. */
const SESSION_SCREENS: readonly (string | undefined)[] = [
  'device-auth',
  'owner-setup-wizard',
  'passcode-setup',
  'profile',
  'store-migration-waiting',
  'waiting-room',
];

/** Where somebody who isn't signed in belongs. */
export function isSignInScreen([first, second]: readonly string[]): boolean {
  return isAuthSegment(first) && !SESSION_SCREENS.includes(second);
}

/** Whether the route suits the session, and where to go when it doesn't. The first rule that applies decides. */
export function decideNavigation(input: NavigationCheckInput): NavigationDecision {
  const { segments, isAuthenticated, hasOpenOutlet, blockedStoreId, role, mustUpdate } = input;
  const [first, second] = segments;
  const inAuthGroup = isAuthSegment(first);
  const isOfOutlet = isTillTabsSegment(first) || (first === 'store' && !ORGANISATION_REDIRECTS.includes(second));
  const atEntryScreen = inAuthGroup && ENTRY_SCREENS.includes(second);

  if (!isAuthenticated) {
    if (isSignInScreen(segments) || mustUpdate) return { type: 'stay' };
    return { type: 'sign-in', log: 'Not authenticated, redirecting to unauthenticated landing' };
  }
  if (blockedStoreId && (isOfOutlet || atEntryScreen || !first)) {
    const log = 'Device blocked at the open store, redirecting to the device wall';
    return { type: 'replace', href: deviceWallHref(blockedStoreId), log };
  }
  if (hasOpenOutlet && atEntryScreen) {
    const log = 'Authenticated with store but on auth entry screen, redirecting to job landing';
    return { type: 'outlet-landing', log };
  }
  const href = resolveNoOutletLanding(role);
  if (!hasOpenOutlet && (isOfOutlet || !first)) {
    return { type: 'replace', href, log: 'Authenticated but no store, redirecting' };
  }
  if (inAuthGroup && second && !isAuthOnboardingScreen(second)) {
    return { type: 'replace', href, log: 'Authenticated but on non-onboarding auth screen, redirecting' };
  }
  return { type: 'stay' };
}
