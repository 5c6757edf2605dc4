/*
 * Builds a report's date controls as ready elements and leaves it to the screen where to put them.
 * useFrameDates settles the range in force, then makes preset chips, a select and a section for
 * the filters dock from it. A press calls the report's onDateRangeSelect, and the new id comes
 * back through the props. The badge and the reset both compare with the same default.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { IntervalSelect } from '@/components/dates/IntervalSelect';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { FilterChip } from '@/components/kit';
import {
  INTERVAL_SELECT_QUICK_IDS,
  type IntervalOption,
  intervalSelectLabel,
  intervalSelectOptions,
} from '@/lib/dates/interval-select';
import { customRangeOf, dateRangeLabel } from '@/lib/reports/date-range-id';
import { REPORT_FRAME_HIT_TARGET } from './layout';
import type { DateProps } from './props';

/**
 * The order counts: the first preset is the default range when the report names none.
 */
export const REPORT_FRAME_DATE_PRESETS: readonly IntervalOption[] = [
  { id: 'today', label: 'Today' },
  { id: 'thisWeek', label: 'This Week' },
  { id: 'thisMonth', label: 'This Month' },
  { id: 'lastMonth', label: 'Last Month' },
];

/**
 * Further presets do no harm, but a single missing quick id makes this false, and the head then
 * gets no select.
 */
export const hasQuickDatePresets = (presets: readonly IntervalOption[]) =>
  INTERVAL_SELECT_QUICK_IDS.every((quick) => presets.some(({ id }) => id === quick));

/**
 * A range not chosen yet counts as the default, so it gives 0.
 */
export const dateFilterBadgeCount = (rangeId: string | undefined, defaultId: string) =>
  rangeId && rangeId !== defaultId ? 1 : 0;

export function QuickDateRangeChips({ selectedId, onSelect }: { selectedId: string; onSelect(id: string): void }) {
  return (
    <IntervalSelect
      selectedId={selectedId}
      options={intervalSelectOptions(INTERVAL_SELECT_QUICK_IDS)}
      displayLabel={dateRangeLabel(selectedId)}
      onSelect={onSelect}
    />
  );
}

/**
 * What the screen gets to place. Parts that don't apply are null, so they can be rendered without
 * a check.
 */
export interface FrameDates {
  /** For the head of the screen; none where the presets are of the report's own kind. */
  select: ReactNode;
  chips: ReactNode;
  /** For the dock: the control, and what it stands on. */
  section: { control: ReactNode; value: string } | null;
  dialog: ReactNode;
  badgeCount: number;
  /**
   * Absent while the default range is in force, and where the range can't be changed.
   */
  reset?: () => void;
}

/** The frame's date controls. The chosen range itself lives with the report. */
export function useFrameDates(props: DateProps, onOpenDialog: () => void): FrameDates {
  const {
    dateRangeId,
    datePresets = REPORT_FRAME_DATE_PRESETS,
    onDateRangeSelect: onSelect,
    standardDateFilter,
    timezone,
  } = props;
  // A report may pass an empty list of presets, hence the last fallback.
  const defaultId = props.defaultDateRangeId ?? datePresets[0]?.id ?? 'today';
  const rangeId = dateRangeId ?? defaultId;
  // Called even for a report that doesn't use the standard filter, and before the early return,
  // because hooks must run in the same order on each render.
  const standard = useDateRangeSelect({ rangeId, onSelect, timezone, onOpenDialog });
  const badgeCount = dateFilterBadgeCount(dateRangeId, defaultId);
  // Without a handler no control could do anything. The badge still tells of a range other than
  // the default.
  if (!onSelect) return { select: null, chips: null, section: null, dialog: null, badgeCount };

  const chips = (
    <View style={styles.chips}>
      {datePresets.map(({ id, label }) => (
        <FilterChip
          key={id}
          label={label}
          accessibilityLabel={`Date range ${label}`}
          selected={id === rangeId}
          onPress={() => onSelect(id)}
          style={styles.chip}
        />
      ))}
    </View>
  );
  // The standard select has its dialog for a custom range; the other one offers only the quick
  // ranges.
  const select = standardDateFilter ? (
    standard.select
  ) : (
    <QuickDateRangeChips selectedId={rangeId} onSelect={onSelect} />
  );
  // The section's value names the range in words. With preset chips, an id that matches no preset
  // reads "Custom". The head's select is dropped when the presets lack a quick id, but the dock
  // keeps its control.
  return {
    select: hasQuickDatePresets(datePresets) ? select : null,
    chips,
    section: standardDateFilter
      ? { control: select, value: intervalSelectLabel(customRangeOf(rangeId) ? 'custom' : rangeId, []) }
      : { control: chips, value: datePresets.find(({ id }) => id === rangeId)?.label ?? 'Custom' },
    dialog: standard.dialog,
    badgeCount,
    reset: rangeId === defaultId ? undefined : () => onSelect(defaultId),
  };
}

const styles = StyleSheet.create({
  chips: { flexDirection: 'row', flexWrap: 'wrap', flexShrink: 1, gap: 8 },
  chip: { flexGrow: 1, minWidth: 108, minHeight: REPORT_FRAME_HIT_TARGET },
});
