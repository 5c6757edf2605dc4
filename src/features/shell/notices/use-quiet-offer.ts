import { useLayoutEffect, useState } from 'react';
import { subscribeToTill } from '@/stores/till';

/**
 * Whether an offer shows above the screen. On a screen where a sale is under way it neither comes nor goes, for nothing
 * may move under the cashier's finger; the next screen of that sale is drawn without it.
 */
export function useQuietOffer(isOffered: boolean, pathname: string, isSaleUnderWay: () => boolean): boolean {
  const [isWelcome, setIsWelcome] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new screen or a new offer is judged anew
  useLayoutEffect(() => {
    setIsWelcome(!isSaleUnderWay());
    return subscribeToTill(() => {
      if (!isSaleUnderWay()) setIsWelcome(true);
    });
  }, [pathname, isOffered]);
  return isOffered && isWelcome;
}
