import { useEffect, useEffectEvent } from 'react';
import { getCachedNetworkStatus, subscribeToNetworkStatus } from '@/lib/network';

/** Calls `act` each time the connection comes back, as long as something waits for it. */
export function useWhenBackOnline(isWaiting: boolean, act: () => void): void {
  const actNow = useEffectEvent(act);
  useEffect(() => {
    if (!isWaiting) return;
    let wasOnline = getCachedNetworkStatus().isOnline;
    return subscribeToNetworkStatus(({ isOnline }) => {
      if (isOnline && !wasOnline) actNow();
      wasOnline = isOnline;
    });
  }, [isWaiting]);
}
