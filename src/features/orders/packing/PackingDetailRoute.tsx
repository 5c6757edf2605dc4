/*
 * Finds the packing page named by the route's parameter and shows it, or a spinner or a notice
 * where there is none. When a packing is completed, the outcome is put into state first; an effect
 * then moves on to the next page, or back if there is none, provided this screen is in front.
 */
import { router, useLocalSearchParams } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Loaded, useIsInFront } from '@/components/data';
import { Button, EmptyState } from '@/components/kit';
import { useSafeBackHandler } from '@/components/navigation/safe-back';
import { OrderText } from '@/components/orders/OrderText';
import { useFulfilmentModeRouteGuard } from '@/components/orders/use-fulfilment-mode';
import { ReportScreenLayout } from '@/components/report';
import { decodePackingPageId, findPackingPage, packingPageHref } from '@/lib/orders/packing/pages';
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
  // The object tells two cases apart: null means nothing has been completed yet, while `{ nextId:
  // null }` means a completion with no page to follow, which leads back.
  const [completed, setCompleted] = useState<{ nextId: string | null } | null>(null);
  // Replacing the route, instead of pushing one, keeps the finished page out of the way back.
  useGoOn(completed, ({ nextId }) => (nextId ? router.replace(packingPageHref(nextId)) : goBack()));
  // Has to stay below the hooks, since React needs them called in the same order on every render.
  if (!queue.viewer.canView) return null;

  const page = findPackingPage(queue.pages, pageId);
  // A page leaves the queue a moment before its completion has ended.
  const isWaiting = queue.reading.status === 'loading' || queue.running === 'complete';
  // The order of the cases matters. A page that is found stays on screen even during a new
  // reading; next comes the spinner, and only after that may the page be called not found. The
  // `key` gives the next page a fresh body, so an open day sheet is not carried over from the last
  // one.
  return (
    <ReportScreenLayout title="Packing list" onBack={goBack} scrollable={false} bodyStyle={styles.flush}>
      {page ? (
        <PackingDetailBody key={pageId} page={page} queue={queue} onCompleted={(nextId) => setCompleted({ nextId })} />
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

/** A slow server may outlast the packer's patience: whoever has left meanwhile stays where they are. */
function useGoOn<Outcome>(outcome: Outcome | null, onward: (outcome: Outcome) => void): void {
  // An outcome that arrives while this is false is not lost: the effect runs again when it turns
  // true, and goes on then.
  const isInFront = useIsInFront();
  // `onward` is a new function on each render. As a dependency it would run the effect again each
  // time and could navigate twice for one outcome; the effect event calls the latest one without
  // being a dependency.
  const go = useEffectEvent(onward);
  useEffect(() => {
    if (outcome && isInFront) go(outcome);
  }, [outcome, isInFront]);
}

/**
 * `snug` stops the empty state from growing, so notice, hint and button stay together in the
 * centre of `middle`.
 */
const styles = StyleSheet.create({
  flush: { paddingHorizontal: 0 },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: 12, padding: 24 },
  snug: { flexGrow: 0, paddingVertical: 0 },
  hint: { maxWidth: 280, textAlign: 'center' },
});
