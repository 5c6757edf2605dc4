/** Whether a person sees the application: "inactive" is the moment of a phone's app switcher or an incoming call. */
export type AppVisibility = 'active' | 'background' | 'inactive';

const page = typeof document === 'undefined' ? null : document;

/** A process without a page (tests, scripts) counts as in the foreground. */
export function currentAppState(): AppVisibility {
  return page?.visibilityState === 'hidden' ? 'background' : 'active';
}

/** Calls the listener on every change; the returned function ends that. */
export function subscribeToAppState(listener: (state: AppVisibility) => void): () => void {
  const onChange = () => listener(currentAppState());
  page?.addEventListener('visibilitychange', onChange);
  return () => page?.removeEventListener('visibilitychange', onChange);
}

/** Of several windows and tabs, a person works in the one that has the focus. */
export const hasFocus = (): boolean => page?.hasFocus() ?? true;

export function subscribeToFocus(listener: () => void): () => void {
  if (!page) return () => {};
  window.addEventListener('focus', listener);
  return () => window.removeEventListener('focus', listener);
}
