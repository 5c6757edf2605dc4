/*
 * Draws a panel with the reprint, pending and failed counts of the selected store, and a button
 * that prints the waiting slips. The counts live twice: `badge` is the latest reading, `shown` is
 * what is drawn. A reading passes into `shown` during render, and only when the panel may change
 * its size, so that tiles below do not shift under a finger. A reprint loads the printing code,
 * prints, and then puts freshly read counts into `shown` itself.
 */
import { router } from 'expo-router';
import { useEffect, useEffectEvent, useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Text } from '@/components/base/Text';
import { useLocalData } from '@/components/data';
import { useIsInFront } from '@/components/data/in-front';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { Button, KIT_RADIUS } from '@/components/kit';
import { showInfoToast, showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { FISCAL_INBOX_HREF, tillFiscalFailedInboxHint, tillFiscalInboxLinkVisible } from '@/lib/fiscal/inbox';
import { runPrintOrOfferSetup } from '@/services/documents/printer-setup';
import { loadTillFiscalBadge, PENDING_AFTER_MS } from '@/services/printing/fiscal/local-events';
import { useAuthStore } from '@/stores/auth-store';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { loadReceiptPrinting } from './load-receipt-printing';

/**
 * Null and 0 differ: null means there was nothing to print, 0 that slips were waiting and none
 * came out. A count of 1 gives "1 EVAT slip", 3 gives "3 EVAT slips".
 */
function showReprinted(count: number | null): void {
  if (count === null) showInfoToast('No stamped slips waiting to reprint.');
  else if (count === 0) showWarningToast('Could not reprint stamped slips. Check the printer.');
  else showSuccessToast(`Reprinted ${count} EVAT slip${count === 1 ? '' : 's'}`);
}

interface TillFiscalOutletBannerProps {
  /** Where it stands above tiles, it comes and goes only while nobody can tap them, or as somebody comes back to them. */
  mayMove?: boolean;
  style?: StyleProp<ViewStyle>;
}

/** What the open outlet's stamps still need, from this device's own copy. Nothing when they need nothing. */
export function TillFiscalOutletBanner({ mayMove = true, style }: TillFiscalOutletBannerProps) {
  const colors = useThemeColor();
  const outlet = useAuthStore((state) => state.selectedStore);
  const timezone = useStoreTimezone(outlet?.id);
  const { can } = usePermission();
  const badge = useLocalData(outlet?.id ?? null, ['fiscal_events'], () => loadTillFiscalBadge(outlet?.id ?? ''));
  const [isBusy, setIsBusy] = useState(false);
  // Nothing is written when a stamp has been due for too long.
  const lookAgain = useEffectEvent(() => badge.retry());
  // The empty dependency list keeps one timer for the life of the banner; the effect event still
  // reaches the `badge` of the latest render.
  useEffect(() => {
    const timer = setInterval(() => lookAgain(), PENDING_AFTER_MS);
    return () => clearInterval(timer);
  }, []);
  const isInFront = useIsInFront();
  // So that there is a new answer on the way back: the slip may have been printed meanwhile, from a customer or on A4.
  useEffect(() => {
    // Asks on leaving, not on returning, so the answer can be there by the time somebody is back.
    if (!isInFront) lookAgain();
  }, [isInFront]);
  const [wasAway, setWasAway] = useState(false);
  // Stays set after the return until a new reading has been taken over, so an answer that arrives
  // late still counts as part of coming back.
  if (!isInFront && !wasAway) setWasAway(true);
  // The outlet's id is kept with the counts. After a switch of outlet the two ids differ, and the
  // old counts are not drawn under the new name.
  const [shown, setShown] = useState({ storeId: '', needs: badge.data });
  // With `mayMove` false a reading is let in after an absence, or when the counts on hand belong
  // to another outlet.
  const isDue = mayMove || wasAway || shown.storeId !== outlet?.id;
  // The comparison is by reference and ends the render-time update: once `shown` holds this very
  // reading, the next pass skips the block.
  if (outlet && badge.status === 'ready' && isDue && shown.needs !== badge.data) {
    setShown({ storeId: outlet.id, needs: badge.data });
    setWasAway(false);
  }
  if (!outlet || !shown.needs || shown.storeId !== outlet.id) return null;
  const { reprintNeeded, pending, failed } = shown.needs;
  if (reprintNeeded + pending + failed === 0) return null;

  const run = async () => {
    const { reprintStampedSlips } = await loadReceiptPrinting();
    const count = await reprintStampedSlips(outlet, { timezone, mayReport: can('settings', 'update') });
    badge.retry();
    // Goes past the `isDue` check on purpose of the tap: with `mayMove` false and nobody having
    // left, the counts would otherwise stay as they were before the reprint.
    setShown({ storeId: outlet.id, needs: await loadTillFiscalBadge(outlet.id) });
    showReprinted(count);
  };
  const reprint = () =>
    runPrintOrOfferSetup(
      () => {
        setIsBusy(true);
        // Cleared in `finally`, so a failed print does not leave the button disabled, and the
        // returned promise still carries the failure on.
        return run().finally(() => setIsBusy(false));
      },
      () => showWarningToast('Could not reprint stamped EVAT slips.'),
    );

  const canOpenFiscalInbox = can('reports', 'view_financial');
  const hint = tillFiscalFailedInboxHint({ failedCount: failed, canOpenFiscalInbox });
  // With 2 to reprint, 0 pending and 1 failed this holds just "2 reprint", as the zero is filtered
  // out. The failed part is kept separate because it may be drawn as a link.
  const others = [reprintNeeded && `${reprintNeeded} reprint`, pending && `${pending} pending`].filter(Boolean);
  const failedPart = failed > 0 ? `${failed} failed` : '';
  return (
    <View style={[styles.panel, { borderColor: colors.surfaceBorder, backgroundColor: colors.surfaceMuted }, style]}>
      <View style={styles.words}>
        <Text style={[styles.title, { color: colors.neutralStrong }]}>EVAT · this outlet</Text>
        <Text style={[styles.line, { color: colors.neutral }]}>
          {(failedPart ? [...others, ''] : others).join(' · ')}
          {tillFiscalInboxLinkVisible(canOpenFiscalInbox, failed) ? (
            <Text
              role="link"
              onPress={() => router.push(FISCAL_INBOX_HREF)}
              style={[styles.link, { color: colors.primary }]}
            >
              {failedPart}
            </Text>
          ) : (
            failedPart
          )}
          {`. ${hint ?? 'This is not the merchant inbox.'}`}
        </Text>
      </View>
      {reprintNeeded > 0 ? (
        <Button
          variant="outline"
          size="sm"
          title={isBusy ? 'Reprinting…' : 'Reprint stamped slips'}
          disabled={isBusy}
          onPress={reprint}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 8,
    padding: 12,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 240, gap: 4 },
  title: { fontSize: FONT_SIZE.sm, fontWeight: '700' },
  line: { fontSize: FONT_SIZE.sm, fontWeight: '400' },
  link: { textDecorationLine: 'underline' },
});
