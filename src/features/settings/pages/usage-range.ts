import { dayKeyDaysAgo, NETWORK_USAGE_RETENTION_DAYS, todayDayKey } from '@/lib/network/network-usage';

export const USAGE_PRESETS = [
  { id: 'today', label: 'Today', days: 1 },
  { id: '7d', label: '7 days', days: 7 },
  { id: '30d', label: '30 days', days: 30 },
  { id: 'all', label: `${NETWORK_USAGE_RETENTION_DAYS} days`, days: NETWORK_USAGE_RETENTION_DAYS },
];

export function presetRange(preset: string): { from: string; to: string } {
  const days = USAGE_PRESETS.find(({ id }) => id === preset)?.days ?? NETWORK_USAGE_RETENTION_DAYS;
  return { from: dayKeyDaysAgo(days - 1), to: todayDayKey() };
}
