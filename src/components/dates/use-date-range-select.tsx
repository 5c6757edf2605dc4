import { useState } from 'react';
import { View } from 'react-native';
import { INTERVAL_SELECT_STANDARD_IDS, intervalSelectOptions } from '@/lib/dates/interval-select';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { parseInputDate } from '@/lib/orders/delivery-metadata';
import { customRangeId, customRangeOf, type DayRange, dateRangeLabel } from '@/lib/reports/date-range-id';
import { CustomDateRangeModal } from './CustomDateRangeModal';
import { IntervalSelect } from './IntervalSelect';

const NO_RANGE = 'Choose a valid start and end date.';

interface DateRangeSelect {
  rangeId: string;
  onSelect?: (rangeId: string) => void;
  timezone?: string | null;
  choices?: readonly string[];
  refusals?: { unreadable: string; reversed: string };
  onOpenDialog?: () => void;
}

/** The select of a period, and its dialog for days of one's own. They are drawn apart: the dialog may outlast the select. */
export function useDateRangeSelect(options: DateRangeSelect) {
  const { rangeId, onSelect, timezone, choices = INTERVAL_SELECT_STANDARD_IDS, refusals, onOpenDialog } = options;
  const [draft, setDraft] = useState<DayRange | null>(null);
  const [error, setError] = useState<string | null>(null);
  const custom = customRangeOf(rangeId);
  const choose = (id: string) => {
    if (id !== 'custom') return onSelect?.(id);
    // Asked at the tap, and drawn only in the fields that it fills.
    const today = businessDateInTimezone(new Date(), timezone);
    setError(null);
    onOpenDialog?.();
    setDraft(custom ?? { start: today, end: today });
  };
  const apply = (days: DayRange) => {
    const [start, end] = [parseInputDate(days.start), parseInputDate(days.end)];
    if (!start || !end) return setError(refusals?.unreadable ?? NO_RANGE);
    if (start > end) return setError(refusals?.reversed ?? NO_RANGE);
    onSelect?.(customRangeId({ start: days.start.trim(), end: days.end.trim() }));
    setDraft(null);
  };
  return {
    choose,
    select: (
      // In a box of its own it stands level with the filters beside it.
      <View>
        <IntervalSelect
          selectedId={custom ? 'custom' : rangeId}
          options={intervalSelectOptions(choices)}
          displayLabel={dateRangeLabel(rangeId)}
          onSelect={choose}
        />
      </View>
    ),
    dialog: draft ? (
      <CustomDateRangeModal
        visible
        startYmd={draft.start}
        endYmd={draft.end}
        onChangeStart={(start) => setDraft({ ...draft, start })}
        onChangeEnd={(end) => setDraft({ ...draft, end })}
        error={error}
        onClearError={() => setError(null)}
        onCancel={() => setDraft(null)}
        onApply={() => apply(draft)}
      />
    ) : null,
  };
}
