/*
 * Shows the one dialog that is open while selling: typing a quantity, choosing a unit or reading a
 * stock breakdown. The caller owns which dialog that is, and every change goes back through
 * onChange, with null for closing. Sales go through the given actions, which check them and write
 * to the cart store. The dialogs read the same store, so they follow the cart while they stand
 * open. For a quantity, the inner component joins product, unit and cart line into the plain
 * values that the editor needs.
 */
import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { useNow } from '@/components/dates/use-now';
import { Button, Sheet } from '@/components/kit';
import { changeLineQuantity, newCartLine } from '@/lib/cart/line-pricing';
import type { SellOption } from '@/lib/catalog/product';
import { useCartStore } from '@/stores/cart';
import { useThemeColor } from '@/theme/theme-store';
import type { RegisterProduct } from '../catalog/register-product';
import { PosSellUnitCards } from './PosSellUnitCards';
import { QuantityEditor } from './QuantityEditor';
import { lineOfUnit, lineStockMaximum, type SellActions, type SellDialog } from './sell-actions';
import { PRICE_CLOCK_MS, useUnitPrice } from './use-unit-price';

interface SellDialogsProps {
  dialog: SellDialog;
  actions: SellActions;
  currencyCode: string;
  onChange: (dialog: SellDialog | null) => void;
}

export function SellDialogs({ dialog, actions, currencyCode, onChange }: SellDialogsProps) {
  const colors = useThemeColor();
  // Stands before the returns because hooks must run in the same order on each render. A stock
  // dialog has no product, hence the check with “in”.
  const hasChosen = useCartStore((cart) =>
    cart.items.some((line) => 'product' in dialog && line.product_id === dialog.product.id),
  );
  const close = () => onChange(null);
  if (dialog.kind === 'quantity') {
    return (
      <UnitQuantityEditor
        product={dialog.product}
        unit={dialog.unit}
        adds={dialog.adds}
        actions={actions}
        currencyCode={currencyCode}
        onClose={close}
      />
    );
  }
  if (dialog.kind === 'stock') {
    return (
      <Sheet visible title={dialog.productName} onClose={close}>
        <View style={styles.body}>
          <AppText style={{ color: colors.neutralStrong }}>{dialog.detail}</AppText>
          <Button variant="secondary" title="Close" accessibilityLabel="Close stock breakdown" onPress={close} />
        </View>
      </Sheet>
    );
  }
  // The two returns above leave only the choice of units.
  const { product } = dialog;
  return (
    <Sheet visible scroll title="Choose Unit" onClose={close}>
      <View style={styles.body}>
        <AppText weight="medium" numberOfLines={2} style={{ color: colors.neutral }}>
          {product.name}
        </AppText>
        <PosSellUnitCards
          product={product}
          currencyCode={currencyCode}
          onChoose={(unit) => {
            // Must come before the sale. For a weighed unit sellUnit opens the quantity dialog,
            // and closing after that would wipe it out where both set the same state, as in the
            // test's Editor.
            close();
            actions.sellUnit(product, unit);
          }}
          onChangeQuantity={(unit, step) => actions.stepUnit(product, unit, step)}
          onEditQuantity={(unit) => onChange({ kind: 'quantity', product, unit })}
        />
        {/* With nothing chosen "Done" would read as if the sale had it. */}
        <Button
          size="lg"
          variant={hasChosen ? 'primary' : 'secondary'}
          title={hasChosen ? 'Done' : 'Cancel'}
          onPress={close}
        />
      </View>
    </Sheet>
  );
}

interface UnitQuantityEditorProps extends Pick<SellDialogsProps, 'actions' | 'currencyCode'> {
  product: RegisterProduct;
  unit: SellOption | null;
  /**
   * Left out when a quantity is edited from the unit cards, so what is typed there replaces the
   * line's quantity.
   */
  adds?: boolean;
  onClose: () => void;
}

/**
 * Without a cart line it starts from quantity 0. A line's own price goes before the product's
 * current one. To price an amount it builds the line as it would be, from a new one if need be,
 * and reads the price off it, so tiers show before anything is added.
 */
function UnitQuantityEditor({ product, unit, adds, actions, currencyCode, onClose }: UnitQuantityEditorProps) {
  // Subscribed to, not read once, so the quantity and the stock limit stay right if the cart
  // changes behind the editor.
  const lines = useCartStore((cart) => cart.items);
  const pricing = useCartStore((cart) => cart.partnerPricing);
  const line = lineOfUnit(lines, product, unit);
  // The ticking clock renders this again, so a price that depends on the time doesn't go stale
  // while the editor is open.
  const { unitPriceCents } = useUnitPrice(product, unit, useNow(PRICE_CLOCK_MS));
  return (
    <QuantityEditor
      name={product.name}
      unit={unit}
      quantity={line?.quantity ?? 0}
      adds={adds}
      stockMax={lineStockMaximum(lines, product, unit)}
      unitPriceCents={line?.price_cents ?? unitPriceCents}
      priceAt={(quantity) =>
        changeLineQuantity(line ?? newCartLine(product, unit, pricing), quantity, pricing).price_cents
      }
      currencyCode={currencyCode}
      onUpdate={(quantity) => actions.setQuantity(product, unit, quantity)}
      onClose={onClose}
    />
  );
}

const styles = StyleSheet.create({ body: { gap: 12 } });
