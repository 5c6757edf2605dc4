/** Calendar days travel as "YYYY-MM-DD"; only what shows or picks them turns them into dates of the device. */

export function toCalendarYmd(date: Date): string {
  const [month, day] = [date.getMonth() + 1, date.getDate()].map((value) => String(value).padStart(2, '0'));
  return `${date.getFullYear()}-${month}-${day}`;
}

/** The day that a picker starts from: today when the text is none. */
export function dateFromYmdOrToday(ymd?: string | null): Date {
  const parts = (ymd ?? '').split('-').map((part) => Number.parseInt(part, 10));
  const [year, month, day] = parts;
  if (parts.length !== 3 || parts.some(Number.isNaN) || !year || !month || !day) return new Date();
  return new Date(year, month - 1, day);
}

/** As the browser's own language writes a day; nothing for a text that is none. */
export function formatAnchorDate(ymd?: string | null): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})-(\d{2})$/.exec(ymd ?? '') ?? [];
  if (!year || !month || !day) return '';
  const date = new Date(Number(year), Number(month) - 1, Number(day));
  if (toCalendarYmd(date) !== ymd) return '';
  try {
    return date.toLocaleDateString(undefined, { day: '2-digit', month: '2-digit', year: 'numeric' });
  } catch {
    return `${day}/${month}/${year}`;
  }
}
