/*
 * Checks a typed coupon code against the current sale and, if it is accepted, puts the discount on
 * the sale through the sheet. The typed text, the refusal and the busy flag live here, while the
 * applied coupon belongs to the sale, so the total changes everywhere at once. Editing or applying
 * again clears that coupon first.
 */
import { useRef, useState } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button, TextField } from '@/components/kit';
import { formatCheckoutMoney } from '@/lib/checkout/checkout-money';
import { namedCustomerOf } from '@/lib/checkout/checkout-sale';
import { previewPosCouponTotals } from '@/services/sales/checkout';
import { useThemeColor } from '@/theme/theme-store';
import type { PaymentSheet } from './use-payment-sheet';

export function CouponBox({ sheet }: { sheet: PaymentSheet }) {
  const colors = useThemeColor();
  const { sale, setCoupon } = sheet;
  const field = useRef<TextInput>(null);
  // Starts from the coupon already on the sale, so closing and reopening the box still shows its
  // code.
  const [text, setText] = useState(sale.coupon?.code ?? '');
  const [refusal, setRefusal] = useState<string>();
  const [isApplying, setIsApplying] = useState(false);
  const code = text.trim();
  // A refusal takes precedence over this message in the field, and an empty field shows no such
  // reminder.
  const outdated = code && sheet.isCouponOutdated ? 'The total has changed. Apply the coupon again.' : undefined;
  const money = (cents: number) => formatCheckoutMoney(cents, sale.currency);

  async function apply() {
    // Enter in the field also calls this and is not stopped by the button's disabled state, so
    // both checks are repeated here.
    if (!code || isApplying) return;
    const customer = namedCustomerOf(sale);
    // Cleared before the check, so an earlier discount does not stay on the sale while the new
    // code is looked up or after it is refused.
    setCoupon(null);
    if (!customer) return setRefusal('Choose a customer before using a partner coupon.');
    setRefusal(undefined);
    setIsApplying(true);
    const { discountCents, validation, message } = await previewPosCouponTotals(sale.register.store_id, {
      customer_id: customer.id,
      coupon_code: code,
      items: sale.items.map(({ product_id, selected_uom_id = null, quantity, unit_price_cents }) => ({
        product_id,
        selected_uom_id,
        quantity,
        unit_price_cents,
      })),
    });
    setIsApplying(false);
    // Both are required: a validation with a discount of 0 is refused too, with the service's
    // message if there is one.
    if (!(discountCents > 0 && validation)) return setRefusal(message ?? 'Coupon not valid for this sale.');
    setCoupon({ code, discountCents, validation });
    // The next key chooses a tender. Typed into the code, it would take the coupon away again.
    field.current?.blur();
  }

  return (
    <View style={styles.box}>
      <View style={styles.row}>
        <TextField
          ref={field}
          autoFocus
          accessibilityLabel="Coupon code"
          placeholder="Coupon code"
          autoCapitalize="characters"
          autoCorrect={false}
          value={text}
          error={refusal ?? outdated}
          onChangeText={(typed) => {
            // autoCapitalize only guides an on-screen keyboard, so hardware typing and pasted text
            // are raised here.
            setText(typed.toUpperCase());
            // The discount belonged to the earlier code and must be applied for again after any
            // edit.
            setCoupon(null);
          }}
          onSubmitEditing={apply}
          containerStyle={styles.field}
        />
        <Button
          variant="outline"
          title="Apply"
          loading={isApplying}
          disabled={!code}
          onPress={apply}
          style={styles.apply}
        />
      </View>
      {sale.coupon ? (
        <AppText variant="sm" weight="medium" aria-live="polite" style={{ color: colors.neutralStrong }}>
          {`Coupon applied (−${money(sale.coupon.discountCents)})\nTotal after coupon: ${money(sale.chargeCents)}`}
        </AppText>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  box: { gap: 8 },
  row: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  field: { flex: 1 },
  apply: { minHeight: 48 },
});
