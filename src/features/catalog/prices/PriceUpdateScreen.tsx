/*
 * Opens a price session on the merchant's catalog for those who may update products. Products may
 * come by id in the route or, when `chosen` is set, from a store; with any given, the session
 * picks and loads them by itself, and otherwise the pages begin at their first step.
 */
import { useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { useStore } from 'zustand';
import { EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { useMerchantRights } from '@/components/organisation/navigation/use-places';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { ReportScreenLayout } from '@/components/report';
import { sanitizeReturnTo } from '@/lib/navigation/return-path';
import { productsToPrice } from '@/stores/products-to-price';
import { catalogPrices } from './editors';
import { PriceSessionPages } from './PriceSessionPages';
import { PriceSession } from './price-session';

const TITLE = 'Update prices';

/** The catalog's prices, many at a time. */
export function PriceUpdateScreen() {
  const { product_ids, chosen, returnTo } = useLocalSearchParams();
  const onLeave = useSafeBackHandler(sanitizeReturnTo(returnTo) ?? '/merchant/products');
  const { merchantId, loading } = useActiveMerchantId();
  const rights = useMerchantRights();
  // A route parameter may be a text, a list or absent. "a,b" and ["a", "b"] both give two ids; an
  // absent one gives an empty text, which the filter removes.
  const ids = [product_ids ?? []].flat().join(',').split(',').filter(Boolean);
  if (merchantId && rights.can('products', 'update')) {
    // The key ties the session to its merchant and products, so a new selection in the route
    // starts a new session instead of reaching one already under way.
    return (
      <PriceUpdate
        key={[merchantId, chosen, ...ids].join()}
        merchantId={merchantId}
        productIds={chosen ? productsToPrice() : ids}
        onLeave={onLeave}
      />
    );
  }
  return (
    <ReportScreenLayout title={TITLE} onBack={onLeave} loading={loading || rights.loading}>
      <EmptyState icon="lock-closed-outline" title="Ask the owner or a manager to change prices." />
    </ReportScreenLayout>
  );
}

interface PriceUpdateProps {
  merchantId: string;
  productIds: readonly string[];
  onLeave(): void;
}

function PriceUpdate({ merchantId, productIds, onLeave }: PriceUpdateProps) {
  const [session] = useState(() => new PriceSession(catalogPrices(merchantId)));
  // Picks out a single boolean, so that this component redraws when it flips and not at each
  // keystroke in a price.
  const isFirstLoad = useStore(session.state, ({ busy, rows }) => busy === 'loading' && rows.length === 0);
  // The pick has to succeed before anything is loaded. One product opens as `single`, two or more
  // as `all`. As an effect event it sees the current props without making the effect run again
  // when they change.
  const begin = useEffectEvent(() => {
    if (productIds.length > 0 && session.pick(productIds))
      void session.load(productIds.length === 1 ? 'single' : 'all');
  });
  useEffect(() => begin(), []);
  // Keeps the first step from flashing up before the given products are there. When none were
  // given the pages must stay, as this first load is then started from within them.
  if (isFirstLoad && productIds.length > 0) return <ReportScreenLayout title={TITLE} onBack={onLeave} loading />;
  return (
    <PriceSessionPages
      session={session}
      title={TITLE}
      about="What everybody pays"
      merchantId={merchantId}
      onLeave={onLeave}
    />
  );
}
