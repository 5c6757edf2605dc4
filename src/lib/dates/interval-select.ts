/** The periods that reports and lists offer. */
export const INTERVAL_SELECT_LABELS = {
  all: 'All time',
  today: 'Today',
  yesterday: 'Yesterday',
  thisWeek: 'This week',
  lastWeek: 'Last Week',
  thisMonth: 'This month',
  lastMonth: 'Last month',
  last30Days: 'Last 30 days',
  thisYear: 'This year',
  custom: 'Custom range',
} as const;

/**
 * Leaves out "yesterday" and "lastWeek", which have labels all the same.
 */
export const INTERVAL_SELECT_STANDARD_IDS = [
  'all',
  'today',
  'thisWeek',
  'thisMonth',
  'lastMonth',
  'last30Days',
  'thisYear',
  'custom',
] as const;
export const INTERVAL_SELECT_QUICK_IDS = ['today', 'thisWeek', 'thisMonth', 'lastMonth'] as const;

export interface IntervalOption {
  id: string;
  label: string;
}

/**
 * Keyed by plain strings, so that an id outside the table can be looked up and yields undefined.
 */
const LABELS = new Map<string, string>(Object.entries(INTERVAL_SELECT_LABELS));

export function intervalSelectOptions(ids: readonly string[]): IntervalOption[] {
  return ids.map((id) => ({ id, label: LABELS.get(id) ?? id }));
}

/**
 * The caller's own label wins over the shared one. An unknown id takes the first option's label,
 * and "Today" when there are no options.
 */
export function intervalSelectLabel(id: string, options: readonly IntervalOption[]): string {
  const own = options.find((option) => option.id === id)?.label;
  return own ?? LABELS.get(id) ?? options[0]?.label ?? INTERVAL_SELECT_LABELS.today;
}
