import { router } from 'expo-router';
import { createContext, use } from 'react';
import { pickBackFallback, planSafeBack, resolveContextualHomeHref } from '@/lib/navigation/back';
import { pathsMatch } from '@/lib/navigation/paths';
import { groupBy } from '@/lib/values/group-by';
import { whenIdle } from '@/platform/when-idle';
import { getCachedUnauthenticatedLanding } from '@/services/session/unauthenticated-landing';
import { useAuthStore } from '@/stores/auth-store';
import { getObservedPathname } from '@/stores/navigation';
import { heldPages, type LeaveHold, type PagePath } from '@/stores/typed-work';
import { useWorkspaceModeStore } from '@/stores/workspace-mode-store';

/** Long enough for a screen to have changed; shorter than somebody takes to tap again. */
const SAFE_BACK_VERIFY_MS = 280;

/** Only the latest step back is looked after: an older one has been overtaken. */
let backSequence = 0;

/** Where the person belongs now, if they can't stay. */
export function currentContextualHome(): string {
  const { isAuthenticated, selectedStore, user } = useAuthStore.getState();
  return resolveContextualHomeHref({
    pathname: getObservedPathname(),
    workspaceMode: useWorkspaceModeStore.getState().mode,
    isAuthenticated,
    hasSelectedStore: selectedStore !== null,
    role: user?.role,
    unauthenticatedLanding: getCachedUnauthenticatedLanding(),
  });
}

/** Takes the place of the current screen once its animations have ended, so that no transition is torn. */
export function replaceWhenIdle(href: string, then?: () => void): void {
  whenIdle(() => {
    router.replace(href);
    then?.();
  });
}

export interface DropOptions {
  /** False for what may not come in the end: the work goes only with the page itself. */
  drops?: boolean;
}

/**
 * Runs what leads away from the page in front, unless the person decides to stay. Closing a page `within` it asks only for
 * what was typed there; a menu asks for all.
 */
export function leavePage(go: () => void, within?: object): void {
  const asked = heldPages()
    .filter(({ path }) => !within || path.includes(within))
    .sort((a, b) => b.path.length - a.path.length);
  if (asked.length === 0) go();
  else void mayDrop(asked).then((isDropped) => isDropped && go());
}

/** It comes after every other question, as whoever agrees has their work dropped. */
export const mayLeavePage = (options?: DropOptions): Promise<boolean> => mayDrop([...heldPages()], options);

/** Once for each page, whatever was typed there. A second press asks anew, which answers the open question with "Stay". */
async function mayDrop(asked: readonly LeaveHold[], { drops = true }: DropOptions = {}): Promise<boolean> {
  for (const holds of groupBy(asked, ({ path }) => path.at(-1) ?? 'outermost').values()) {
    const messages = new Set(holds.map(({ message }) => message()));
    if (!(await holds[0]?.ask([...messages].join(' ')))) return false;
  }
  if (drops) for (const { drop } of asked) drop();
  return true;
}

/** One step back, or to the fallback without a history. Never leaves a blank screen, and never the application. */
export const safeGoBack = (options: { fallback?: string | null } = {}): void => leavePage(() => goBack(options));

function goBack({ fallback }: { fallback?: string | null }): void {
  const startedAt = getObservedPathname();
  const destination = pickBackFallback({
    currentPath: startedAt,
    explicitFallback: fallback,
    contextualHome: currentContextualHome(),
  });
  const plan = planSafeBack({ canGoBack: router.canGoBack(), destination });
  if (plan.type === 'replace') replaceWhenIdle(plan.href);
  if (plan.type !== 'back') return;

  backSequence += 1;
  const sequence = backSequence;
  try {
    router.back();
  } catch (error) {
    console.warn('[safeGoBack] router.back() failed, using fallback', error);
    if (destination) router.replace(destination);
    return;
  }
  setTimeout(() => {
    const hasMoved = sequence !== backSequence || !pathsMatch(getObservedPathname(), startedAt);
    if (!hasMoved && destination) router.replace(destination);
  }, SAFE_BACK_VERIFY_MS);
}

/** Each `PageWithin` gives its own. */
export const InnerPageContext = createContext<{ path: PagePath; close?: () => void }>({ path: [] });

/** For back buttons: `fallback` is where the screen is usually reached from. Within another page it leads back to that. */
export function useSafeBackHandler(fallback?: string | null): () => void {
  const { close } = use(InnerPageContext);
  return close ?? (() => safeGoBack({ fallback }));
}

const innerPages: (() => void)[] = [];

/** Until the returned function is called, the device's and the browser's Back close this page first. */
export function openInnerPage(close: () => void): () => void {
  innerPages.push(close);
  return () => void innerPages.splice(innerPages.indexOf(close), 1);
}

/** What the device's and the browser's Back do on a page: one step, from the innermost. */
export const stepBack = (): void => (innerPages.at(-1) ?? safeGoBack)();
