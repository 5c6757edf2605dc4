type ReplaceRoute = (path: string) => void;

let replace: ReplaceRoute | null = null;
let waiting: string | null = null;

/**
 * Sends the person to another screen, in place of the current one. Services have no router; the shell lends its own.
 * Until it has, the last request waits.
 */
export function replaceRoute(path: string): void {
  if (replace) replace(path);
  else waiting = path;
}

/** Called by the shell once its router can navigate; the returned function takes the router back. */
export function provideNavigation(replaceWith: ReplaceRoute): () => void {
  replace = replaceWith;
  if (waiting !== null) {
    const path = waiting;
    waiting = null;
    replaceWith(path);
  }
  return () => {
    if (replace === replaceWith) replace = null;
  };
}

let observedPathname = '/';

/** The path that the person sees, for those who aren't drawn on a screen. The shell notes it at every change. */
export function getObservedPathname(): string {
  return observedPathname;
}

export function noteObservedPathname(path: string): void {
  observedPathname = path || '/';
}

let holds = 0;
const holdListeners = new Set<() => void>();

/**
 * Keeps the navigation check still until the returned function is called. Signing in makes somebody a user without an
 * outlet for a while, and the check would take the screen away that is just choosing and entering one.
 */
export function holdNavigationCheck(): () => void {
  let isHeld = true;
  changeHolds(1);
  return () => {
    if (isHeld) changeHolds(-1);
    isHeld = false;
  };
}

function changeHolds(by: 1 | -1): void {
  holds += by;
  for (const listener of [...holdListeners]) listener();
}

export const isNavigationCheckHeld = (): boolean => holds > 0;

export function subscribeToNavigationHold(listener: () => void): () => void {
  holdListeners.add(listener);
  return () => {
    holdListeners.delete(listener);
  };
}
