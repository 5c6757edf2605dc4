/*
 * Shows the running sale as a pane beside the products, either open in full or folded to a narrow
 * rail. The sale flow belongs to the parent and arrives as a prop; the pane passes it on to the
 * customer card, tools, fulfilment and summary. Folding is local state and touches neither the
 * sale nor the cart. Both forms share the same background, border and bottom clearance and differ
 * in width and content.
 */
import { useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { CheckoutCustomerCard, type RegisterSale, SaleFulfilmentSection } from '@/components/checkout';
import { EmptyState, StatusBadge } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { useFloatingTabBarClearance } from '@/components/navigation/tab-bar-clearance';
import { TILL_CART_COLLAPSED_WIDTH, tillExpandedCartWidth } from '@/lib/cart/till-layout';
import { useCartStore } from '@/stores/cart';
import { useThemeColor } from '@/theme/theme-store';
import { CountMark } from '../CountMark';
import { CartLines } from './CartLines';
import { CartSummary, CartTools } from './CartSummary';

/** The cart beside the products. Folded to a rail, it leaves the width to them. */
export function CartSidebar({ sale }: { sale: RegisterSale }) {
  const colors = useThemeColor();
  // Follows the window, so the pane is measured again on a resize. The same number is given to
  // `CartLines`, whose choice between one row and stacked rows thus matches the pane's real width.
  const width = tillExpandedCartWidth(useWindowDimensions().width);

  const paddingBottom = useFloatingTabBarClearance();
  // Selects a boolean and not the order itself, so changes within a pending order do not redraw
  // the pane through this hook.
  const isPhoneOrder = useCartStore((cart) => cart.pendingOrder !== null);
  // Starts open on each mount, as the choice is not stored anywhere else.
  const [isCollapsed, setIsCollapsed] = useState(false);
  const lineCount = sale.transactionItems.length;
  // Leaves the width out, since each form adds its own after these styles: the rail a constant,
  // the open pane the computed width.
  const pane = [
    styles.pane,
    { paddingBottom, backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder },
  ];

  // This return must stay below the hooks, which have to run in the same order whether folded or
  // not. Folding unmounts the line list, so a quantity editor that was open is gone on unfolding,
  // and the list counts its products afresh without scrolling.
  if (isCollapsed) {
    return (
      <View style={[pane, styles.rail]}>
        <IconButton label="Show cart" icon="cart-outline" onPress={() => setIsCollapsed(false)}>
          <CountMark count={lineCount} />
        </IconButton>
        {lineCount > 0 ? (
          <IconButton
            label="Checkout"
            icon="arrow-forward"
            color={colors.primaryOnSurface}
            fill={colors.primary}
            onPress={() => sale.startCheckout()}
          />
        ) : null}
      </View>
    );
  }
  // The foot stays in place for an empty cart, unlike on the cart screen: the summary is still
  // drawn, with its checkout button disabled, while `CartTools` draws nothing.
  return (
    <View role="region" aria-label="Current sale" style={[pane, { width }]}>
      <View style={styles.head}>
        <IconButton
          label="Hide cart"
          icon="chevron-forward"
          side={32}
          color={colors.neutral}
          onPress={() => setIsCollapsed(true)}
        />
        <AppText
          role="heading"
          aria-level={2}
          variant="lg"
          weight="semiBold"
          numberOfLines={1}
          style={[styles.grows, { color: colors.neutralStrong }]}
        >
          Cart
        </AppText>
        <CartTools sale={sale} />
      </View>
      <View style={styles.customer}>
        {isPhoneOrder ? <StatusBadge tone="primary" label="Phone order" /> : null}
        <CheckoutCustomerCard sale={sale} />
      </View>
      {lineCount > 0 ? (
        <CartLines currencyCode={sale.currencyCode} width={width} />
      ) : (
        <EmptyState
          icon="cart-outline"
          title="The cart is empty"
          description="Tap a product, or scan its barcode."
          style={styles.grows}
        />
      )}
      <View style={[styles.foot, { borderColor: colors.surfaceBorder }]}>
        <SaleFulfilmentSection sale={sale} />
        <CartSummary sale={sale} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  pane: { borderLeftWidth: 1 },
  rail: { width: TILL_CART_COLLAPSED_WIDTH, alignItems: 'center', gap: 12, paddingTop: 12 },
  head: { flexDirection: 'row', alignItems: 'center', gap: 4, minHeight: 68, paddingLeft: 8, paddingRight: 12 },
  grows: { flex: 1 },
  customer: { gap: 8, paddingHorizontal: 16, paddingBottom: 4 },
  foot: { gap: 12, padding: 16, borderTopWidth: 1 },
});
