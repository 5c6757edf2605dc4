import { useLayoutEffect, useState } from 'react';
import { useOnlineReconnectStore } from '@/stores/online-reconnect-store';
import { isMidSale, subscribeToTill } from '@/stores/till';

/**
 * Whether the screen offers to go online now. On a screen where a sale is under way the offer neither comes nor goes,
 * for nothing may move under the cashier's finger; the next screen of that sale is drawn without it.
 */
export function useOnlineOffer(pathname: string): boolean {
  const isOffered = useOnlineReconnectStore((state) => state.isOffered);
  const [isWelcome, setIsWelcome] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new screen or a new offer is judged anew
  useLayoutEffect(() => {
    setIsWelcome(!isMidSale());
    return subscribeToTill(() => {
      if (!isMidSale()) setIsWelcome(true);
    });
  }, [pathname, isOffered]);
  return isOffered && isWelcome;
}
