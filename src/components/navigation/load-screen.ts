import { type SitemapType, useSitemap } from 'expo-router';
import { ctx } from 'expo-router/_ctx';
import { keepScansFor } from '@/components/shortcuts/use-unsold-scans';
import { normalizeNavPath, pathsMatch } from '@/lib/navigation/paths';
import { getObservedPathname } from '@/stores/navigation';

/** On a slow line an empty page is a better answer to a press than none. */
const MOST_WAIT_MS = 300;
/** By then the address is the new one, unless something else has come between. */
const ARRIVED_MS = 1000;

let asked = 0;

/** The screen's file, after those of the frames around it. */
function filesOf({ href, contextKey, children }: SitemapType, path: string): string[] {
  if (children.length === 0) return normalizeNavPath(String(href)) === path ? [contextKey] : [];
  const within = children.map((child) => filesOf(child, path)).find((files) => files.length > 0);
  return within ? [contextKey, ...within] : [];
}

/**
 * Loads a screen's code, then goes there. While the router itself loads some it shows an empty page, and what follows one
 * of those is held back by React until 0.3 s have passed.
 */
export function useLoadScreen(): (href: string, go: () => void) => Promise<void> {
  const root = useSitemap();
  return async (href, go) => {
    asked += 1;
    const ask = asked;
    const from = getObservedPathname();
    const pressedAt = performance.now();
    const isOnTheWay = () =>
      !pathsMatch(from, href) && getObservedPathname() === from && performance.now() - pressedAt < ARRIVED_MS;
    setTimeout(keepScansFor(isOnTheWay), ARRIVED_MS);
    const files = root ? filesOf(root, normalizeNavPath(href)) : [];
    const wait = new Promise((resolve) => setTimeout(resolve, MOST_WAIT_MS));
    await Promise.race([Promise.allSettled(files.map((file) => ctx(file))), wait]);
    // Somebody may have chosen another screen since.
    if (ask === asked) go();
  };
}
