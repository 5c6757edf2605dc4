/*
 * The two ends of a cart view: the tools that act on the whole sale, and the foot with notices,
 * total and checkout button. Both read the sale they are given, and the caller decides where they
 * stand. The amount comes ready from the sale, while the count beneath the word "Total" is read
 * from the cart store.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { PressGround } from '@/components/base/use-meant-press';
import { PauseTillButton } from '@/components/cart/PauseTillButton';
import { AgreedPriceButton, type RegisterSale, SaleNotices } from '@/components/checkout';
import { Banner, Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { FittedFigure } from '@/components/money/FittedFigure';
import { cartItemCountLabel } from '@/lib/cart/groups';
import { formatCurrency } from '@/lib/money';
import { useCartStore } from '@/stores/cart';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { ClearCartButton } from './ClearCartButton';

/** What can be done with the whole sale; nothing while it is empty. */
export function CartTools({ sale }: { sale: RegisterSale }) {
  // Returning null here lets callers place the tools without checking for lines themselves. It
  // also unmounts the clear button, and its question with it, when the sale becomes empty.
  if (sale.transactionItems.length === 0) return null;
  return (
    <>
      <AgreedPriceButton sale={sale} />
      <PauseTillButton />
      <ClearCartButton />
    </>
  );
}

/** The total, and the way to pay it. */
export function CartSummary({ sale }: { sale: RegisterSale }) {
  const colors = useThemeColor();
  // The label is built inside the selector, so a cart change that leaves its text the same, such
  // as a new price, gives this hook nothing new to draw.
  const count = useCartStore((cart) => cartItemCountLabel(cart.items));
  // The figure may shrink to half its size to fit beside the label, so a long amount stays on its
  // row. Checkout is called through an arrow function so that the press event is not passed to
  // `startCheckout` as an argument.
  return (
    <View style={styles.summary}>
      <SaleNotices total={sale.total} currencyCode={sale.currencyCode} />
      {sale.salesBlocked ? (
        <Banner tone="warning" title="Read-only">
          {sale.salesBlockMessage}
        </Banner>
      ) : null}
      <View style={styles.row}>
        <View>
          <AppText weight="semiBold" style={{ color: colors.neutralStrong }}>
            Total
          </AppText>
          <Hint>{count}</Hint>
        </View>
        <View testID="cart-total" style={styles.figure}>
          <FittedFigure
            text={formatCurrency(sale.total, sale.currencyCode)}
            smallest={0.5}
            style={[styles.total, { color: colors.neutralStrong }]}
          />
        </View>
      </View>
      <PressGround value="harmless">
        <Button
          size="lg"
          title="Checkout"
          disabled={sale.transactionItems.length === 0}
          onPress={() => sale.startCheckout()}
        />
      </PressGround>
    </View>
  );
}

const styles = StyleSheet.create({
  summary: { gap: 12 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  figure: { flex: 1 },
  total: {
    fontSize: FONT_SIZE.xl,
    fontWeight: '700',
    textAlign: 'right',
    letterSpacing: -0.5,
    fontVariant: ['tabular-nums'],
  },
});
