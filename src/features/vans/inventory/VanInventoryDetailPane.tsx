import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Icon } from '@/components/base/Icon';
import { Pressable } from '@/components/base/Pressable';
import { AppText } from '@/components/base/Text';
import { CrmListDivider, CrmStatStrip, crmCountStatItem } from '@/components/crm';
import { Loaded, useLocalData } from '@/components/data';
import { Card, EmptyState, StatusBadge } from '@/components/kit';
import { AvatarListRow } from '@/components/kit/AvatarListRow';
import { SectionHeading } from '@/components/kit/SectionHeading';
import { Note } from '@/components/payments/Note';
import {
  vanInventoryAssigneeLabel,
  vanInventoryRosterCard,
  vanStockCountsLabel,
  vanStockRowSubtitle,
} from '@/lib/field/van-inventory';
import type { VanInventoryRow } from '@/services/stock/vans';
import { listVanLines } from '@/services/stock/vans/van-stock';
import { TOUCH_TARGET } from '@/theme/interaction';
import { useThemeColor } from '@/theme/theme-store';
import { STATUS_TONE } from './van-look';

const STOCK_TABLES = ['inventory_balances', 'inventory_locations', 'products', 'product_uom_stacks'];

interface VanInventoryDetailPaneProps {
  storeId: string;
  row: VanInventoryRow;
  showBack: boolean;
  onBack(): void;
  actions: ReactNode;
}

/** One van, and what lies in it. */
export function VanInventoryDetailPane({ storeId, row, showBack, onBack, actions }: VanInventoryDetailPaneProps) {
  const colors = useThemeColor();
  const items = useLocalData(`van-items:${row.id}`, STOCK_TABLES, () => listVanLines(storeId, row.id));
  const card = vanInventoryRosterCard(row);
  const assignee = vanInventoryAssigneeLabel(row);
  return (
    <View style={styles.pane}>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        nestedScrollEnabled
        tabIndex={0}
        style={styles.fill}
        contentContainerStyle={styles.content}
      >
        {showBack ? (
          <Pressable role="button" accessibilityLabel="All vans" onPress={onBack} style={styles.back}>
            <Icon name="arrow-back" size={20} color={colors.primary} />
            <AppText weight="medium" style={{ color: colors.primary }}>
              All vans
            </AppText>
          </Pressable>
        ) : null}
        <View style={styles.head}>
          <View style={styles.fill}>
            <AppText variant="lg" weight="bold" numberOfLines={2} style={{ color: colors.neutralStrong }}>
              {card.title}
            </AppText>
            <Note>{[card.slug, assignee].filter(Boolean).join(' · ')}</Note>
          </View>
          <StatusBadge showDot label={card.status} tone={STATUS_TONE[card.statusKind]} />
        </View>
        <CrmStatStrip
          items={[
            crmCountStatItem('skus', 'SKUs', row.sku_count),
            crmCountStatItem('units', 'Units', row.unit_count),
            { key: 'rep', label: 'Sales Rep', value: assignee, muted: !row.assigned_user_id, flex: 2 },
          ]}
        />
        <Card padded={false}>
          <View style={styles.itemsHead}>
            <View style={styles.fill}>
              <SectionHeading inCard>Items</SectionHeading>
            </View>
            <Note>{vanStockCountsLabel(row.sku_count, row.unit_count)}</Note>
          </View>
          <Loaded from={items} what="the items">
            {(lines) => {
              const held = lines.filter((line) => line.quantity_base !== 0);
              if (held.length === 0) {
                return (
                  <EmptyState
                    icon="cube-outline"
                    title="Nothing in this van"
                    description="Transfer stock from the floor before the sales rep leaves."
                  />
                );
              }
              return held.map((line) => (
                <View key={line.product_id}>
                  <CrmListDivider />
                  <AvatarListRow
                    variant="inset"
                    title={line.product_name ?? 'Product'}
                    subtitle={vanStockRowSubtitle(line) ?? undefined}
                    avatarSeed={line.product_id}
                    avatarImageUrl={line.image_url ?? line.image_thumbnail_url ?? line.image_path}
                    trailingValue={line.heldLabel}
                  />
                </View>
              ));
            }}
          </Loaded>
        </Card>
      </ScrollView>
      <View style={[styles.actions, { borderColor: colors.surfaceBorder, backgroundColor: colors.surface }]}>
        {actions}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  pane: { flex: 1 },
  fill: { flex: 1, minWidth: 0 },
  content: { gap: 16, padding: 16 },
  back: { flexDirection: 'row', alignItems: 'center', gap: 8, minHeight: TOUCH_TARGET, alignSelf: 'flex-start' },
  head: { flexDirection: 'row', alignItems: 'flex-start', gap: 12 },
  itemsHead: { flexDirection: 'row', alignItems: 'center', gap: 12, padding: 16 },
  actions: { borderTopWidth: 1, padding: 12 },
});
