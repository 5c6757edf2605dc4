import { useState } from 'react';
import { CustomDateRangeModal } from '@/components/dates/CustomDateRangeModal';
import { IntervalSelect } from '@/components/dates/IntervalSelect';
import { intervalSelectLabel, intervalSelectOptions } from '@/lib/dates/interval-select';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { parseInputDate } from '@/lib/orders/delivery-metadata';
import type { OrderReport, Period } from './use-order-report';

const OPTIONS = intervalSelectOptions(['all', 'today', 'thisWeek', 'thisMonth', 'lastMonth', 'custom']);

export const periodLabel = ({ id, days }: Period): string =>
  days ? `${days.start} – ${days.end}` : intervalSelectLabel(id, OPTIONS);

export function PeriodSelect({ report: { period, setPeriod, timezone } }: { report: OrderReport }) {
  const [draft, setDraft] = useState<Period['days']>();
  const [error, setError] = useState<string | null>(null);
  const choose = (id: string) => {
    if (id !== 'custom') return setPeriod({ id });
    const today = businessDateInTimezone(new Date(), timezone);
    setError(null);
    setDraft(period.days ?? { start: today, end: today });
  };
  const apply = (days: NonNullable<Period['days']>) => {
    const [start, end] = [parseInputDate(days.start), parseInputDate(days.end)];
    if (!start || !end) return setError('Enter both dates in YYYY-MM-DD format.');
    if (start > end) return setError('Start date must be before end date.');
    setPeriod({ id: 'custom', days });
    setDraft(undefined);
  };
  return (
    <>
      <IntervalSelect selectedId={period.id} options={OPTIONS} displayLabel={periodLabel(period)} onSelect={choose} />
      {draft ? (
        <CustomDateRangeModal
          visible
          startYmd={draft.start}
          endYmd={draft.end}
          onChangeStart={(start) => setDraft({ ...draft, start })}
          onChangeEnd={(end) => setDraft({ ...draft, end })}
          error={error}
          onClearError={() => setError(null)}
          onCancel={() => setDraft(undefined)}
          onApply={() => apply(draft)}
        />
      ) : null}
    </>
  );
}
