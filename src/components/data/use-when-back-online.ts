import { useEffect, useEffectEvent, useRef } from 'react';
import { getCachedNetworkStatus, subscribeToNetworkStatus } from '@/lib/network';

/**
 * Calls `act` each time the connection comes back, as long as something waits for it. It may be back before the wait has
 * begun: then once at the beginning, as a line that is there and answers nothing would be asked without end.
 */
export function useWhenBackOnline(isWaiting: boolean, act: () => void): void {
  const actNow = useEffectEvent(act);
  const hasBegunOnline = useRef(false);
  useEffect(() => {
    if (!isWaiting) return;
    let wasOnline = getCachedNetworkStatus().isOnline;
    if (wasOnline && !hasBegunOnline.current) {
      hasBegunOnline.current = true;
      actNow();
    }
    return subscribeToNetworkStatus(({ isOnline }) => {
      if (isOnline && !wasOnline) {
        hasBegunOnline.current = false;
        actNow();
      }
      wasOnline = isOnline;
    });
  }, [isWaiting]);
}
