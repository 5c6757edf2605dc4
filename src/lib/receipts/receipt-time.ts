/*
 * Formats receipt dates and times in the store's time zone. Each formatter that inZone returns has
 * its own fixed parts and keeps one Intl format per zone for later calls.
 */
import { resolveStoreTimezone } from '@/lib/dates/store-timezone';

function inZone(parts: Intl.DateTimeFormatOptions) {
  const formats = new Map<string, Intl.DateTimeFormat>();
  return (at: number | string, timezone?: string | null): string => {
    const timeZone = resolveStoreTimezone(timezone);
    const format = formats.get(timeZone) ?? new Intl.DateTimeFormat('en-GH', { ...parts, timeZone });
    formats.set(timeZone, format);
    const time = new Date(at);
    // Intl would throw on an invalid date, so unreadable input prints as a dash.
    return Number.isNaN(time.getTime()) ? '—' : format.format(time);
  };
}

const MONTH_AND_YEAR = { year: 'numeric', month: 'short' } as const;
const CLOCK = { hour: '2-digit', minute: '2-digit' } as const;

export const formatReceiptDate = inZone({ ...MONTH_AND_YEAR, day: '2-digit' });
export const formatReceiptTime = inZone(CLOCK);
export const formatReceiptDateTime = inZone({ ...MONTH_AND_YEAR, ...CLOCK, day: 'numeric', hour12: true });
