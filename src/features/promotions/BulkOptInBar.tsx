import { StyleSheet, View } from 'react-native';
import { AppText } from '@/components/base/Text';
import { Button } from '@/components/kit';
import { useTabBarSafePadding } from '@/components/navigation/tab-bar-clearance';
import type { MarketplaceCampaign } from '@/lib/promotions/campaigns';
import { wholeNumberAtStart } from '@/lib/promotions/discount-entry';
import { useThemeColor } from '@/theme/theme-store';
import { DiscountStepper } from './DiscountStepper';
import type { CampaignProducts } from './use-campaign-products';

interface BulkOptInBarProps {
  campaign: MarketplaceCampaign;
  list: CampaignProducts;
  isOnline: boolean;
}

/** What can be done with all ticked products at once. */
export function BulkOptInBar({ campaign, list, isOnline }: BulkOptInBarProps) {
  const colors = useThemeColor();
  const paddingBottom = useTabBarSafePadding(12);
  const { selection, bulk } = list;
  const isOff = !isOnline || bulk.isRunning;
  if (selection.size === 0) return null;
  return (
    <View style={[styles.bar, { paddingBottom, borderColor: colors.surfaceBorder, backgroundColor: colors.surface }]}>
      <View style={styles.line}>
        <AppText weight="bold" style={[styles.fill, { color: colors.neutralStrong }]}>
          {`${selection.size} product${selection.size === 1 ? '' : 's'} selected`}
        </AppText>
        <Button title="Clear" variant="ghost" size="sm" onPress={list.clearSelection} />
      </View>
      <View style={styles.line}>
        <DiscountStepper
          label="Discount of all selected"
          value={wholeNumberAtStart(bulk.entry)}
          min={campaign.min_discount_percentage}
          max={campaign.max_discount_percentage}
          disabled={isOff}
          onChange={(discount) => bulk.setEntry(discount === null ? '' : String(discount))}
        />
        <Button title="Apply" variant="outline" size="sm" disabled={isOff || bulk.entry === ''} onPress={bulk.apply} />
        <Button title="Opt-in" size="sm" disabled={isOff} loading={bulk.isRunning} onPress={() => void bulk.optIn()} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { gap: 8, paddingHorizontal: 12, paddingTop: 8, borderTopWidth: 1 },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  fill: { flex: 1 },
});
