/*
 * Draws the sheet of queue filters as groups of chips. A press writes straight into the queue's
 * filters, spreading the current ones and replacing a single key, so there is nothing to confirm
 * and closing the sheet undoes nothing. The institutions on offer come from the loaded orders, not
 * from a fixed list.
 */
import { FilterChip, FilterGroup, FiltersSheet } from '@/components/kit';
import { SALE_ORIGIN_ICONS } from '@/components/sales/SaleOriginBadge';
import { DEFAULT_QUEUE_FILTERS, INSTITUTION_FILTER } from '@/lib/orders/queue/filters';
import { SALE_ORIGIN_FILTER_GROUP_LABEL, SALE_ORIGIN_FILTERS, saleOriginFilterLabel } from '@/lib/sales/sale-origin';
import type { OrderQueue } from '../use-order-queue';

/**
 * The keys are the values put into `filters.active`. StageStrip writes its stages into the same
 * key, so a choice here replaces a chosen stage.
 */
const WHOSE = { all: 'All', mine: 'Mine', unassigned: 'Unassigned', cancelled: 'Cancelled' };
const PAYMENTS = { all: 'All', pending: 'Money not in yet', completed: 'Money received' };

export function QueueFilterSheet({
  queue: { filters, setFilters, loaded },
  onClose,
}: {
  queue: OrderQueue;
  onClose(): void;
}) {
  // The set drops duplicates, and `flatMap` flattens the empty array of an order without an
  // institution to nothing: A, null, A leave one chip.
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
  // Institutions share the `payment` key with the payment chips, told apart by their prefix, so
  // choosing one drops the other. A group without chips is not drawn, as when no loaded order
  // names an institution.
  const groups = {
    Orders: chips('active', Object.entries(WHOSE)),
    Payment: chips('payment', Object.entries(PAYMENTS)),
    Institution: chips(
      'payment',
      [...institutions].map((name) => [INSTITUTION_FILTER + name, name]),
    ),
    [SALE_ORIGIN_FILTER_GROUP_LABEL]: origins,
  };
  // Reset spares `hideSettled`, which is not set in this sheet but by the switch above the list.
  return (
    <FiltersSheet
      onReset={() => setFilters({ ...DEFAULT_QUEUE_FILTERS, hideSettled: filters.hideSettled })}
      onClose={onClose}
    >
      {Object.entries(groups)
        .filter(([, choices]) => choices.length > 0)
        .map(([title, choices]) => (
          <FilterGroup key={title} title={title} label={`${title} filter`}>
            {choices}
          </FilterGroup>
        ))}
    </FiltersSheet>
  );
}
