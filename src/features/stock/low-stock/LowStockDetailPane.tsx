import { router } from 'expo-router';
import { ScrollView, StyleSheet, View } from 'react-native';
import { usePermission } from '@/components/access/use-permission';
import { Text } from '@/components/base/Text';
import { CrmStatStrip } from '@/components/crm';
import { Button, StatusBadge } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import { canChangeProducts } from '@/lib/catalog/product-permissions';
import { countPath } from '@/lib/stock/inventory-paths';
import { actorStockCtaPath, actorStockCtaPresentation, resolveActorStockCta } from '@/lib/stock/stock-cta';
import { inLooseUnits, statusLabel, unitsWord } from '@/lib/stock/workspace';
import { countRefusal } from '@/services/stock/count';
import { useStockloom, useStockloomStyles } from '../workspace';
import {
  type LowStockRow,
  lowStockOnHandLabel,
  lowStockReplenishHint,
  lowStockStatusBadgeTone,
} from './low-stock-rows';

export function LowStockDetailPane({ row, stacked }: { row: LowStockRow; stacked: boolean }) {
  const shared = useStockloomStyles();
  const { product, place } = row;
  const figures = [
    {
      key: 'on-hand',
      label: 'On hand',
      value: lowStockOnHandLabel(inLooseUnits(product, row.qty), unitsWord(product)),
    },
    { key: 'reorder', label: 'Reorder at', value: String(inLooseUnits(product, product.reorderFloor)) },
  ];
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[styles.body, { paddingBottom: useTabBarSafePadding(16) }]}
    >
      <View style={shared.card}>
        <View style={shared.row}>
          <View style={shared.fill}>
            <Text role="heading" aria-level={2} style={shared.heading}>
              {product.name}
            </Text>
            <Text style={shared.meta}>{[product.sku, place.name].filter(Boolean).join(' · ')}</Text>
          </View>
          <StatusBadge label={statusLabel(row.status)} tone={lowStockStatusBadgeTone(row.status)} />
        </View>
        <CrmStatStrip items={figures} />
        <Text style={shared.meta}>{lowStockReplenishHint(row)}</Text>
        <NextSteps row={row} stacked={stacked} />
      </View>
    </ScrollView>
  );
}

function NextSteps({ row: { product, place, needsOpening }, stacked }: { row: LowStockRow; stacked: boolean }) {
  const { can } = usePermission();
  const canAdjust = can('inventory', 'adjust');
  const { locations } = useStockloom();
  const isFloor = place.locationType === 'floor';
  const canTransfer = locations.length > 1 && (can('inventory', 'transfer') || can('warehouse', 'transfer_out'));
  const call = needsOpening
    ? resolveActorStockCta('opening', { canAdjust, canTransfer })
    : resolveActorStockCta('transfer', { canAdjust: canAdjust || canChangeProducts(can), canTransfer });
  // The adjust screen changes the Floor only.
  const step = call === 'adjust' && !isFloor ? null : call;
  const mayCount = (canAdjust || can('inventory', 'count')) && !countRefusal(can, place);
  return (
    <View style={[styles.steps, !stacked && styles.sideBySide]}>
      {step ? (
        <Button
          title={actorStockCtaPresentation(step).label}
          accessibilityLabel={step === 'opening' ? `Opening stock for ${product.name}` : undefined}
          fullWidth={stacked}
          onPress={() => router.push(actorStockCtaPath(step, product.id, { toPlaceId: place.id }))}
        />
      ) : null}
      {mayCount ? (
        <Button
          title="Physical Count"
          accessibilityLabel={`Physical Count for ${product.name}`}
          variant="outline"
          fullWidth={stacked}
          onPress={() => router.push(countPath(place.id, product.id))}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  body: { width: '100%', maxWidth: 760, alignSelf: 'center', padding: 16 },
  steps: { gap: 8 },
  sideBySide: { flexDirection: 'row', flexWrap: 'wrap' },
});
