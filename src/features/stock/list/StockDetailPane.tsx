import { router } from 'expo-router';
import { ScrollView, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { CrmStatStrip } from '@/components/crm/CrmStatStrip';
import { type CrmStatItem, crmMoneyDisplay } from '@/components/crm/stat-items';
import { Button } from '@/components/kit';
import { RowText } from '@/components/kit/LongList';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { PATTERN_B, useMasterDetailSplit } from '@/components/split';
import {
  COUNT_ROUTE,
  countPath,
  forProduct,
  inventoryTransferPath,
  MOVEMENTS_ROUTE,
  stockPlacePath,
} from '@/lib/stock/inventory-paths';
import { stockHeadline } from '@/lib/stock/workspace';
import { StockBreakdownPanel } from './StockBreakdownPanel';
import { STOCK_ALERTS, type StockListRow } from './stock-rows';

export function StockDetailPane({ row }: { row: StockListRow }) {
  const { product, byPlace, total } = row;
  const { can } = usePermission();
  const canViewCosts = useCanViewCosts();
  const { currencyCode } = useOutletMoney();
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const paddingBottom = useTabBarSafePadding(16, { includeTabBar: isSplit });
  const alert = STOCK_ALERTS[row.status];
  const onlyPlace = byPlace.length === 1 ? byPlace[0]?.place : undefined;
  const goTo = (href: string) => () => router.push(href);

  const facts: CrmStatItem[] = [
    { key: 'sku', label: 'SKU', value: product.sku || '—', flex: 1.5 },
    { key: 'onHand', label: 'On hand', value: stockHeadline(product, total), flex: 2.25 },
  ];
  if (canViewCosts)
    facts.push({
      key: 'value',
      label: 'Value',
      ...crmMoneyDisplay(row.valueCents, currencyCode),
      emphasize: true,
      flex: 2.25,
    });
  const step = isSplit ? styles.grows : undefined;
  return (
    <View style={styles.pane}>
      <ScrollView tabIndex={0} contentContainerStyle={styles.body}>
        <View style={styles.line}>
          <View style={styles.grows}>
            <RowText role="heading" aria-level={2} variant="lg" weight="bold" numberOfLines={3}>
              {product.name}
            </RowText>
            <RowText tone="neutral">{product.sku}</RowText>
          </View>
          {alert ? (
            <RowText variant="md" weight="semiBold" tone={alert.tone}>
              {alert.label}
            </RowText>
          ) : null}
        </View>
        <CrmStatStrip items={facts} />
        {onlyPlace ? (
          <Button variant="ghost" title={`Open ${onlyPlace.name}`} onPress={goTo(stockPlacePath(onlyPlace.id))} />
        ) : null}
        <StockBreakdownPanel row={row} stackPhone={!isSplit} />
      </ScrollView>
      <View style={[styles.steps, isSplit && styles.line, { paddingBottom }]}>
        {can('inventory', 'count') ? (
          <Button
            variant="secondary"
            title="Count"
            style={step}
            onPress={goTo(onlyPlace ? countPath(onlyPlace.id, product.id) : forProduct(COUNT_ROUTE, product.id))}
          />
        ) : null}
        {can('inventory', 'transfer') || can('warehouse', 'transfer_out') ? (
          <Button
            title="Transfer"
            style={step}
            onPress={goTo(inventoryTransferPath(product.id, { fromPlaceId: onlyPlace?.id }))}
          />
        ) : null}
        <Button
          variant="outline"
          title="Movements"
          style={step}
          onPress={goTo(forProduct(MOVEMENTS_ROUTE, product.id))}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  pane: { flex: 1, width: '100%', maxWidth: 760, alignSelf: 'center' },
  body: { gap: 12, padding: 16 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  grows: { flex: 1, minWidth: 0 },
  steps: { gap: 8, paddingHorizontal: 16, paddingTop: 8 },
});
