/*
 * Lays out the details of one stocked product: heading, facts and the buttons for what may be done
 * with it. The caller supplies finished quantity labels and the handlers, while the status is
 * worked out here by a function that list rows can share.
 */
import { ScrollView, StyleSheet } from 'react-native';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { Button } from '@/components/kit';
import type { TextTone } from '@/components/kit/LongList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { WarehouseStockRow } from '@/services/stock/warehouse-stock';
import { FactCard } from './FactCard';
import { PaneHead } from './PaneHead';

/**
 * The order of the checks matters, as zero would also pass the second one. With a threshold of 5,
 * a stock of 0 or below is out, 1 to 5 is low and 6 is high; with a threshold of 0, a stock of 1
 * is already high.
 */
export function warehouseStockStatus(product: Pick<WarehouseStockRow, 'stock_quantity' | 'low_stock_threshold'>): {
  label: string;
  tone: TextTone;
} {
  if (product.stock_quantity <= 0) return { label: 'Out of Stock', tone: 'danger' };
  if (product.stock_quantity <= product.low_stock_threshold) return { label: 'Low', tone: 'warningStrong' };
  return { label: 'High', tone: 'success' };
}

interface StockDetailPaneProps {
  product: WarehouseStockRow;
  /** In packs; the second line, in base units, only where it says more. */
  stockLabel: string;
  /**
   * When null or empty, FactCard draws no second line.
   */
  stockBaseLabel?: string | null;
  thresholdLabel: string;
  thresholdBaseLabel?: string | null;
  onDismiss?(): void;
  /** Left out for somebody who may not adjust. */
  onAdjust?(): void;
  /**
   * Left out where the units may not be changed; the button goes with it.
   */
  onUnits?(): void;
}

/**
 * The four label props are gathered into one object by the rest pattern.
 */
export function StockDetailPane({ product, onDismiss, onAdjust, onUnits, ...labels }: StockDetailPaneProps) {
  const { money } = useOutletMoney();
  const canViewCosts = useCanViewCosts();
  // Comes after the pane style in the style array, so it replaces the bottom part of that style's
  // padding.
  const paddingBottom = useTabBarSafePadding(16);
  const status = warehouseStockStatus(product);
  // The cost fact is spread in only for those who may view costs, so others don't even see its
  // label.
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      tabIndex={0}
      contentContainerStyle={[styles.pane, { paddingBottom }]}
    >
      <PaneHead title={product.name} subtitle={product.sku || 'No SKU'} onDismiss={onDismiss} />
      <FactCard
        facts={[
          { label: 'Status', value: status.label, tone: status.tone },
          { label: 'In stock', value: labels.stockLabel, more: labels.stockBaseLabel, isMain: true },
          { label: 'Low stock at', value: labels.thresholdLabel, more: labels.thresholdBaseLabel },
          { label: 'Category', value: product.category || 'General' },
          ...(canViewCosts ? [{ label: 'Unit cost', value: money(product.cost_cents ?? 0) }] : []),
        ]}
      />
      {onAdjust ? <Button title="Adjust stock" fullWidth size="lg" onPress={onAdjust} /> : null}
      {onUnits ? <Button title="Units" variant="outline" fullWidth onPress={onUnits} /> : null}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  pane: { gap: 16, width: '100%', maxWidth: 760, alignSelf: 'center', padding: 16 },
});
