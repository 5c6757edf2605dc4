import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { Button } from '@/components/kit';
import { RowText, type TextTone } from '@/components/kit/LongList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import type { WarehouseStockRow } from '@/services/stock/warehouse-stock';
import { useThemeColor } from '@/theme/theme-store';
import { FactCard } from './FactCard';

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
  stockBaseLabel?: string | null;
  thresholdLabel: string;
  thresholdBaseLabel?: string | null;
  onDismiss?(): void;
  /** Left out for somebody who may not adjust. */
  onAdjust?(): void;
  onUnits?(): void;
}

export function StockDetailPane({ product, onDismiss, onAdjust, onUnits, ...labels }: StockDetailPaneProps) {
  const colors = useThemeColor();
  const { money } = useOutletMoney();
  const canViewCosts = useCanViewCosts();
  const paddingBottom = useTabBarSafePadding(16);
  const status = warehouseStockStatus(product);
  return (
    <ScrollView tabIndex={0} contentContainerStyle={[styles.pane, { paddingBottom }]}>
      <View style={styles.head}>
        <View style={styles.titles}>
          <RowText role="heading" aria-level={2} variant="lg" weight="bold" numberOfLines={3}>
            {product.name}
          </RowText>
          <RowText tone="neutral">{product.sku || 'No SKU'}</RowText>
        </View>
        {onDismiss ? (
          <Button
            variant="ghost"
            accessibilityLabel="Close"
            icon={<Icon name="close" size={20} color={colors.neutral} />}
            onPress={onDismiss}
          />
        ) : null}
      </View>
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
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 8 },
  titles: { flex: 1, minWidth: 0, gap: 4 },
});
