import { intervalSelectLabel } from '@/lib/dates/interval-select';

/** Business dates, both included. A report's period is a preset's id, or these as "custom:<start>:<end>". */
export interface DayRange {
  start: string;
  end: string;
}

export const customRangeId = ({ start, end }: DayRange) => `custom:${start}:${end}`;

export function customRangeOf(rangeId: string): DayRange | null {
  const [kind, start, end] = rangeId.split(':');
  return kind === 'custom' && start && end ? { start, end } : null;
}

export function dateRangeLabel(rangeId: string): string {
  const days = customRangeOf(rangeId);
  return days ? `${days.start} – ${days.end}` : intervalSelectLabel(rangeId, []);
}

/** As the loaders of money take it. */
export function periodOf(rangeId: string) {
  const days = customRangeOf(rangeId);
  return { preset: days ? 'custom' : rangeId, customStart: days?.start ?? '', customEnd: days?.end ?? '' };
}
