import { useState } from 'react';
import { useDateRangeSelect } from '@/components/dates/use-date-range-select';
import { useStoreTimezone } from '@/components/dates/use-store-timezone';
import { dateFromCalendarYmd } from '@/lib/dates/calendar-date';
import { createStoreDatePresetRange, toStoreFilterInstants } from '@/lib/dates/date-range';
import type { PayoutRange } from '@/lib/payouts/ledger';
import { customRangeOf, dateRangeLabel } from '@/lib/reports/date-range-id';

const REFUSALS = { unreadable: 'Enter both dates.', reversed: 'Start must be on or before the end.' };

/** The outlet's days as instants, both ends included. */
function rangeOf(rangeId: string, timezone: string): PayoutRange {
  const days = customRangeOf(rangeId);
  const { startDate, endDate } = days
    ? { startDate: dateFromCalendarYmd(days.start), endDate: dateFromCalendarYmd(days.end) }
    : createStoreDatePresetRange(rangeId, timezone);
  const instants = toStoreFilterInstants(startDate, endDate, timezone);
  return { start: instants.startDate?.toISOString() ?? null, end: instants.endDate?.toISOString() ?? null };
}

export function usePayoutPeriod(storeId: string | undefined) {
  const timezone = useStoreTimezone(storeId);
  const [rangeId, setRangeId] = useState('thisMonth');
  const { select, dialog } = useDateRangeSelect({ rangeId, onSelect: setRangeId, timezone, refusals: REFUSALS });
  return { select, dialog, timezone, label: dateRangeLabel(rangeId), range: rangeOf(rangeId, timezone) };
}
