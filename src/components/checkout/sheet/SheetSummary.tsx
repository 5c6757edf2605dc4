/*
 * Shows the total, the customer, the coupon and the account standing next to whichever payment
 * step is open. It reads the sale from the sheet and the price notices and partner from the cart
 * store, and compares them with a snapshot taken when it mounted to tell what changed since. Once
 * money has been counted or is being charged, the customer and coupon controls are locked. On a
 * phone with the keyboard up most of it gives way to the step, while a wide window also lists the
 * goods.
 */
import { useState } from 'react';
import { FlatList, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from '@/components/base/Icon';
import { AppText } from '@/components/base/Text';
import { PauseTillButton } from '@/components/cart/PauseTillButton';
import { Button, FilterChip } from '@/components/kit';
import { FittedFigure } from '@/components/money/FittedFigure';
import { UnfinishedOrders, useCompactPaymentScreen } from '@/components/payments';
import { FigureRow } from '@/components/payments/FigureRow';
import { formatQuantity } from '@/lib/cart/unit-quantity';
import { formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import { namedCustomerOf } from '@/lib/checkout/checkout-sale';
import type { TransactionItem } from '@/lib/checkout/transaction-items';
import { formatCurrency } from '@/lib/money';
import { useIsKeyboardOpen } from '@/platform/screen/keyboard-cover';
import { useCartStore } from '@/stores/cart/cart-store';
import { useThemeColor } from '@/theme/theme-store';
import { PartnershipName } from '../customer/PartnershipName';
import { PaymentAccountStrip } from '../customer/PaymentAccountStrip';
import { PartnerTerms } from '../sale/SaleNotices';
import { CouponBox } from './CouponBox';
import type { PaymentSheet } from './use-payment-sheet';

/** What is paid and by whom: above the step on a phone, beside it on a wide window. */
export function SheetSummary({ sheet, onClose }: { sheet: PaymentSheet; onClose(): void }) {
  const colors = useThemeColor();
  // Only the phone layout adds this inset, as it reaches the top of the screen; the wide layout
  // sits inside a padded dialog.
  const { top } = useSafeAreaInsets();
  const { isTablet, bandAmountFontSize } = useCompactPaymentScreen();
  const { sale, isProcessing } = sheet;
  // Only the wish to see the box. It also needs a step that takes coupons and a sale that is not
  // settled, and it is keyed by customer id, so another customer gets a fresh box with no old text
  // or refusal.
  const [wantsCoupon, setWantsCoupon] = useState(false);
  // Null for a walk-in, which leaves the chip with its default label and hides the unfinished
  // orders.
  const named = namedCustomerOf(sale);
  // Money that is already counted for this customer and this total must not meet others.
  const isSettled = isProcessing || sheet.isWalletOpen || sheet.cashPart !== null;
  // Booking an order offers no coupon, so both the chip and the box disappear on that step.
  const takesCoupon = sheet.entry.step !== 'confirm_book';
  // The customer may have been told, and have counted, what it came to before.
  const priceChange = useCartStore((cart) => cart.priceUpdateNotice?.seq);
  // Compared below with the partner at opening, so the terms appear only if the partner has
  // changed while the sheet is open.
  const partnerId = useCartStore((cart) => cart.partnerPricing?.partnerId);
  // The total with the coupon's discount added back: a charge of 4500 after a discount of 500
  // gives 5000. Applying or removing a coupon therefore doesn't look like a price change.
  const goodsCents = sale.chargeCents + (sale.coupon?.discountCents ?? 0);
  // On a phone the keyboard leaves room for little more than the total and the step.
  const isBrief = useIsKeyboardOpen() && !isTablet;
  // State without a setter keeps the values of the first render. The sheet unmounts when it
  // closes, so the next opening takes a new snapshot.
  const [opened] = useState({ priceChange, partnerId, cents: goodsCents });
  // Both must differ. A new notice that leaves the total at 5000 gives no warning, and neither
  // does a total that moves without a notice. If a notice takes 5000 to 5200, the label turns to
  // the warning colour and quotes the 5000.
  const isRepriced = priceChange !== opened.priceChange && goodsCents !== opened.cents;

  return (
    <View
      style={[
        styles.summary,
        isTablet ? styles.beside : [styles.above, { paddingTop: top + 4 }],
        { backgroundColor: colors.backgroundStrong, borderColor: colors.surfaceBorder },
      ]}
    >
      <View style={styles.bar}>
        <Button
          variant="ghost"
          accessibilityLabel="Close"
          disabled={isProcessing}
          onPress={onClose}
          icon={<Icon name="close" size={24} color={colors.neutralStrong} />}
          style={styles.close}
        />
        <AppText role="heading" variant="lg" weight="semiBold" style={[styles.title, { color: colors.neutralStrong }]}>
          Payment
        </AppText>
        <PauseTillButton customerName={named?.name ?? undefined} />
      </View>
      <View>
        <AppText
          variant="sm"
          weight="medium"
          aria-live="polite"
          style={{ color: isRepriced ? colors.warningStrong : colors.neutral }}
        >
          {isRepriced
            ? `Total · ${formatCheckoutMoney(opened.cents, sale.currency)} before the prices changed`
            : 'Total'}
        </AppText>
        <FittedFigure
          text={formatCheckoutMoney(sale.chargeCents, sale.currency)}
          smallest={0.5}
          style={[styles.total, { fontSize: bandAmountFontSize, color: colors.neutralStrong }]}
        />
      </View>
      <View style={[styles.chips, isBrief && styles.gone]}>
        <FilterChip
          iconName="person-outline"
          label={named?.name ?? 'Walk-in Customer'}
          disabled={isSettled || Boolean(sale.activeVisit)}
          onPress={sheet.pickCustomer}
          style={styles.customer}
        />
        {takesCoupon ? (
          <FilterChip
            iconName="ticket-outline"
            label="Coupon"
            selected={sale.coupon !== null}
            disabled={isSettled}
            onPress={() => setWantsCoupon(!wantsCoupon)}
          />
        ) : null}
      </View>
      {takesCoupon && wantsCoupon && !isSettled ? <CouponBox key={sale.customer?.id} sheet={sheet} /> : null}
      {isBrief ? null : <PartnershipName />}
      {/* The cart has told those of a partner who was known before. */}
      {isBrief || partnerId === opened.partnerId ? null : (
        <PartnerTerms total={goodsCents} currencyCode={sale.currency} />
      )}
      {isBrief ? null : (
        <PaymentAccountStrip
          named={named !== null}
          balanceCents={named?.credit_balance_cents ?? 0}
          currency={sale.currency}
          saleTotalCents={sale.chargeCents}
        />
      )}
      {named && !isBrief ? <UnfinishedOrders customerId={named.id} dueCents={named.credit_balance_cents ?? 0} /> : null}
      {isTablet ? (
        <FlatList
          data={sale.items}
          keyboardShouldPersistTaps="handled"
          style={[styles.lines, { borderColor: colors.surfaceBorder }]}
          contentContainerStyle={styles.linesContent}
          renderItem={({ item }) => (
            <FigureRow label={lineText(item)} figure={formatCurrency(item.subtotal_cents, sale.currency)} />
          )}
        />
      ) : null}
    </View>
  );
}

/**
 * Empty names are dropped before joining, so an item without a unit gets no trailing dot. A
 * quantity formatted as 2 of Rice in the unit Bag reads "2 × Rice · Bag".
 */
const lineText = (item: TransactionItem) =>
  `${formatQuantity(item.selected_quantity)} × ${[item.product_name, item.selected_uom_name].filter(Boolean).join(' · ')}`;

/**
 * In the wide layout both beside and lines have flex 1, so the list takes the height left under
 * the other parts and scrolls within it. The gone style keeps the chips mounted while the keyboard
 * is up.
 */
const styles = StyleSheet.create({
  summary: { gap: 8 },
  above: { paddingHorizontal: 16, paddingBottom: 12, borderBottomWidth: 1 },
  beside: { flex: 1, gap: 16, paddingHorizontal: 24, paddingTop: 12, borderRightWidth: 1 },
  bar: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  close: { width: 44, marginLeft: -12, paddingHorizontal: 0 },
  title: { flex: 1 },
  total: { fontWeight: '700', fontVariant: ['tabular-nums'] },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  gone: { display: 'none' },
  customer: { maxWidth: '100%' },
  lines: { flex: 1, borderTopWidth: 1 },
  linesContent: { gap: 12, paddingVertical: 16 },
});
