import { router } from 'expo-router';
import { StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { useCanViewCosts } from '@/components/catalog/use-product-permissions';
import { CrmStatStrip } from '@/components/crm/CrmStatStrip';
import { type CrmStatItem, crmMoneyDisplay } from '@/components/crm/stat-items';
import { Button } from '@/components/kit';
import { FootRow } from '@/components/kit/FootRow';
import { RowText } from '@/components/kit/LongList';
import { useOutletMoney } from '@/components/payments/use-outlet-money';
import { DetailCard, PATTERN_B, useMasterDetailSplit } from '@/components/split';
import { canChangeProducts } from '@/lib/catalog/product-permissions';
import {
  COUNT_ROUTE,
  countPath,
  forProduct,
  inventoryTransferPath,
  MOVEMENTS_ROUTE,
  stockPlacePath,
} from '@/lib/stock/inventory-paths';
import { actorStockCtaPath, actorStockCtaPresentation } from '@/lib/stock/stock-cta';
import { type StockBalances, type StockloomPlace, type StockloomProduct, stockHeadline } from '@/lib/stock/workspace';
import { countRefusal } from '@/services/stock/count';
import { useStockloom } from '../workspace';
import { StockBreakdownPanel } from './StockBreakdownPanel';
import { STOCK_ALERTS, stockListRow } from './stock-rows';

interface StockDetailPaneProps {
  product: StockloomProduct;
  visiblePlaces: readonly StockloomPlace[];
  balances: StockBalances;
}

export function StockDetailPane({ product, visiblePlaces, balances }: StockDetailPaneProps) {
  const { can } = usePermission();
  const { locations } = useStockloom();
  const canViewCosts = useCanViewCosts();
  const { currencyCode } = useOutletMoney();
  const isSplit = useMasterDetailSplit(PATTERN_B.splitMinWidth);
  const row = stockListRow(product, visiblePlaces, balances);
  const { byPlace, total } = row;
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
  const steps = (
    <FootRow>
      {(can('inventory', 'count') || can('inventory', 'adjust')) && !(onlyPlace && countRefusal(can, onlyPlace)) ? (
        <Button
          variant="secondary"
          title="Count"
          onPress={goTo(onlyPlace ? countPath(onlyPlace.id, product.id) : forProduct(COUNT_ROUTE, product.id))}
        />
      ) : null}
      {locations.length > 1 && (can('inventory', 'transfer') || can('warehouse', 'transfer_out')) ? (
        <Button title="Transfer" onPress={goTo(inventoryTransferPath(product.id, { fromPlaceId: onlyPlace?.id }))} />
      ) : null}
      {locations.length === 1 && (can('inventory', 'adjust') || canChangeProducts(can)) ? (
        <Button
          title={actorStockCtaPresentation('adjust').label}
          onPress={goTo(actorStockCtaPath('adjust', product.id))}
        />
      ) : null}
      <Button variant="outline" title="Movements" onPress={goTo(forProduct(MOVEMENTS_ROUTE, product.id))} />
    </FootRow>
  );
  return (
    <DetailCard key={product.id} footer={steps}>
      <View style={styles.body}>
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
      </View>
    </DetailCard>
  );
}

const styles = StyleSheet.create({
  body: { gap: 12 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  grows: { flex: 1, minWidth: 0 },
});
