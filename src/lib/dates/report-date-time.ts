/**
 * Kept, as a list would take long to make one for each row. It is given what the device's clock shows, so that a zone
 * which somebody sets right meanwhile counts at once.
 */
const DATE_TIME = new Intl.DateTimeFormat('en-GB', {
  day: '2-digit',
  month: 'short',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hour12: false,
  timeZone: 'UTC',
});

/** "05 Mar 2024, 14:07" by the device's clock, for rows and status lines of reports. */
export function formatReportDateTime(value?: Date | string | number | null): string {
  if (value === null || value === undefined || value === '') return 'N/A';
  const date = value instanceof Date ? value : new Date(value);
  if (Number.isNaN(date.getTime())) return String(value);
  return DATE_TIME.format(date.getTime() - date.getTimezoneOffset() * 60_000);
}
