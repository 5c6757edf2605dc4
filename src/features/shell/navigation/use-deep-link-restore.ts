import { usePathname, useRouter } from 'expo-router';
import { useEffect } from 'react';
import { isAuthSegment } from '@/lib/navigation/paths';
import { useAuthStore } from '@/stores/auth-store';
import { useOutletLaunchStore } from '@/stores/outlet-launch-store';
import {
  clearDeepLinkIntent,
  deepLinkArrivedAt,
  markDeepLinkArrived,
  peekDeepLinkIntent,
  recordDeepLinkRestore,
  resolveDeepLinkRestore,
} from './deep-link-intent';

/** Brings somebody who opened the page at a deep path back to it when a landing took them away. */
export function useDeepLinkRestore(firstSegment: string | undefined): void {
  const router = useRouter();
  const pathname = usePathname();
  const isSignedIn = useAuthStore((state) => state.isAuthenticated && !state.isLoading);
  const hasOutlet = useAuthStore((state) => state.selectedStore !== null);
  // A launch ends only when its own landing has been drawn.
  const isLaunching = useOutletLaunchStore((state) => state.active);

  useEffect(() => {
    const intent = peekDeepLinkIntent();
    // Without an outlet only the merchant hub has screens: everything else waits until one is open.
    const hasScreen = hasOutlet || intent?.startsWith('/merchant/');
    const isWaiting = !isSignedIn || isLaunching || isAuthSegment(firstSegment) || !hasScreen;
    const restore = resolveDeepLinkRestore({
      intent,
      pathname,
      inAuthFlow: isWaiting,
      arrivedAt: deepLinkArrivedAt(),
      nowMs: Date.now(),
    });
    if (restore?.action === 'arrived') {
      markDeepLinkArrived();
      forgetAtFirstTouch();
    }
    if (restore?.action === 'clear') clearDeepLinkIntent();
    if (restore?.action === 'go' && recordDeepLinkRestore()) router.replace(restore.href);
  }, [router, pathname, isSignedIn, hasOutlet, isLaunching, firstSegment]);
}

/** Whoever has arrived and then does something goes where they want to; only a landing is to be undone. */
function forgetAtFirstTouch(): void {
  for (const input of ['pointerdown', 'keydown']) {
    window.addEventListener(input, clearDeepLinkIntent, { capture: true, once: true });
  }
}
