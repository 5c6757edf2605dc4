/*
 * Shows the payment sheet over the till and picks the step to draw from entry.step. OpenSheet gets
 * its state and actions from usePaymentSheet and passes that one sheet object to the summary and
 * to each step, so they share the sale, the error and the busy flag. The customer picker and the
 * sheet's questions lie on top. On a wide window the parts form a dialog with two columns; on a
 * phone they are stacked.
 */
import { type ReactElement, useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS } from '@/components/kit';
import { ConfirmModal } from '@/components/overlays/ConfirmModal';
import { Overlay } from '@/components/overlays/Overlay';
import { useCompactPaymentScreen } from '@/components/payments';
import { Shortcut } from '@/components/shortcuts';
import { links } from '@/platform/links';
import { ELEVATION } from '@/theme/elevation';
import { useThemeColor } from '@/theme/theme-store';
import { CashStep } from '../cash/CashStep';
import { CustomerQuickSelect } from '../customer/CustomerQuickSelect';
import { ChequeStep } from './ChequeStep';
import { AccountStep, CardStep, StoreCreditStep } from './ConfirmSteps';
import { SheetSummary } from './SheetSummary';
import { TenderList } from './TenderList';
import { type PaymentCheckoutProps, usePaymentSheet } from './use-payment-sheet';
import { WalletStep } from './WalletStep';

/**
 * A save that finishes sooner shows no cover, which would otherwise flash up on ordinary sales.
 */
const SLOW_SAVE_MS = 1500;

/** The payment sheet. Closed, it forgets everything: each opening is another sale. */
export function PaymentCheckout(props: PaymentCheckoutProps) {
  return props.visible ? <OpenSheet {...props} /> : null;
}

function OpenSheet(props: PaymentCheckoutProps) {
  const colors = useThemeColor();
  const { isTablet } = useCompactPaymentScreen();
  const sheet = usePaymentSheet(props);
  const { sale, entry, question, isProcessing, isWalletOpen } = sheet;
  // Set by WalletStep. It is read only together with isWalletOpen, so a true left over from a
  // closed wallet has no effect.
  const [hasPromptTakenOver, setHasPromptTakenOver] = useState(false);

  // Shared by the overlay and the clearSearchOrBack shortcut, so both ways out obey the same
  // rules. While a sale is being processed it does nothing.
  function dismiss() {
    // The prompt has its own way out, which takes the charge back first.
    if (isProcessing || (isWalletOpen && hasPromptTakenOver)) return;
    // The tender list is the first step, so leaving it closes the sheet; from a tender's own step
    // it goes back instead.
    if (entry.step === 'method') props.onClose();
    else sheet.back();
  }

  // There is no default case: with strict null checks the ReactElement return type makes the
  // compiler complain when a new step is added without a branch here.
  function step(): ReactElement {
    switch (entry.step) {
      case 'method':
        return <TenderList sheet={sheet} marked={props.initialMethod} />;
      case 'cash':
        return <CashStep sheet={sheet} />;
      case 'card':
        return <CardStep sheet={sheet} />;
      case 'cheque':
        return <ChequeStep sheet={sheet} />;
      case 'mobile':
        // With no wallet open there is no charge to follow on this step, so the store credit
        // confirmation takes its place.
        if (!isWalletOpen) return <StoreCreditStep sheet={sheet} tender={{ method: 'mobile_money' }} />;
        return <WalletStep sheet={sheet} onTakeOver={setHasPromptTakenOver} />;
      // Both kinds share one step, which tells them apart by entry.pendingBook.
      case 'confirm_book':
      case 'confirm_account':
        return <AccountStep sheet={sheet} />;
    }
  }

  return (
    <Overlay
      label="Payment"
      arrowKeys
      onDismiss={dismiss}
      style={isTablet && [styles.backdrop, { backgroundColor: colors.backdropOverlay }]}
    >
      <View style={[isTablet ? styles.dialog : styles.fill, { backgroundColor: colors.backgroundSoft }]}>
        <View style={[isTablet && styles.side, isWalletOpen && hasPromptTakenOver && styles.gone]}>
          <SheetSummary sheet={sheet} onClose={props.onClose} />
        </View>
        <View style={styles.fill}>{step()}</View>
        {isProcessing && !question ? <SlowSave /> : null}
      </View>
      <Shortcut action="clearSearchOrBack" onPress={dismiss} />
      <CustomerQuickSelect
        visible={sheet.picking !== null}
        title={sheet.picking === 'delivery' ? 'Customer for delivery' : undefined}
        excludeDefault
        closeOnBrowserBack={false}
        storeId={sale.register.store_id}
        currencyCode={sale.currency}
        currentCustomer={sale.customer}
        onSelect={sheet.takeCustomer}
        onClose={sheet.stopPicking}
        onLeave={props.onClose}
      />
      {question ? (
        <ConfirmModal
          {...question}
          more={
            question.page && { title: question.page.title, onPress: () => void links.open(question.page?.url ?? '') }
          }
          visible
          onConfirm={() => question.answer(true)}
          onCancel={() => question.answer(false)}
        />
      ) : null}
    </Overlay>
  );
}

/**
 * Covers the sheet when a save drags on. It is mounted only while the sale is processing and no
 * question is open, so answering a question during a save starts the wait from zero again.
 */
function SlowSave() {
  const colors = useThemeColor();
  const [isDue, setIsDue] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsDue(true), SLOW_SAVE_MS);
    // Unmounting before the delay is up cancels the timer, so a save of 800 ms never gets as far
    // as the cover.
    return () => clearTimeout(timer);
  }, []);
  if (!isDue) return null;
  return (
    <View
      role="progressbar"
      aria-label="Saving sale, please wait"
      style={[styles.cover, { backgroundColor: colors.backgroundStrong }]}
    >
      <ActivityIndicator aria-hidden size="large" color={colors.primary} />
      <AppText variant="lg" weight="semiBold" style={{ color: colors.neutralStrong }}>
        Saving sale…
      </AppText>
      <AppText style={{ color: colors.neutral }}>Please wait — do not close the app.</AppText>
    </View>
  );
}

/**
 * The gone style hides the summary without unmounting it, so the total it remembered at opening
 * survives the wallet prompt. The cover is positioned absolutely over both columns.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  backdrop: { alignItems: 'center', justifyContent: 'center', padding: 16 },
  dialog: {
    flexDirection: 'row',
    width: '100%',
    height: '100%',
    maxWidth: 960,
    maxHeight: 700,
    overflow: 'hidden',
    borderRadius: KIT_RADIUS.sheet,
    boxShadow: ELEVATION.dialog,
  },
  side: { width: '40%' },
  gone: { display: 'none' },
  cover: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', gap: 12 },
});
