import { StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { KIT_RADIUS, StatusBadge } from '@/components/kit';
import { Hint } from '@/components/kit/Words';
import { UnfinishedOrders } from '@/components/payments';
import { checkoutCustomerLines } from '@/lib/checkout/checkout-customer';
import { customerBalancePillLabel } from '@/lib/receivables/customer-due';
import { useCartStore } from '@/stores/cart/cart-store';
import { rowHighlight } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import type { RegisterSale } from '../sale/use-register-sale-flow';
import { PartnershipName } from './PartnershipName';

/** Who is buying. A tap changes that, except on a visit. */
export function CheckoutCustomerCard({ sale }: { sale: RegisterSale }) {
  const colors = useThemeColor();
  const checkout = useCartStore((cart) => cart.checkout);
  const customer = sale.selectedCustomer;
  const fieldVisit = Boolean(sale.activeVisit);
  const { name, meta } = checkoutCustomerLines({
    customer,
    savedCustomerId: checkout.customerId,
    savedName: checkout.customerName,
    savedPhone: checkout.customerPhone,
    fieldVisit,
  });
  const balance = customer?.credit_balance_cents ?? 0;
  return (
    <Pressable
      role="button"
      accessibilityLabel={`Customer: ${name}`}
      disabled={fieldVisit}
      onPress={() => sale.setShowCustomerModal(true)}
      style={({ pressed, hovered }) => [
        styles.card,
        { backgroundColor: colors.surface, borderColor: colors.surfaceBorder },
        (pressed || hovered) && rowHighlight(colors),
      ]}
    >
      <Icon name="person-circle-outline" size={28} color={colors.primary} />
      <View style={styles.words}>
        <AppText weight="semiBold" numberOfLines={1} style={{ color: colors.neutralStrong }}>
          {name}
        </AppText>
        <View style={styles.details}>
          <Hint numberOfLines={1}>{meta === name ? 'Choose a customer' : meta}</Hint>
          {balance === 0 ? null : (
            <StatusBadge
              tone={balance > 0 ? 'warning' : 'success'}
              label={customerBalancePillLabel(balance, sale.currencyCode)}
            />
          )}
        </View>
        <PartnershipName />
        {customer ? <UnfinishedOrders customerId={customer.id} dueCents={balance} /> : null}
      </View>
      {fieldVisit ? null : <Icon name="chevron-forward" size={18} color={colors.neutralSubtle} />}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 56,
    paddingHorizontal: 12,
    paddingVertical: 8,
    borderWidth: 1,
    borderRadius: KIT_RADIUS.control,
  },
  words: { flex: 1 },
  details: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 8 },
});
