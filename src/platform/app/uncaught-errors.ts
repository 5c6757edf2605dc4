/** Calls the handler for every error that nothing caught. The platform's own handling stays as it is. */
export function onUncaughtError(handler: (error: unknown) => void): void {
  if (typeof window === 'undefined') return;
  window.addEventListener('error', (event) => handler(event.error ?? event.message));
  window.addEventListener('unhandledrejection', (event) => handler(event.reason));
}
