/*
 * Leads straight on to the stock movements if an outlet was open on arrival, and otherwise lists
 * the outlets of the merchant's catalogue to choose from. Whether one was open is read from the
 * auth store once, at the first render, and stays fixed while openAtOutlet changes the session.
 * The choice then goes through openAtOutlet, the redirect only through the router.
 */
import { Redirect, useRouter } from 'expo-router';
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Loaded } from '@/components/data';
import { Card } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { openAtOutlet } from '@/components/organisation/enter-outlet';
import { OutletList } from '@/components/organisation/OutletList';
import { useActiveMerchantId } from '@/components/organisation/use-active-merchant';
import { ReportScreenLayout } from '@/components/report/ReportScreenLayout';
import { useAuthStore } from '@/stores/auth-store';
import { openStoreIdOf } from '@/stores/session-state';
import { MERCHANT_REPORTS_HREF } from '../MerchantReportFrame';
import { outletsIn, useMerchantCatalog } from '../use-merchant-catalog';

const MOVEMENTS_HREF = '/(tabs)/stockloom/movements';

/** Stock movements are an outlet's own, so there has to be one. */
export function StockMovementsEntry() {
  const router = useRouter();
  const { merchantId } = useActiveMerchantId();
  // Not the one that is being entered from here: its own landing leads on.
  const [hasOutlet] = useState(() => openStoreIdOf(useAuthStore.getState()) !== null);
  const goBack = useSafeBackHandler(MERCHANT_REPORTS_HREF);
  // The catalogue is of no use when the redirect below is taken, so the hook then gets null in
  // place of the merchant.
  const reading = useMerchantCatalog(hasOutlet ? null : merchantId);
  // This stands after the hooks, since React needs them called in the same order on each render.
  if (hasOutlet) return <Redirect href={MOVEMENTS_HREF} />;
  return (
    <ReportScreenLayout title="Stock movements" subtitle="Of which outlet?" onBack={goBack}>
      <Loaded from={reading} what="your outlets">
        {({ catalog }) => (
          <Card padded={false} style={styles.outlets}>
            <OutletList
              outlets={outletsIn(catalog)}
              onChoose={(outlet) => openAtOutlet(outlet, MOVEMENTS_HREF, router)}
            />
          </Card>
        )}
      </Loaded>
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({ outlets: { padding: 4 } });
