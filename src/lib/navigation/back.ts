import { resolveNoOutletLanding } from '@/lib/landing/post-login';
import { CONTROL_CENTRE_HOME_HREF, TILL_HOME_HREF } from '@/lib/landing/routes';
import type { WorkspaceMode } from '@/lib/session/workspace-mode';
import { isAuthOnboardingScreen, normalizeNavPath } from './paths';

export interface ContextualHomeInput {
  pathname: string;
  workspaceMode: WorkspaceMode;
  isAuthenticated: boolean;
  hasSelectedStore: boolean;
  /** The account's role. */
  role?: string | null;
  unauthenticatedLanding: string;
}

/** The one place where somebody belongs who can't stay where they are. */
export function resolveContextualHomeHref(input: ContextualHomeInput): string {
  const { isAuthenticated, role, workspaceMode, hasSelectedStore, unauthenticatedLanding } = input;
  const path = normalizeNavPath(input.pathname);
  if (isAtOrBelow(path, '/merchant')) return CONTROL_CENTRE_HOME_HREF;
  if (!isAuthenticated) return unauthenticatedLanding;
  const isSigningIn = isAtOrBelow(path, '/auth') || isAuthOnboardingScreen(path.split('/').at(-1));
  if (isSigningIn) return resolveNoOutletLanding(role);
  // The field workspace has its home on the same tab as the till.
  if (workspaceMode === 'field' || hasSelectedStore) return TILL_HOME_HREF;
  return resolveNoOutletLanding(role);
}

const isAtOrBelow = (path: string, parent: string) => path === parent || path.startsWith(`${parent}/`);

/** Where Back leads without a history; null when every candidate is the current screen. */
export function pickBackFallback(choice: {
  currentPath: string;
  explicitFallback?: string | null;
  contextualHome: string;
}): string | null {
  const current = normalizeNavPath(choice.currentPath);
  const candidates = [choice.explicitFallback?.trim(), choice.contextualHome];
  return candidates.find((href) => href && normalizeNavPath(href) !== current) ?? null;
}

export type SafeBackPlan = { type: 'back' } | { type: 'replace'; href: string } | { type: 'stay' };

export function planSafeBack(options: { canGoBack: boolean; destination: string | null }): SafeBackPlan {
  if (options.canGoBack) return { type: 'back' };
  return options.destination ? { type: 'replace', href: options.destination } : { type: 'stay' };
}
