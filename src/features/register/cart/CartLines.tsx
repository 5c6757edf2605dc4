/*
 * Draws the scrolling list of cart products and, over it, the quantity editor for one line. The
 * lines come from the cart store and are grouped on each render; a group hands a tapped line back
 * through `onEditQuantity`, which opens the editor. Changes do not go through local state: the
 * editor and the groups call the line actions, and the list follows the store. Two effects compare
 * the present counts with the last ones to scroll and to restore focus.
 */
import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useIgnoresStockCap } from '@/components/cart/use-ignores-stock-cap';
import { groupCartItemsByProduct } from '@/lib/cart/groups';
import { changeLineQuantity } from '@/lib/cart/line-pricing';
import type { CartLine } from '@/lib/cart/records';
import { getCartLineMaxQuantity } from '@/lib/cart/stock-caps';
import { restoreDroppedFocus } from '@/platform/screen/focus';
import { useCartStore } from '@/stores/cart';
import { useTextEnlargement } from '@/theme/use-type-scale';
import { QuantityEditor } from '../selling/QuantityEditor';
import { CartProductGroup } from './CartProductGroup';
import { handleUpdateQuantity, removeLines } from './line-actions';

/** From this width on, at the standard text size, price, stepper and total fit into one row. */
const ONE_ROW_FROM = 350;

/** The cart by product. A product that joins it is scrolled into view. */
export function CartLines({ currencyCode, width }: { currencyCode: string; width: number }) {
  // Enlarged text raises the limit in proportion: at an enlargement of 1.2 the row needs 350 × 1.2
  // = 420, so a width of 400 falls back to the stacked form.
  const dense = width >= ONE_ROW_FROM * useTextEnlargement();
  const lines = useCartStore((cart) => cart.items);
  const pricing = useCartStore((cart) => cart.partnerPricing);
  const ignoreStockCap = useIgnoresStockCap();
  const [editedAs, setEdited] = useState<CartLine | null>(null);
  // The state remembers which line was tapped, but the editor works on the present record with
  // that id. A line that has left the cart gives undefined, and the editor goes with it.
  const edited = lines.find(({ id }) => id === editedAs?.id);
  const groups = groupCartItemsByProduct(lines);

  const list = useRef<ScrollView>(null);
  const rows = useRef<View>(null);
  // Starts at the present count, so a cart that already has products does not jump on mount.
  // Another unit of a product already listed leaves the count, and the scroll position, as they
  // are.
  const knownCount = useRef(groups.length);
  useEffect(() => {
    if (groups.length > knownCount.current) list.current?.scrollToEnd({ animated: false });
    // Stored after a fall too; otherwise going from 3 to 2 and back to 3 would not count as a
    // product joining.
    knownCount.current = groups.length;
  }, [groups.length]);
  const lineCount = useRef(lines.length);
  useEffect(() => {
    // The line that was taken away had the focus on its button.
    if (lines.length < lineCount.current) restoreDroppedFocus(rows.current);
    lineCount.current = lines.length;
  }, [lines.length]);

  return (
    <>
      <ScrollView ref={list} keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
        <View ref={rows} tabIndex={-1} role="list" aria-label="Cart" style={styles.rows}>
          {groups.map((group) => (
            <CartProductGroup
              key={group.key}
              group={group}
              currencyCode={currencyCode}
              dense={dense}
              onEditQuantity={setEdited}
            />
          ))}
        </View>
      </ScrollView>
      {edited ? (
        <QuantityEditor
          name={edited.name}
          unit={{ ...edited, uom_name: edited.selected_uom_name, uom_abbreviation: edited.selected_uom_abbreviation }}
          quantity={edited.quantity}
          stockMax={ignoreStockCap ? null : getCartLineMaxQuantity(edited, lines)}
          unitPriceCents={edited.price_cents}
          priceAt={(quantity) => changeLineQuantity(edited, quantity, pricing).price_cents}
          currencyCode={currencyCode}
          onUpdate={(quantity) => {
            // Zero or less means removal and reports success; for other quantities the editor
            // receives the answer of the update itself.
            if (quantity > 0) return handleUpdateQuantity(edited, quantity);
            removeLines([edited]);
            return true;
          }}
          onClose={() => setEdited(null)}
        />
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({ content: { paddingHorizontal: 16 }, rows: { outlineWidth: 0 } });
