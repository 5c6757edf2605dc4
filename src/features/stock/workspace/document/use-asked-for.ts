import { router } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { useIsInFront } from '@/components/data';
import { useRouteText } from '@/components/stock/use-route-text';

interface AskedFor {
  placeId?: string;
  productId?: string;
}

/** Another screen leads to a document with a place or a product, also while it is open. */
export function useAskedFor(isReady: boolean, take: (asked: AskedFor) => void): void {
  const [placeId, productId] = [useRouteText('placeId'), useRouteText('productId')];
  const isInFront = useIsInFront();
  const isAsked = isReady && isInFront && Boolean(placeId || productId);
  const takeOnce = useEffectEvent(() => {
    // A reload must not ask for it again: by then something else may have been chosen.
    router.setParams({ placeId: undefined, productId: undefined });
    take({ placeId, productId });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another address asks for something else
  useEffect(() => {
    if (isAsked) takeOnce();
  }, [isAsked, placeId, productId]);
}
