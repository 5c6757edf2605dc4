import { router } from 'expo-router';
import { pickBackFallback, planSafeBack, resolveContextualHomeHref } from '@/lib/navigation/back';
import { pathsMatch } from '@/lib/navigation/paths';
import { whenIdle } from '@/platform/when-idle';
import { getCachedUnauthenticatedLanding } from '@/services/session/unauthenticated-landing';
import { useAuthStore } from '@/stores/auth-store';
import { getObservedPathname } from '@/stores/navigation';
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

type Question = () => Promise<boolean>;
let question: Question | null = null;

/** What the page in front asks before it is left, such as whether its changes may be dropped. */
export function holdPage(ask: Question): () => void {
  question = ask;
  return () => {
    if (question === ask) question = null;
  };
}

/** Runs what leads away from the page in front, unless the person decides to stay. */
export function leavePage(go: () => void): void {
  if (question) void question().then((isSure) => isSure && go());
  else go();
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

/** For back buttons: `fallback` is where the screen is usually reached from. */
export function useSafeBackHandler(fallback?: string | null): () => void {
  return () => safeGoBack({ fallback });
}
