/** Calls the handler for every error that nothing caught. The platform's own handling stays as it is. */
export function onUncaughtError(handler: (error: unknown, endsApplication: boolean) => Promise<unknown>): void {
  if (typeof window === 'undefined') return;
  window.addEventListener('error', (event) => void handler(event.error ?? event.message, false));
  window.addEventListener('unhandledrejection', (event) => void handler(event.reason, false));
}
