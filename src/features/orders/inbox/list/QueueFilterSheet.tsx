import { StyleSheet, View } from 'react-native';
import { Button, FilterChip, Sheet } from '@/components/kit';
import { OrderText } from '@/components/orders/OrderText';
import { SALE_ORIGIN_ICONS } from '@/components/sales/SaleOriginBadge';
import { DEFAULT_QUEUE_FILTERS, INSTITUTION_FILTER } from '@/lib/orders/queue/filters';
import { SALE_ORIGIN_FILTER_GROUP_LABEL, SALE_ORIGIN_FILTERS, saleOriginFilterLabel } from '@/lib/sales/sale-origin';
import type { OrderQueue } from '../use-order-queue';

const WHOSE = { all: 'All', mine: 'Mine', unassigned: 'Unassigned', cancelled: 'Cancelled' };
const PAYMENTS = { all: 'All', pending: 'Money not in yet', completed: 'Money received' };

export function QueueFilterSheet({
  queue: { filters, setFilters, loaded },
  onClose,
}: {
  queue: OrderQueue;
  onClose(): void;
}) {
  const institutions = new Set(loaded.flatMap(({ institutionName }) => institutionName ?? []));
  const chips = (key: 'active' | 'payment', options: [value: string, label: string][]) =>
    options.map(([value, label]) => (
      <FilterChip
        key={value}
        label={label}
        selected={filters[key] === value}
        onPress={() => setFilters({ ...filters, [key]: value })}
      />
    ));
  const origins = SALE_ORIGIN_FILTERS.map((origin) => (
    <FilterChip
      key={origin}
      label={saleOriginFilterLabel(origin)}
      accessibilityLabel={`${saleOriginFilterLabel(origin)} tickets`}
      iconName={origin === 'all' ? undefined : SALE_ORIGIN_ICONS[origin]}
      selected={filters.origin === origin}
      onPress={() => setFilters({ ...filters, origin })}
    />
  ));
  const groups = {
    Orders: chips('active', Object.entries(WHOSE)),
    Payment: chips('payment', Object.entries(PAYMENTS)),
    Institution: chips(
      'payment',
      [...institutions].map((name) => [INSTITUTION_FILTER + name, name]),
    ),
    [SALE_ORIGIN_FILTER_GROUP_LABEL]: origins,
  };
  return (
    <Sheet visible scroll title="Filters" onClose={onClose}>
      <View style={styles.groups}>
        {Object.entries(groups)
          .filter(([, choices]) => choices.length > 0)
          .map(([title, choices]) => (
            <View key={title} role="group" accessibilityLabel={`${title} filter`} style={styles.group}>
              <OrderText as="label">{title}</OrderText>
              <View style={styles.row}>{choices}</View>
            </View>
          ))}
        <View style={styles.row}>
          <Button
            title="Reset"
            variant="secondary"
            onPress={() => setFilters({ ...DEFAULT_QUEUE_FILTERS, hideSettled: filters.hideSettled })}
          />
          <Button title="Done" onPress={onClose} style={styles.grow} />
        </View>
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({
  groups: { gap: 16 },
  group: { gap: 8 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  grow: { flex: 1 },
});
