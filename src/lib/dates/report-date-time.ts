const DATE_TIME = {
  day: '2-digit',
  month: 'short',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hour12: false,
} as const;

const KEPT_MS = 60_000;
let kept: { format: Intl.DateTimeFormat; since: number } | null = null;

/**
 * A list would take long to make one for each row. It knows only the zone in which it was made, and somebody may set the
 * device's right meanwhile. The engine of phones may go on counting in the old one, so its dates can't be asked.
 */
function deviceFormat(): Intl.DateTimeFormat {
  const now = Date.now();
  if (!kept || Math.abs(now - kept.since) > KEPT_MS)
    kept = { format: new Intl.DateTimeFormat('en-GB', DATE_TIME), since: now };
  return kept.format;
}

/** "05 Mar 2024, 14:07" by the device's clock, for rows and status lines of reports. */
export function formatReportDateTime(value?: Date | string | number | null): string {
  if (value === null || value === undefined || value === '') return 'N/A';
  const date = value instanceof Date ? value : new Date(value);
  return Number.isNaN(date.getTime()) ? String(value) : deviceFormat().format(date);
}
