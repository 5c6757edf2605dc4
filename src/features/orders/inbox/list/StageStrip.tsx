import type { ReactNode } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { FilterChip } from '@/components/kit';
import { STAGE_ORDER } from '@/lib/orders/fulfillment-stages';
import { countAtStage } from '@/lib/orders/queue/filters';
import { FULFILLMENT_VISUALS, fulfillmentStatusLabel, resolveFulfillmentVisualKey } from '@/lib/orders/status-marks';
import type { OrderQueue } from '../use-order-queue';

interface StageStripProps {
  queue: OrderQueue;
  /** Further chips, on a phone, where a row of their own would push the orders down. */
  children?: ReactNode;
}

/** How many of the listed orders stand at each stage. A press lists only those, a second one all again. */
export function StageStrip({ queue: { visible, reading, filters, setFilters }, children }: StageStripProps) {
  const isAtOneStage = !['all', 'mine', 'unassigned'].includes(filters.active);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      horizontal
      showsHorizontalScrollIndicator={false}
      style={styles.strip}
      contentContainerStyle={styles.chips}
    >
      {children}
      {STAGE_ORDER.map((stage) => {
        const isChosen = filters.active === stage;
        // A 0 would be untrue where nothing has been read: at first, and at the other stages beside a chosen one.
        const isRead = reading.data && (isChosen || !isAtOneStage);
        const count = isRead ? ` ${countAtStage(visible, stage)}` : '';
        return (
          <FilterChip
            key={stage}
            label={fulfillmentStatusLabel(stage) + count}
            iconName={FULFILLMENT_VISUALS[resolveFulfillmentVisualKey(stage)].icon}
            selected={isChosen}
            onPress={() => setFilters({ ...filters, active: isChosen ? 'all' : stage })}
          />
        );
      })}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0, flexShrink: 0, margin: -4 },
  chips: { gap: 8, padding: 4 },
});
