import { useEffect, useState } from 'react';
import {
  getCachedNetworkStatus,
  isOnline,
  type NetworkStatus,
  OFFLINE_CHROME_HOLD_MS,
  subscribeToNetworkStatus,
} from '@/lib/network';

const FIELDS = ['isOnline', 'isConnected', 'isInternetReachable', 'type'] as const;

const isSame = (a: NetworkStatus, b: NetworkStatus) =>
  FIELDS.every((field) => a[field] === b[field]) && (a.serverDegraded ?? false) === (b.serverDegraded ?? false);

/**
 * Passes reports on at once, but a drop to offline only when it has lasted: flickers of the network must not make
 * banners blink or buttons flap. The function given back ends it.
 */
export function followNetworkStatus(held: NetworkStatus, publish: (status: NetworkStatus) => void): () => void {
  let current = held;
  let hold: ReturnType<typeof setTimeout> | null = null;
  let isEnded = false;

  const show = (status: NetworkStatus) => {
    if (isSame(status, current)) return;
    current = status;
    publish(status);
  };
  const endHold = () => {
    if (hold) clearTimeout(hold);
    hold = null;
  };
  const apply = (status: NetworkStatus) => {
    if (isEnded) return;
    if (status.isOnline) endHold();
    if (status.isOnline || !current.isOnline) {
      show(status);
      return;
    }
    hold ??= setTimeout(() => {
      hold = null;
      const now = getCachedNetworkStatus();
      if (!now.isOnline) show(now);
    }, OFFLINE_CHROME_HOLD_MS);
  };

  const unsubscribe = subscribeToNetworkStatus(apply);
  void isOnline().finally(() => apply(getCachedNetworkStatus()));
  return () => {
    isEnded = true;
    endHold();
    unsubscribe();
  };
}

/** May this screen offer what needs the server? */
export function useNetworkStatus(): NetworkStatus {
  const [status, setStatus] = useState(getCachedNetworkStatus);
  const [initial] = useState(status);
  useEffect(() => followNetworkStatus(initial, setStatus), [initial]);
  return status;
}
