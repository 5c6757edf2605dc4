/*
 * Turns a request in the address into a visit or a move to the right screen. The effect waits
 * until the screen is in front, the standing is known and visiting is allowed, then runs begin
 * once for that request. With a customer id the work goes to visitOwnCustomer; without one the rep
 * lands at the running visit's hub or at the place to begin.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useEffectEvent } from 'react';
import { useIsInFront } from '@/components/data';
import { fieldActionBeginHref, fieldActionHubHref, parseFieldHubAction } from '@/lib/field/action-gate';
import { trimmedText } from '@/lib/values/words';
import type { FieldStanding } from '@/services/field/today';
import { visitOwnCustomer } from './visit-own-customer';

const only = (value: string | string[] | undefined) => trimmedText(Array.isArray(value) ? value[0] : value);

/** Other screens send a rep here to begin a visit. Each request is taken off the address, so that it holds once. */
export function useStartSale(standing: FieldStanding | undefined, mayVisit: boolean): void {
  const router = useRouter();
  const params = useLocalSearchParams();
  const isInFront = useIsInFront();
  const isAsked = only(params.startSale) === '1' && isInFront && standing !== undefined && mayVisit;

  const begin = useEffectEvent(async () => {
    const [customerId, action] = [only(params.customerId), parseFieldHubAction(only(params.action))];
    // The values are read above before they are cleared here. Clearing startSale turns isAsked
    // false, so coming back to the screen does not repeat the request.
    router.setParams({ startSale: undefined, customerId: undefined, action: undefined });
    if (!customerId) {
      return router.navigate(standing?.visit ? fieldActionHubHref(action) : fieldActionBeginHref({ action }));
    }
    await visitOwnCustomer(customerId, action);
  });

  useEffect(() => {
    if (isAsked) begin().catch((error) => console.warn('[AgentsHome] start-sale request failed', error));
  }, [isAsked]);
}
