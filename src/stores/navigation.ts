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
