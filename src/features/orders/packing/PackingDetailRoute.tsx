import { router, useLocalSearchParams } from 'expo-router';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Loaded } from '@/components/data';
import { Button, EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { OrderText } from '@/components/orders/OrderText';
import { useFulfilmentModeRouteGuard } from '@/components/orders/use-fulfilment-mode';
import { ReportScreenLayout } from '@/components/report';
import { decodePackingPageId, packingPageHref } from '@/lib/orders/packing/pages';
import { useThemeColor } from '@/theme/theme-store';
import { PackingDetailBody } from './PackingDetailBody';
import { usePackingQueue } from './use-packing-queue';

/** One packing page on a screen of its own, for narrow windows. */
export function PackingDetailRoute() {
  useFulfilmentModeRouteGuard();
  const colors = useThemeColor();
  const pageId = decodePackingPageId(useLocalSearchParams<{ pageId?: string }>().pageId);
  const queue = usePackingQueue();
  const goBack = useSafeBackHandler('/packing-list-report');
  if (!queue.viewer.canView) return null;

  const page = queue.pages.find(({ id }) => id === pageId);
  const goOn = (nextId: string | null) => (nextId ? router.replace(packingPageHref(nextId)) : goBack());
  // A page leaves the queue a moment before its completion has ended.
  const isWaiting = queue.reading.status === 'loading' || queue.running === 'complete';
  return (
    <ReportScreenLayout title="Packing list" onBack={goBack} scrollable={false} bodyStyle={styles.flush}>
      {page ? (
        <PackingDetailBody key={page.id} page={page} queue={queue} onCompleted={goOn} />
      ) : isWaiting ? (
        <View style={styles.middle}>
          <ActivityIndicator size="large" color={colors.primary} accessibilityLabel="Loading" />
          <OrderText as="note">Loading packing list…</OrderText>
        </View>
      ) : (
        <Loaded from={queue.reading} what="the packing list">
          {() => (
            <View style={styles.middle}>
              <EmptyState icon="cube-outline" title="Packing list not found" style={styles.snug} />
              <OrderText as="note" style={styles.hint}>
                It may have shipped or no longer matches your filters.
              </OrderText>
              <Button title="Back to queue" onPress={goBack} />
            </View>
          )}
        </Loaded>
      )}
    </ReportScreenLayout>
  );
}

const styles = StyleSheet.create({
  flush: { paddingHorizontal: 0 },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  snug: { flexGrow: 0, paddingVertical: 0 },
  hint: { maxWidth: 280, textAlign: 'center' },
});
