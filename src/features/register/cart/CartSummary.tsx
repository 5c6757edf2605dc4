import { StyleSheet, View } from 'react-native';
import { create } from 'zustand';
import { AppText } from '@/components/base/Text';
import { PressGround } from '@/components/base/use-meant-press';
import { PauseTillButton } from '@/components/cart/PauseTillButton';
import { AgreedPriceButton, type RegisterSale } from '@/components/checkout';
import { Banner, Button } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { FittedFigure } from '@/components/money/FittedFigure';
import { cartItemCountLabel } from '@/lib/cart/groups';
import { hasLostAgreement } from '@/lib/cart/line-pricing';
import { partnerMinimumMessage } from '@/lib/cart/partner-labels';
import { formatCurrency } from '@/lib/money';
import { type CartState, useCartStore } from '@/stores/cart';
import { useThemeColor } from '@/theme/theme-store';
import { FONT_SIZE } from '@/theme/type-scale';
import { ClearCartButton } from './ClearCartButton';

/** The last price notice that was dismissed, or whose sale has ended. */
const useSeenNotice = create(() => ({ seq: 0 }));
const markNoticeSeen = () => useSeenNotice.setState({ seq: useCartStore.getState().priceUpdateNotice?.seq ?? 0 });
useCartStore.subscribe((cart) => cart.items.length === 0 && markNoticeSeen());

function priceNoticeText({ priceUpdateNotice: notice, items }: CartState, currencyCode: string): string | null {
  if (!notice) return null;
  if (!notice.endsAgreement)
    return notice.count === 1
      ? 'The price of 1 item was updated.'
      : `The prices of ${notice.count} items were updated.`;
  const prices = items
    .filter(hasLostAgreement)
    .map((line) => `${line.name} is at ${formatCurrency(line.price_cents, currencyCode)}`);
  if (prices.length === 0) return null;
  return `The agreed ${prices.length === 1 ? 'price has' : 'prices have'} ended: ${prices.join(', ')}.`;
}

/** Stands by the total, which it explains. */
function PriceUpdateNotice({ currencyCode }: { currencyCode: string }) {
  const seq = useCartStore((cart) => cart.priceUpdateNotice?.seq);
  const text = useCartStore((cart) => priceNoticeText(cart, currencyCode));
  const seen = useSeenNotice((notice) => notice.seq);
  if (!text || seq === seen) return null;
  return (
    <View role="status">
      <Banner onDismiss={markNoticeSeen}>{text}</Banner>
    </View>
  );
}

/** What the customer's partner asks of a sale. */
function PartnerTerms({ sale }: { sale: RegisterSale }) {
  const pricing = useCartStore((cart) => cart.partnerPricing);
  if (sale.transactionItems.length === 0) return null;
  const shortfall = partnerMinimumMessage(pricing, sale.total, sale.currencyCode);
  const text = [shortfall, pricing?.effectiveNotices].filter(Boolean).join('\n');
  return text ? <Banner tone={shortfall ? 'warning' : undefined}>{text}</Banner> : null;
}

/** What can be done with the whole sale; nothing while it is empty. */
export function CartTools({ sale }: { sale: RegisterSale }) {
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
  const count = useCartStore((cart) => cartItemCountLabel(cart.items));
  return (
    <View style={styles.summary}>
      <PriceUpdateNotice currencyCode={sale.currencyCode} />
      <PartnerTerms sale={sale} />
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
