/** Screens of the sign-up, outlet-picking and outlet-entry group on which somebody signed in may stay. */
export const AUTH_ONBOARDING_SCREENS: readonly string[] = [
  'welcome',
  'country',
  'phone',
  'otp',
  'first-name',
  'username',
  'password',
  'passcode',
  'email-password',
  'account-complete',
  'store-setup',
  'business-verification',
  'store-branding',
  'store-category',
  'bootstrap',
  'account-summary',
  'store-selection',
  'merchant-home',
  'store-confirmation',
  'profile-completion',
  'owner-setup-wizard',
  'store-migration-waiting',
  'passcode-setup',
  'device-auth',
  'profile',
  'store-login',
  'store-members',
  'store-passcode',
  'currency',
  'email',
  'ready',
  'sample-data',
  'waiting-room',
];

/** From these tabs, Back leads to the register; anywhere deeper it leads one step back. */
export const TAB_ROOT_SCREENS: readonly string[] = [
  'home',
  'index',
  'inventory',
  'sales',
  'orders',
  'customers',
  'agents',
  'drawer',
];

export function isAuthOnboardingScreen(name: string | null | undefined): boolean {
  return Boolean(name) && AUTH_ONBOARDING_SCREENS.includes(name ?? '');
}

export function isTillTabsSegment(segment: string | null | undefined): boolean {
  return segment?.includes('tabs') ?? false;
}

export function isAuthSegment(segment: string | null | undefined): boolean {
  return segment === 'auth' || segment === '(auth)';
}

export const withoutQuery = (path: string): string => path.split(/[?#]/, 1)[0] ?? '';

export const withoutTrailingSlashes = (path: string): string => path.replace(/\/+$/, '') || '/';

/** A path as the address bar shows it: without query, hash, route groups and trailing slashes. */
export function normalizeNavPath(path: string): string {
  return withoutTrailingSlashes(withoutQuery(path).replaceAll(/\/\([^/)]*\)/g, ''));
}

export function pathsMatch(a: string, b: string): boolean {
  return normalizeNavPath(a) === normalizeNavPath(b);
}

/** Where Back leaves the application: the tab where the person's work starts, or their first screen without an outlet. */
export function isAtRootDestination(at: {
  segments: readonly string[];
  isAuthenticated: boolean;
  hasStore: boolean;
  firstTab: string;
}): boolean {
  const { segments, isAuthenticated, hasStore, firstTab } = at;
  const [first] = segments;
  const screen = segments.at(-1) ?? '';
  if (!first) return true;
  if (first === '(tabs)') return pathsMatch(`/${screen}`, firstTab);
  if (!isAuthSegment(first)) return false;
  if (!isAuthenticated) return screen === 'welcome' || screen === 'login';
  return !hasStore && (screen === 'store-selection' || screen === 'merchant-home');
}
