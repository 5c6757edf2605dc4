/*
 * Shows a sale's receipt in an overlay, right after the sale or from history, with printing,
 * credit note, void and undo around it. `ReceiptModal` decides whether there is anything to show
 * and mounts one `ReceiptScreen` for each transaction. The screen gets its data from
 * `useShownReceipt`, which joins the transaction with the ledger, the outlet and the e-VAT event
 * and also prepares the A4 job. It then lays out the same three parts, `lead`, `paper` and
 * `actions`, in two halves or in one column. In the A4 job `buildA4` comes before `onPrinted`,
 * because the first records which event went onto the page.
 */
import { type RefObject, useDeferredValue, useEffect, useRef, useState } from 'react';
import { Animated, ScrollView, StyleSheet, View } from 'react-native';
import { AppSafeAreaView } from '@/components/base/AppSafeAreaView';
import { DOUBLE_TAP_MS } from '@/components/base/press-rule';
import { Text } from '@/components/base/Text';
import { PressGround, useFrame } from '@/components/base/use-meant-press';
import { useLocalData } from '@/components/data';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import type { DocumentPrintJob } from '@/components/documents';
import { Button } from '@/components/kit';
import { Overlay } from '@/components/overlays/Overlay';
import { useToastAbove } from '@/components/overlays/use-toast-above';
import { useShortcut } from '@/components/shortcuts/use-shortcut';
import { isFiscalStamped } from '@/lib/fiscal/event';
import { buildSaleReceiptA4Html, saleReceiptA4Title } from '@/lib/receipts/a4-receipt';
import type { ReceiptTransaction } from '@/lib/receipts/receipt-data';
import { metadataOf } from '@/lib/receipts/receipt-rules';
import { describeSaleOutcome, saleOutcomeTitle } from '@/lib/receipts/sale-outcome';
import { buildSaleReceiptData } from '@/lib/receipts/sale-receipt';
import { awaitStamp, notePrintedSlip } from '@/services/printing/fiscal';
import { applyReceiptTenderFromLedger } from '@/services/printing/receipts/tender-from-ledger';
import { useAuthStore } from '@/stores/auth-store';
import { MOTION, ON_ANIMATION_THREAD } from '@/theme/interaction';
import { useResponsive } from '@/theme/responsive';
import { useResolvedTopSafeInset } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { CreditNoteForm } from './CreditNoteForm';
import { EvatReceiptBlock } from './EvatReceiptBlock';
import { DigitalReceiptActions, type PrintActionProps, PrintReceiptButton } from './PrintActions';
import { ReceiptPaper } from './ReceiptPaper';
import { SaleOutcomeCard } from './SaleOutcomeCard';
import { useFiscalPrintArtifact } from './use-fiscal-print-artifact';
import { useReceiptPhone } from './use-receipt-phone';
import { VoidSaleButton } from './VoidSaleButton';

const COLUMN_WIDTH = 440;
const SLIDE = 24;
/** In a lower window it would push the way to the next customer below the edge. */
const LARGE_FIGURE_FROM_HEIGHT = 480;
/** Side by side, both halves reach the top and keep clear of it themselves. */
const WIDE_EDGES = ['left', 'right', 'bottom'] as const;

export interface ReceiptModalProps extends PrintActionProps {
  visible: boolean;
  transaction: ReceiptTransaction | null | undefined;
  onClose: () => void;
  /** An earlier receipt. Without it, the sale that was just made. */
  mode?: 'history';
  /**
   * Has an effect only in history mode and together with `onUndoSale`; otherwise no undo button is
   * drawn.
   */
  showUndoSale?: boolean;
  onUndoSale?: () => void;
}

interface ScreenProps extends ReceiptModalProps {
  transaction: ReceiptTransaction;
  doneRef: RefObject<View | null>;
}

/** A sale's receipt, and what can be done with it. It goes without a fade: the next customer is waiting. */
export function ReceiptModal(props: ReceiptModalProps) {
  const { visible, transaction, onClose } = props;
  // Made here and not in the screen, because the overlay needs it for its first focus while the
  // button it points to is drawn deeper down.
  const doneRef = useRef<View>(null);
  // Nothing stays mounted while the receipt is hidden. Below, the transaction's id is the screen's
  // key, so a change of sale builds the screen anew and no state, such as the event last printed,
  // passes from one sale to the next.
  if (!visible || !transaction) return null;
  return (
    <Overlay label="Receipt" onDismiss={onClose} firstFocus={doneRef}>
      <ReceiptScreen key={transaction.id} {...props} transaction={transaction} doneRef={doneRef} />
    </Overlay>
  );
}

/**
 * Runs once on mount, from 24 below the final place up to it. The lazy `useState` keeps one
 * `Animated.Value` across renders, and the cleanup stops a slide that is still under way when the
 * receipt closes.
 */
function useSlideIn() {
  const [offset] = useState(() => new Animated.Value(SLIDE));
  useEffect(() => {
    const slide = Animated.timing(offset, { toValue: 0, duration: MOTION.slide, useNativeDriver: ON_ANIMATION_THREAD });
    slide.start();
    return () => slide.stop();
  }, [offset]);
  return { transform: [{ translateY: offset }] };
}

function useShownReceipt(transaction: ReceiptTransaction, isHistory: boolean) {
  const outlet = useAuthStore((state) => state.selectedStore);
  const phone = useReceiptPhone(outlet);
  const tendered = useLocalData(transaction.id, ['credit_transactions'], () =>
    applyReceiptTenderFromLedger(transaction),
  );
  // A payment onto an account is no sale, and gets no stamp.
  const isSale = !metadataOf(transaction).accountReceipt;
  // A hook can't be skipped, so an account payment passes null in place of its transaction.
  const fiscal = useFiscalPrintArtifact(isSale ? transaction : null, isHistory);
  // Until the ledger read has answered, the transaction is drawn as it came in, so the receipt
  // doesn't have to wait for it.
  const receipt = buildSaleReceiptData(tendered.data ?? transaction, outlet, phone, fiscal.event);
  const timezone = useStoreTimezone(outlet?.id);
  // Only a sale just made, with e-VAT on, is worth a wait. A print from history takes the event
  // that is there.
  const awaitsStamp = isSale && !isHistory && fiscal.evatOn;
  // A ref, because `onPrinted` has to judge the event that is on the page. By then a render may
  // have brought a newer one, and a page without a stamp would pass for a stamped one.
  const printed = useRef(fiscal.event);
  const a4: DocumentPrintJob = {
    title: saleReceiptA4Title(transaction),
    noun: 'Receipt',
    async buildA4() {
      // A wait that fails doesn't stop the print: the page then goes out with the event known when
      // this job was made, stamped or not.
      printed.current = awaitsStamp ? await awaitStamp(transaction).catch(() => fiscal.event) : fiscal.event;
      return buildSaleReceiptA4Html(receipt, { timezone, evat: isSale ? fiscal.viewOf(printed.current) : undefined });
    },
    // As for a slip: one without its stamp is offered again once that is there.
    onPrinted() {
      const isStamped = isFiscalStamped(printed.current);
      // Noted if a stamp was expected or is on the page. A new sale printed without one is noted
      // with false, a stamped print from history with true, and an unstamped one from history
      // isn't noted at all.
      if (awaitsStamp || isStamped) void notePrintedSlip(transaction.store_id, transaction.id, isStamped);
      void fiscal.notePrinted(printed.current);
    },
  };
  return { receipt, timezone, evat: isSale ? fiscal.view : undefined, fiscal, a4 };
}

function ReceiptScreen(props: ScreenProps) {
  const { transaction, onClose, isPrinting, onUndoSale, doneRef } = props;
  const colors = useThemeColor();
  const { isMobile, height } = useResponsive();
  const isWide = !isMobile;
  const slide = useSlideIn();
  // `paddingTop` wins over the general `padding` of 24 in `styles.half`, so the inset is added to
  // it: an inset of 20 gives 44 at the top.
  const half = [styles.half, { paddingTop: useResolvedTopSafeInset() + 24 }];
  const isHistory = props.mode === 'history';
  const { receipt, timezone, evat, fiscal, a4 } = useShownReceipt(transaction, isHistory);
  // What became of the print is told while the next customer waits.
  const foot = useToastAbove();
  // The change and the way to the next customer come first: on a slow phone the rest takes as long again.
  const showsPaper = useDeferredValue(true, false);

  // The shortcut follows the same mode as the visible button, and does nothing if the handler for
  // that mode wasn't passed.
  const print = props.digitalReceiptMode ? props.onSharePdf : props.onPrint;
  useShortcut('printReceipt', () => print?.(), { enabled: !isPrinting });
  useShortcut('clearSearchOrBack', onClose);
  // A second quick Enter was meant for the step before, and would take the change out of sight.
  const shown = useFrame();
  // The comparison is true for a press too soon after `seenAt`, and `||` then skips `onClose`. The
  // event's own time counts, so a late-handled press is still judged by when it was made.
  useShortcut('primaryContinue', (event) => event.timeStamp - shown.current.seenAt < DOUBLE_TAP_MS || onClose());

  // The large figure needs both width and height: a wide window 470 high keeps its two halves but
  // gets the small figure.
  const lead = isHistory ? (
    <Text role="heading" aria-level={1} style={[styles.title, { color: colors.neutralStrong }]}>
      {a4.title}
    </Text>
  ) : (
    <SaleOutcomeCard
      title={saleOutcomeTitle(receipt.transaction)}
      outcome={describeSaleOutcome(receipt.transaction, receipt.store.currency_code)}
      isWide={isWide && height >= LARGE_FIGURE_FROM_HEIGHT}
    />
  );
  // The credit note form needs a stamped event of the sale itself, and reloads the fiscal data
  // once a note is issued. Voiding is offered only right after the sale and closes the receipt
  // when done.
  const paper = showsPaper ? (
    <View style={styles.stack}>
      <ReceiptPaper receipt={receipt} timezone={timezone}>
        {evat ? <EvatReceiptBlock view={evat} /> : null}
      </ReceiptPaper>
      {isFiscalStamped(fiscal.event) && fiscal.event?.doc_type === 'sale' ? (
        <CreditNoteForm sale={transaction} onIssued={fiscal.reload} />
      ) : null}
      {isHistory ? null : <VoidSaleButton sale={transaction} onVoided={onClose} />}
    </View>
  ) : null;
  // Used by both layouts. In digital mode the print button is replaced as a whole, so the A4 job
  // isn't handed on there.
  const actions = (
    <View style={styles.stack}>
      {props.digitalReceiptMode ? <DigitalReceiptActions {...props} /> : <PrintReceiptButton {...props} a4={a4} />}
      {isHistory && props.showUndoSale && onUndoSale ? (
        <Button variant="caution" title="Undo sale" disabled={isPrinting} onPress={onUndoSale} />
      ) : null}
      <PressGround value="harmless">
        <Button
          ref={doneRef}
          size="lg"
          title={isHistory ? 'Done' : 'Done · Next customer'}
          // Also during a print, which goes on by itself: the queue doesn't wait for a slow printer.
          onPress={onClose}
        />
      </PressGround>
    </View>
  );

  const panel = { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder };
  // In two halves only the paper slides, and the change and the buttons stand still. In one column
  // the buttons sit outside the scroll view, so a long receipt can't push them out of reach.
  return (
    <AppSafeAreaView
      edges={isWide ? WIDE_EDGES : undefined}
      style={[styles.fill, { backgroundColor: colors.backgroundSoft }]}
    >
      {isWide ? (
        <View style={styles.halves}>
          <ScrollView
            keyboardShouldPersistTaps="handled"
            tabIndex={0}
            style={[styles.fill, styles.firstHalf, panel]}
            contentContainerStyle={[half, styles.middle]}
          >
            <View style={styles.column}>
              {lead}
              {actions}
            </View>
          </ScrollView>
          <ScrollView style={styles.fill} contentContainerStyle={half} keyboardShouldPersistTaps="handled">
            <Animated.View style={[styles.column, slide]}>{paper}</Animated.View>
          </ScrollView>
        </View>
      ) : (
        <>
          <ScrollView tabIndex={0} contentContainerStyle={styles.page} keyboardShouldPersistTaps="handled">
            <Animated.View style={[styles.phoneColumn, slide]}>
              {lead}
              {paper}
            </Animated.View>
          </ScrollView>
          <View ref={foot} style={[styles.foot, panel]}>
            {actions}
          </View>
        </>
      )}
    </AppSafeAreaView>
  );
}

/**
 * `flexGrow` in `half` stretches short content to the full height, without which `middle` would
 * have no room to centre in; longer content still scrolls.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  halves: { flex: 1, flexDirection: 'row' },
  firstHalf: { borderRightWidth: 1 },
  half: { flexGrow: 1, alignItems: 'center', padding: 24 },
  middle: { justifyContent: 'center' },
  column: { width: '100%', maxWidth: COLUMN_WIDTH, gap: 24 },
  page: { padding: 16 },
  phoneColumn: { gap: 16 },
  stack: { gap: 12 },
  foot: { padding: 16, borderTopWidth: 1 },
  title: { fontSize: FONT_SIZE.xl, fontWeight: '700', textAlign: 'center' },
});
