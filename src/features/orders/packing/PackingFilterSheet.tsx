/*
 * Draws the filter sheet of the packing station. Status and institution choices go straight to the
 * queue's `setFilters`, so they change what is read, while the progress choice goes back through
 * `onProgress` to the screen that holds it. Each chip applies on press and leaves the sheet open;
 * there is no confirm step.
 */
import { FilterChip, FilterGroup, FiltersSheet } from '@/components/kit';
import { toggled } from '@/lib/orders/report/filters';
import { ORDER_REPORT_STATUS_OPTIONS } from '@/lib/orders/report/row';
import type { PackingQueue } from './use-packing-queue';

/**
 * Picks from ORDER_REPORT_STATUS_OPTIONS, which gives the labels and the order of the chips; a key
 * that is absent there gets no chip.
 */
const STATUS_KEYS = ['new', 'processing', 'packing', 'packed', 'out_for_delivery'];

const PROGRESS_CHIPS = [
  { key: 'all', label: 'All' },
  { key: 'inProgress', label: 'In progress' },
  { key: 'ready', label: 'Ready' },
] as const;

export type ProgressFilter = (typeof PROGRESS_CHIPS)[number]['key'];

interface FilterSheetProps {
  queue: PackingQueue;
  progress: ProgressFilter;
  onProgress(progress: ProgressFilter): void;
  onClose(): void;
}

export function PackingFilterSheet({ queue, progress, onProgress, onClose }: FilterSheetProps) {
  const { filters, setFilters } = queue;
  const { institutionName, statuses } = filters;
  // With an institution chosen only that name is offered, so moving to another goes through "All
  // institutions" first.
  const institutions = institutionName ? [institutionName] : (queue.reading.data?.institutions ?? []);
  return (
    <FiltersSheet onClose={onClose}>
      <FilterGroup title="Progress">
        {PROGRESS_CHIPS.map(({ key, label }) => (
          <FilterChip key={key} label={label} selected={key === progress} onPress={() => onProgress(key)} />
        ))}
      </FilterGroup>
      <FilterGroup title="Status">
        {ORDER_REPORT_STATUS_OPTIONS.filter(({ key }) => STATUS_KEYS.includes(key)).map(({ key, label }) => (
          <FilterChip
            key={key}
            label={label}
            selected={statuses.includes(key)}
            onPress={() => setFilters({ statuses: toggled(statuses, key) })}
          />
        ))}
      </FilterGroup>
      <FilterGroup title="Institution">
        {[null, ...institutions].map((name) => (
          <FilterChip
            key={name}
            label={name ?? 'All institutions'}
            selected={name === institutionName}
            onPress={() => setFilters({ institutionName: name })}
          />
        ))}
      </FilterGroup>
    </FiltersSheet>
  );
}
