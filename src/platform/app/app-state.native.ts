/*
 * Reports visibility from React Native's AppState, with one mapping shared by the direct read and
 * the subscription.
 */
import { AppState } from 'react-native';
import type { AppVisibility } from './app-state';

export type { AppVisibility } from './app-state';

/**
 * Null and any other state, such as "unknown", count as active.
 */
const visibilityOf = (state: string | null): AppVisibility =>
  state === 'background' || state === 'inactive' ? state : 'active';

export function currentAppState(): AppVisibility {
  return visibilityOf(AppState.currentState);
}

export function subscribeToAppState(listener: (state: AppVisibility) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(visibilityOf(state)));
  return () => subscription.remove();
}

/** An application on a device has one window. */
export const hasFocus = (): boolean => true;
/**
 * The focus can't change here, so the listener is never called.
 */
export const subscribeToFocus = (_listener: () => void) => (): void => {};
