/*
 * Shows the cart as one block for each seller, with a subtotal, adjustable lines, a choice of
 * receiving warehouse and the total. The sheet holds no state: lines, sums and warehouse all come
 * from the sourcing hook, and each press goes back to it. Placing the order is left to the parent
 * through `onPlace`, which also decides whether the sheet closes afterwards.
 */
import { StyleSheet, View } from 'react-native';
import { EmptyState, FilterChip, Sheet } from '@/components/kit';
import { IconButton } from '@/components/kit/IconButton';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { SheetActions } from '@/components/kit/SheetActions';
import { Hint, Label } from '@/components/kit/Words';
import type { SourcingCartLine } from './cart';
import { useSourcingMock } from './SourcingMockProvider';
import { formatGhs, MOCK_WAREHOUSES, productById } from './sample';

/** The purchase orders as they would go out, one a seller. */
export function CartSheet({ onPlace, onClose }: { onPlace(): void; onClose(): void }) {
  // `lines` is the whole cart and decides between the empty state and the totals. `sellerGroups`
  // holds the same purchase split by seller, with the subtotals already worked out, so no sums are
  // made here.
  const { sellerGroups, cartTotalGhs, lines, warehouseId, setWarehouseId } = useSourcingMock();
  // With no lines, the order button is disabled and both the warehouse choice and the total are
  // left out. Inside a group its lines are renamed `own`, which keeps them apart from the cart's
  // `lines`. The chips act as a single choice, since one id is kept and a press replaces it.
  return (
    <Sheet
      visible
      scroll
      title="Purchase order"
      onClose={onClose}
      style={styles.sheet}
      footer={<SheetActions title="Place order" disabled={lines.length === 0} onPress={onPlace} onCancel={onClose} />}
    >
      {lines.length === 0 ? <EmptyState icon="cart-outline" title="Cart is empty" /> : null}
      <View style={styles.body}>
        {sellerGroups.map(({ sellerId, sellerName, lines: own, subtotal }) => (
          <View key={sellerId} style={styles.group}>
            <View style={styles.line}>
              <View style={styles.words}>
                <SectionHeading inCard level={3}>
                  {sellerName}
                </SectionHeading>
              </View>
              <Label>{formatGhs(subtotal)}</Label>
            </View>
            {own.map((line) => (
              <CartLine key={line.offerId} line={line} />
            ))}
          </View>
        ))}
        {lines.length > 0 ? (
          <>
            <View role="group" aria-label="Receiving warehouse" style={styles.group}>
              <Hint>Receiving warehouse</Hint>
              <View style={styles.chips}>
                {MOCK_WAREHOUSES.map(({ id, name }) => (
                  <FilterChip key={id} label={name} selected={id === warehouseId} onPress={() => setWarehouseId(id)} />
                ))}
              </View>
            </View>
            <View style={styles.line}>
              <Label style={styles.words}>Total</Label>
              <Label variant="lg" weight="bold">
                {formatGhs(cartTotalGhs)}
              </Label>
            </View>
          </>
        ) : null}
      </View>
    </Sheet>
  );
}

/**
 * Lines are addressed by offer and not by product, so the same product from two sellers stays two
 * lines with their own quantities.
 */
function CartLine({ line }: { line: SourcingCartLine }) {
  const { setQty, removeLine } = useSourcingMock();
  const { offerId, packLabel, moq, unitPriceGhs, qty } = line;
  // The product is looked up for its name alone; pack, minimum and price are read from the line.
  // The name also goes into the button labels, so that a screen reader can tell the buttons of one
  // line from those of another.
  const name = productById(line.productId)?.name ?? 'Item';
  // The minus button stops at the minimum order quantity. With a minimum of 6, a quantity of 7 can
  // go down to 6, where the button is disabled. Going below that means taking the line out with
  // the bin button. No upper limit is set here.
  return (
    <View style={styles.line}>
      <View style={styles.words}>
        <Label>{name}</Label>
        <Hint>{`${packLabel} · MOQ ${moq} · ${formatGhs(unitPriceGhs)} each`}</Hint>
      </View>
      <View style={styles.count}>
        <IconButton
          icon="remove"
          label={`One less ${name}`}
          disabled={qty <= moq}
          onPress={() => setQty(offerId, qty - 1)}
        />
        <Label>{qty}</Label>
        <IconButton icon="add" label={`One more ${name}`} onPress={() => setQty(offerId, qty + 1)} />
        <IconButton icon="trash-outline" label={`Remove ${name}`} tone="danger" onPress={() => removeLine(offerId)} />
      </View>
    </View>
  );
}

/**
 * `words` wants 160 and may grow or shrink, and the line wraps, so on a narrow sheet the counter
 * drops below the name. Its automatic left margin keeps it at the right edge there too.
 */
const styles = StyleSheet.create({
  sheet: { maxWidth: 560 },
  body: { gap: 20 },
  group: { gap: 8 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 160 },
  count: { flexDirection: 'row', alignItems: 'center', marginLeft: 'auto' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
