interface RejectionTracking {
  enablePromiseRejectionTracker?(options: {
    allRejections: boolean;
    onUnhandled(id: number, reason: unknown): void;
  }): void;
}

/** How long an application that is about to end waits for the handler. */
const PATIENCE_MS = 2000;

/** Calls the handler for every error that nothing caught. The platform's own handling follows as it is. */
export function onUncaughtError(handler: (error: unknown, endsApplication: boolean) => Promise<unknown>): void {
  const platformHandler = ErrorUtils.getGlobalHandler();
  ErrorUtils.setGlobalHandler((error: unknown, isFatal = false) => {
    const handled = handler(error, isFatal);
    if (!isFatal) return platformHandler(error, isFatal);
    const tooLong = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS));
    const goOn = () => platformHandler(error, isFatal);
    void Promise.race([handled, tooLong]).then(goOn, goOn);
  });
  // A development build tracks rejections itself and shows them on the screen.
  if (__DEV__) return;
  const { HermesInternal } = globalThis as { HermesInternal?: RejectionTracking };
  HermesInternal?.enablePromiseRejectionTracker?.({
    allRejections: true,
    onUnhandled: (_id, reason) => void handler(reason, false),
  });
}
