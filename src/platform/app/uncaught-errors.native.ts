interface RejectionTracking {
  enablePromiseRejectionTracker?(options: {
    allRejections: boolean;
    onUnhandled(id: number, reason: unknown): void;
  }): void;
}

/** Calls the handler for every error that nothing caught. The platform's own handling stays as it is. */
export function onUncaughtError(handler: (error: unknown) => void): void {
  const platformHandler = ErrorUtils.getGlobalHandler();
  ErrorUtils.setGlobalHandler((error: unknown, isFatal?: boolean) => {
    handler(error);
    platformHandler(error, isFatal);
  });
  // A development build tracks rejections itself and shows them on the screen.
  if (__DEV__) return;
  const { HermesInternal } = globalThis as { HermesInternal?: RejectionTracking };
  HermesInternal?.enablePromiseRejectionTracker?.({
    allRejections: true,
    onUnhandled: (_id, reason) => handler(reason),
  });
}
