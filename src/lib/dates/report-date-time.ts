const DATE_TIME = {
  day: '2-digit',
  month: 'short',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hour12: false,
} as const;

/** "05 Mar 2024, 14:07" by the device's clock, for rows and status lines of reports. */
export function formatReportDateTime(value?: Date | string | number | null): string {
  if (value === null || value === undefined || value === '') return 'N/A';
  const date = value instanceof Date ? value : new Date(value);
  return Number.isNaN(date.getTime()) ? String(value) : date.toLocaleString('en-GB', DATE_TIME);
}
