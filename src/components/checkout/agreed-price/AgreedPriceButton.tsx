/*
 * Shows the button that opens dynamic pricing for the cart of a sale. A press first checks the
 * customer: if there is a reason against it, the customer picker opens instead of the flow. The
 * flow is drawn beside the button and is removed again through its `onClose`.
 */
import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { showInfoToast } from '@/components/overlays/toast';
import { dynamicPriceWalkInReason } from '@/lib/checkout/checkout-customer';
import { useCartStore } from '@/stores/cart/cart-store';
import { OPACITY } from '@/theme/interaction';
import { KIT_RADIUS } from '@/theme/kit-tokens';
import { useThemeColor } from '@/theme/theme-store';
import type { RegisterSale } from '../sale/use-register-sale-flow';
import { AgreedPriceFlow } from './AgreedPriceFlow';

/** The way into "Dynamic Pricing", with its flow. */
export function AgreedPriceButton({ sale }: { sale: RegisterSale }) {
  const [isOpen, setIsOpen] = useState(false);
  const storeId = sale.selectedStore?.id;
  // Comes after the hook, since hooks must run on every render. A cart that becomes empty also
  // takes an open flow off the screen.
  if (!storeId || sale.transactionItems.length === 0) return null;

  function open() {
    // Read at the moment of the press, so the check sees the current cart without the button
    // having to render again for each change in it.
    const { checkout, activeVisit, pendingOrder } = useCartStore.getState();
    const reason = dynamicPriceWalkInReason({
      customer: sale.selectedCustomer,
      checkoutCustomerId: checkout.customerId,
      visitCustomerId: activeVisit?.customerId,
      pendingCustomerId: pendingOrder?.customerId,
    });
    // A reason keeps the flow shut. The toast explains it and the picker lets the cashier choose a
    // customer, after which they press the button again.
    if (!reason) return setIsOpen(true);
    showInfoToast(reason);
    sale.setShowCustomerModal(true);
  }

  return (
    <>
      <AgreedPriceCartIconButton onPress={open} />
      {isOpen ? (
        <AgreedPriceFlow storeId={storeId} currency={sale.currencyCode} onClose={() => setIsOpen(false)} />
      ) : null}
    </>
  );
}

/**
 * The slop of 10 on each side makes the 36 wide button react over 56. The label is needed because
 * the icon has no text.
 */
function AgreedPriceCartIconButton({ onPress }: { onPress(): void }) {
  const colors = useThemeColor();
  return (
    <Pressable
      role="button"
      accessibilityLabel="Dynamic Pricing"
      hitSlop={10}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        { backgroundColor: colors.surfaceMuted },
        pressed && { opacity: OPACITY.pressed },
      ]}
    >
      <Icon name="pricetag-outline" size={18} color={colors.neutralStrong} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center', borderRadius: KIT_RADIUS.control },
});
