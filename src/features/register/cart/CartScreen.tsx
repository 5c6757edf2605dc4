/*
 * The cart as a screen of its own, with customer, lines, fulfilment and payment. One sale flow is
 * created here and handed to every part, so the customer card, summary, tools and modals act on
 * the same sale. The window width picks between two panes side by side and a single column with a
 * foot; both are built from the same components. Without lines, an empty state takes the list's
 * place and the summary and review button are left out.
 */
import { router } from 'expo-router';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppText } from '@/components/base/Text';
import { useCartOfOpenOutlet } from '@/components/cart/use-cart-of-open-outlet';
import {
  CheckoutCustomerCard,
  RegisterSaleModals,
  SaleFulfilmentSection,
  useRegisterSaleFlow,
  useSaleShortcuts,
} from '@/components/checkout';
import { backToStop } from '@/components/field';
import { EmptyState, KIT_RADIUS } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { BackButton } from '@/components/navigation/BackButton';
import { safeGoBack } from '@/components/navigation/safe-back';
import { useToastAbove } from '@/components/overlays/use-toast-above';
import { PATTERN_C_FORM_WEIGHT, PATTERN_C_SUMMARY_WEIGHT, shouldSplitCartPatternAC } from '@/lib/cart/till-layout';
import { REGISTER_HREF } from '@/lib/landing/routes';
import { bottomSafePadding, useTopBarPadding } from '@/theme/safe-area';
import { useThemeColor } from '@/theme/theme-store';
import { CartLines } from './CartLines';
import { CartSummary, CartTools } from './CartSummary';

const MAX_WIDTH = 1120;

/**
 * Gives the register as fallback for when there is no screen to go back to. It serves the back
 * button, the empty state, the shortcuts and the end of a sale.
 */
const backToRegister = () => safeGoBack({ fallback: REGISTER_HREF });
/** In the cart's place, so that a finished sale goes back to the register and not to an empty cart. */
const reviewSale = () => router.replace('/checkout');

/** Where the cart is seen and paid when the register has no room for it. */
export function CartScreen() {
  useCartOfOpenOutlet();
  const colors = useThemeColor();
  const insets = useSafeAreaInsets();
  const paddingTop = useTopBarPadding(12);
  const { width } = useWindowDimensions();
  const isSplit = shouldSplitCartPatternAC(width);
  // The register is the second choice: `backToRegister` runs only when `backToStop` returns a
  // falsy value, so a sale begun at a stop does not navigate twice.
  const sale = useRegisterSaleFlow({ onSaleClosed: () => backToStop() || backToRegister() });
  useSaleShortcuts(sale, backToRegister);
  // This ref is attached to the foot of the single column. The split layout has no foot, so there
  // the ref stays empty.
  const foot = useToastAbove();
  const surface = { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder };
  const hasLines = sale.transactionItems.length > 0;
  // Split, the list is told half the window: 900 gives 450, which is dense at the standard text
  // size. In one column it is told the full width.
  const lines = hasLines ? (
    <CartLines currencyCode={sale.currencyCode} width={isSplit ? width / 2 : width} />
  ) : (
    <EmptyState
      icon="cart-outline"
      title="The cart is empty"
      actionLabel="Back to the till"
      onAction={backToRegister}
      style={styles.grows}
    />
  );

  // The order differs on purpose of space: split, everything but the lines gathers in the second
  // card; in one column the customer stands above the lines and the rest below, where the foot
  // also pads for the bottom inset.
  const body = isSplit ? (
    <View style={styles.panes}>
      <View style={[styles.card, surface, styles.form]}>{lines}</View>
      <View style={[styles.card, surface, styles.summary]}>
        <CheckoutCustomerCard sale={sale} />
        <SaleFulfilmentSection sale={sale} />
        {hasLines ? <CartSummary sale={sale} /> : null}
      </View>
    </View>
  ) : (
    <>
      <View style={styles.customer}>
        <CheckoutCustomerCard sale={sale} />
      </View>
      {lines}
      <View ref={foot} style={[styles.foot, surface, { paddingBottom: bottomSafePadding(insets.bottom, 16) }]}>
        <SaleFulfilmentSection sale={sale} />
        {hasLines ? <CartSummary sale={sale} /> : null}
      </View>
    </>
  );

  // The surface colours belong to the cards when split and to the whole screen otherwise. The
  // modals stand outside `body`, so a window resized across the split limit does not unmount them.
  return (
    <View style={[styles.grows, !isSplit && surface]}>
      <View style={[styles.head, { paddingTop }]}>
        <BackButton onPress={backToRegister} />
        <AppText role="heading" variant="lg" weight="semiBold" style={[styles.grows, { color: colors.neutralStrong }]}>
          Cart
        </AppText>
        {hasLines ? <IconButton label="Review sale" icon="receipt-outline" side={40} onPress={reviewSale} /> : null}
        <CartTools sale={sale} />
      </View>
      {body}
      <RegisterSaleModals sale={sale} />
    </View>
  );
}

/**
 * `flex-start` lets each card be as tall as its content rather than stretching both. The form card
 * is then held to the full height of the panes, which gives the list inside it a bound to scroll
 * within.
 */
const styles = StyleSheet.create({
  grows: { flex: 1 },
  head: {
    alignSelf: 'center',
    width: '100%',
    maxWidth: MAX_WIDTH,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 64,
    paddingHorizontal: 12,
    paddingBottom: 12,
  },
  customer: { paddingHorizontal: 16, paddingBottom: 4 },
  foot: { gap: 12, padding: 16, borderTopWidth: 1 },
  panes: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'flex-start',
    alignSelf: 'center',
    gap: 16,
    width: '100%',
    maxWidth: MAX_WIDTH,
    padding: 16,
    paddingTop: 0,
  },
  card: { borderWidth: 1, borderRadius: KIT_RADIUS.card, overflow: 'hidden' },
  form: { flex: PATTERN_C_FORM_WEIGHT, maxHeight: '100%' },
  summary: { flex: PATTERN_C_SUMMARY_WEIGHT, gap: 16, padding: 16 },
});
