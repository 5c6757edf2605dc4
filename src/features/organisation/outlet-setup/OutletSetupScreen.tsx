/*
 * Works out which outlet and which tab to set up, from the route, the user's picks and the store
 * open in the app, and hands both to the page. Picks stay in state here and leave the route as it
 * is. A request for the tax tab is sent on to the outlets page instead.
 */
import { Redirect, useLocalSearchParams } from 'expo-router';
import { useState } from 'react';
import { Loaded, useServerData } from '@/components/data';
import { EmptyState } from '@/components/kit';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { OUTLET_SETUP_TABS, type OutletSetupTab } from '@/lib/organisation/outlet-parts';
import { loadMerchantOutlets, loadOutletLibrary } from '@/services/organisation/outlets';
import { useAuthStore } from '@/stores/auth-store';
import { SetupPage } from './SetupPage';

/**
 * A route parameter can also be a list or be missing; both, like empty text, become null.
 */
const text = (value: unknown) => (typeof value === 'string' && value ? value : null);

/** An outlet's everyday settings. All of them, with catalog and tax, are on the outlets page. */
export function OutletSetupScreen() {
  const params = useLocalSearchParams();
  const routeId = text(params.storeId);
  const { merchantId } = useActiveMerchantId();
  const openId = useAuthStore(({ selectedStore }) => selectedStore?.id ?? null);
  const [chosenId, setChosenId] = useState(routeId);
  // Keeps the route's tab along with the pick, so a later link wins over it: after 'payments' was
  // picked under 'shipping', a route that asks for 'general' shows 'general'.
  const [tab, setTab] = useState<{ of: unknown; key: OutletSetupTab } | null>(null);
  const routeTab = OUTLET_SETUP_TABS.find((key) => key === params.tab) ?? 'general';

  const loaded = useServerData(merchantId && `outlets:${merchantId}`, async () => {
    const [{ outlets }, library] = await Promise.all([
      loadMerchantOutlets(merchantId),
      loadOutletLibrary(merchantId ?? ''),
    ]);
    return { outlets, library };
  });

  // Taxes are set in one place.
  if (params.tab === 'tax')
    return (
      <Redirect
        href={{ pathname: '/merchant/outlets', params: { ...(routeId && { storeId: routeId }), tab: 'tax' } }}
      />
    );
  return (
    <Loaded from={loaded} what="the outlets">
      {({ outlets, library }) => {
        // The picked outlet comes first, then the store that is open, then the first in the list.
        // An id without an outlet drops out of the `flatMap`, so the next candidate counts.
        const outlet = [chosenId, openId].flatMap((id) => outlets.find((one) => one.id === id) ?? [])[0] ?? outlets[0];
        if (!merchantId || !outlet) return <EmptyState icon="storefront-outline" title="No outlets yet" />;
        return (
          <SetupPage
            key={outlet.id}
            merchantId={merchantId}
            outlet={outlet}
            outlets={outlets}
            library={library}
            tab={tab && tab.of === params.tab ? tab.key : routeTab}
            onTab={(key) => setTab({ of: params.tab, key })}
            onSelect={setChosenId}
            onListChanged={loaded.retry}
          />
        );
      }}
    </Loaded>
  );
}
