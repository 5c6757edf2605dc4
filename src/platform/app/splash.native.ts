import { hideAsync, preventAutoHideAsync } from 'expo-splash-screen';

/** Before the first frame, or the system hides its splash by itself. */
export function holdSplash(): void {
  preventAutoHideAsync().catch(() => {
    // Gone already: the application shows a moment earlier.
  });
}

export function hideSplash(): void {
  hideAsync().catch(() => {
    // It isn't there any more.
  });
}
