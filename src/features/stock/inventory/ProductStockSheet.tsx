/*
 * Shows the on-hand quantity of one product at the place in view, with buttons for what can be
 * done next. Adjusting and transferring appear only with the grid's right for each; the movements
 * and the product page are offered regardless. The buttons share one builder, so they all close
 * the sheet first.
 */
import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { Button, Sheet } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { productDetailHref } from '@/lib/catalog/product-routes';
import { transferEndsOf } from '@/lib/stock/grid/scope';
import { forProduct, inventoryTransferPath, MOVEMENTS_ROUTE } from '@/lib/stock/inventory-paths';
import type { LabelledRow } from './use-grid-rows';
import type { InventoryGrid } from './use-inventory-grid';

/** What a press on a row opens: the quantity, and what can be done about it. */
export function ProductStockSheet({ row, grid, onClose }: { row: LabelledRow; grid: InventoryGrid; onClose(): void }) {
  const step = (title: string, act: () => void, variant: 'primary' | 'secondary' = 'secondary') => {
    // Closes before acting, so that the sheet does not stay open over the page or form that the
    // action leads to.
    const onPress = () => {
      onClose();
      act();
    };
    return <Button {...{ title, variant, onPress }} />;
  };
  // In a warehouse scope the button reads "Adjust stock". In any other scope, that of all
  // locations included, it names the Floor, so that it is clear which stock will change. It is
  // also the one primary button; the rest take the secondary default.
  return (
    <Sheet visible scroll title={row.name} onClose={onClose}>
      <View style={styles.stack}>
        <View style={styles.figure}>
          <RowText tone="neutral">{`On hand · ${grid.placeLabel}`}</RowText>
          <RowText variant="xl" weight="bold" numberOfLines={2}>
            {row.onHandLabel}
          </RowText>
        </View>
        {grid.canAdjust
          ? step(
              grid.scope.kind === 'warehouse' ? 'Adjust stock' : 'Adjust Floor stock',
              () => grid.adjust(row.id),
              'primary',
            )
          : null}
        {grid.canTransfer
          ? step('Transfer', () => router.push(inventoryTransferPath(row.id, transferEndsOf(grid.scope))))
          : null}
        {step('Movements', () => router.push(forProduct(MOVEMENTS_ROUTE, row.id)))}
        {step('Open product', () => router.push(productDetailHref(row.id)))}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  stack: { gap: 8 },
  figure: { marginBottom: 8 },
});
