import { FlatList, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppText } from '@/components/base/Text';
import { useCartOfOpenOutlet } from '@/components/cart/use-cart-of-open-outlet';
import {
  AgreedPriceButton,
  CheckoutCustomerCard,
  type RegisterSale,
  RegisterSaleModals,
  SaleFulfilmentSection,
  SaleNotices,
  useRegisterSaleFlow,
  useSaleShortcuts,
} from '@/components/checkout';
import { TenderTile, tenderGrid } from '@/components/checkout/sheet/TenderTile';
import { checkoutTenderOption } from '@/components/checkout/sheet/tender-looks';
import { backToStop } from '@/components/field';
import { Banner, EmptyState } from '@/components/kit';
import { BackButton } from '@/components/navigation/BackButton';
import { safeGoBack } from '@/components/navigation/safe-back';
import { FigureRow } from '@/components/payments/FigureRow';
import { blockingStockProductIds, cartIgnoresStockCap } from '@/lib/cart/stock-caps';
import { PATTERN_C_FORM_WEIGHT, PATTERN_C_SUMMARY_WEIGHT, shouldSplitCartPatternAC } from '@/lib/cart/till-layout';
import { namedCustomerOf } from '@/lib/checkout/checkout-sale';
import { checkoutTenderIds } from '@/lib/checkout/tender-steps';
import { REGISTER_HREF } from '@/lib/landing/routes';
import { formatCurrency } from '@/lib/money';
import { useCartStore } from '@/stores/cart/cart-store';
import { useThemeColor } from '@/theme/theme-store';
import { CheckoutLineRow } from './CheckoutLineRow';

const backToRegister = () => safeGoBack({ fallback: REGISTER_HREF });

/** The whole sale on one page: its lines, its customer, and a tile for each way to pay. */
export function CheckoutScreen() {
  useCartOfOpenOutlet();
  const colors = useThemeColor();
  const { top, bottom } = useSafeAreaInsets();
  const isSplit = shouldSplitCartPatternAC(useWindowDimensions().width);
  const sale = useRegisterSaleFlow({ onSaleClosed: () => backToStop() || backToRegister() });
  useSaleShortcuts(sale, backToRegister);
  const lines = useCartStore((cart) => cart.items);
  const checkout = useCartStore((cart) => cart.checkout);
  const { activeVisit } = sale;
  const short = blockingStockProductIds(lines, { activeVisit, checkout });
  const ignoreStockLimit = cartIgnoresStockCap({ activeVisit, fieldWorkspace: sale.isFieldWorkspace });
  const surface = { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder };

  return (
    <View style={[styles.fill, { backgroundColor: colors.backgroundSoft, paddingBottom: bottom }]}>
      <View style={[styles.head, surface, { paddingTop: top }]}>
        <BackButton onPress={backToRegister} />
        <AppText role="heading" variant="lg" weight="semiBold" style={[styles.fill, { color: colors.neutralStrong }]}>
          Checkout
        </AppText>
        <AgreedPriceButton sale={sale} />
      </View>
      {lines.length === 0 ? (
        <EmptyState
          icon="cart-outline"
          title="Nothing to pay"
          description="Add items to cart before checkout"
          actionLabel="Go to the register"
          onAction={backToRegister}
        />
      ) : (
        <View style={[styles.fill, isSplit && styles.split]}>
          {isSplit ? (
            <View style={styles.form}>
              <ScrollView keyboardShouldPersistTaps="handled">
                <PaymentForm sale={sale} />
              </ScrollView>
            </View>
          ) : null}
          <View style={isSplit ? [styles.summary, surface] : styles.fill}>
            <FlatList
              data={lines}
              keyboardShouldPersistTaps="handled"
              ListFooterComponent={isSplit ? null : <PaymentForm sale={sale} />}
              renderItem={({ item }) => (
                <CheckoutLineRow
                  line={item}
                  siblingItems={lines}
                  ignoreStockLimit={ignoreStockLimit}
                  isShort={short.has(item.product_id)}
                  currency={sale.currencyCode}
                />
              )}
            />
            <View style={[styles.total, surface]}>
              <SaleNotices total={sale.total} currencyCode={sale.currencyCode} />
              <FigureRow isMain label="Total" figure={formatCurrency(sale.total, sale.currencyCode)} />
            </View>
          </View>
        </View>
      )}
      <RegisterSaleModals sale={sale} />
    </View>
  );
}

function PaymentForm({ sale }: { sale: RegisterSale }) {
  const colors = useThemeColor();
  const tenders = checkoutTenderIds({
    allowed: sale.allowedTenders,
    fulfillmentMode: sale.fulfillmentMode,
    hasCustomer: namedCustomerOf({ customer: sale.selectedCustomer }) !== null,
    chequeCheckoutEnabled: sale.chequeCheckoutEnabled,
  });
  return (
    <View style={styles.sections}>
      {sale.salesBlocked ? <Banner tone="warning">{sale.salesBlockMessage}</Banner> : null}
      <CheckoutCustomerCard sale={sale} />
      <SaleFulfilmentSection sale={sale} />
      <AppText
        role="heading"
        aria-level={2}
        variant="lg"
        weight="semiBold"
        style={[styles.heading, { color: colors.neutralStrong }]}
      >
        How are they paying?
      </AppText>
      <View style={tenderGrid}>
        {tenders.map((id) => (
          <TenderTile
            key={id}
            tender={checkoutTenderOption(id)}
            onPress={() => sale.startCheckout({ initialMethod: id, isMethodChosen: true })}
          />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 64,
    paddingHorizontal: 12,
    borderBottomWidth: 1,
  },
  split: { flexDirection: 'row' },
  form: { flex: PATTERN_C_FORM_WEIGHT },
  summary: { flex: PATTERN_C_SUMMARY_WEIGHT, borderLeftWidth: 1 },
  sections: { alignSelf: 'center', width: '100%', maxWidth: 720, gap: 12, padding: 16 },
  heading: { marginTop: 12 },
  total: { gap: 12, paddingHorizontal: 16, paddingVertical: 12, borderTopWidth: 1 },
});
