/*
 * Warns above the tiles when receipts wait or the default printer has been off for a while, and
 * offers to reconnect, open the settings or dismiss. The printer's state passes through two
 * filters: useHasLasted drops short interruptions, then useStill freezes the result while a sale
 * is rung up. What comes out is turned into a short text for the situation, and a dismissal is
 * remembered as that text.
 */
import { router } from 'expo-router';
import { useEffect, useState } from 'react';
import { Button } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { showSuccessToast, showWarningToast } from '@/components/overlays/toast';
import { reconnectPrinter } from '@/components/printing/use-printer';
import { useCartStore } from '@/stores/cart';
import { NoticeStrip } from './NoticeStrip';
import { LONG_AT_TOP, receiptCount, useTillPrinter } from './printer-state';

/** Every start finds the printer unconnected for a moment, and the tiles must not jump for that. */
const OFFLINE_HOLD_MS = 3000;

/**
 * True once isOffline has held for three seconds without a break. A drop of two seconds never
 * shows, as the cleanup stops its timer.
 */
function useHasLasted(isOffline: boolean): boolean {
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    // Back online, the timer of 0 resets the flag, so that the next drop has to last the full time
    // again.
    const timer = setTimeout(() => setHasLasted(isOffline), isOffline ? OFFLINE_HOLD_MS : 0);
    return () => clearTimeout(timer);
  }, [isOffline]);
  // Without isOffline here, the old flag would still count in the render before the reset.
  return isOffline && hasLasted;
}

/** What stands above the tiles neither comes nor goes under the finger that rings up a sale. */
function useStill<T>(now: T, isCovered: boolean): T {
  const isSelling = useCartStore((cart) => cart.items.length > 0) && !isCovered;
  const [shown, setShown] = useState(now);
  // Setting state while rendering makes React render again at once, so no outdated value is
  // painted. The comparison ends the loop, but only for plain values: an object built anew on each
  // render would never be equal.
  if (!isSelling && shown !== now) setShown(now);
  return shown;
}

/** Receipts don't pile up unseen. A dismissal holds until the situation changes: the same one may come again. */
export function PrinterAttentionBanner({ isCovered }: { isCovered: boolean }) {
  const till = useTillPrinter();
  const { printer, connected } = till;
  const [dismissed, setDismissed] = useState<string | null>(null);
  const [isReconnecting, setIsReconnecting] = useState(false);
  const isOffline = useHasLasted(printer !== null && !connected);
  // Three cases in one value: null is nothing to tell, 0 is offline with nothing queued, and more
  // is the number of receipts. Offline with two receipts gives 2, connected with none gives null.
  const waiting = useStill(isOffline || till.waiting > 0 ? till.waiting : null, isCovered);
  // Once there is nothing to tell, the dismissal is forgotten, and the same situation counts as
  // new next time.
  if (waiting === null && dismissed !== null) setDismissed(null);
  if (!printer || waiting === null) return null;

  const { name } = printer;
  // Receipts go before the lost connection. The count is part of the text, so a banner dismissed
  // at "queued:2" comes back at "queued:3".
  const situation = waiting > 0 ? `queued:${waiting}` : `offline:${name}`;
  if (situation === dismissed) return null;

  const reconnect = () => {
    setIsReconnecting(true);
    reconnectPrinter(printer)
      .then((isBack) => {
        if (!isBack)
          return showWarningToast('Could not connect. Check the printer is on, then try again.', LONG_AT_TOP);
        // The count may still stand after the connection is back, because receipts take time to
        // print or a sale holds the banner still. Dismissing the situation takes the banner away
        // regardless.
        setDismissed(situation);
        showSuccessToast('Printer connected — printing queued receipts…');
      })
      .catch((error) => {
        console.error('[PrinterAttentionBanner] reconnect failed:', error);
        showWarningToast('Connection failed. Open Printer Settings for help.', LONG_AT_TOP);
      })
      .finally(() => setIsReconnecting(false));
  };

  const words =
    waiting > 0
      ? ({
          icon: 'documents-outline',
          title: `${receiptCount(waiting)} waiting to print`,
          subtitle: `Turn on ${name || 'your printer'} or tap Reconnect — queued receipts print automatically.`,
        } as const)
      : ({
          icon: 'print-outline',
          title: 'Printer not connected',
          subtitle: name
            ? `${name} is offline. Turn it on, then reconnect before the next sale.`
            : 'Your default printer is offline. Turn it on, then reconnect.',
        } as const);
  return (
    <NoticeStrip tone="warning" {...words}>
      <Button
        size="sm"
        variant="secondary"
        title="Reconnect"
        accessibilityLabel="Reconnect printer"
        loading={isReconnecting}
        onPress={reconnect}
      />
      <IconButton
        label="Open printer settings"
        icon="settings-outline"
        side={36}
        onPress={() => router.push('/printer-settings')}
      />
      <IconButton label="Dismiss printer alert" icon="close" side={36} onPress={() => setDismissed(situation)} />
    </NoticeStrip>
  );
}
