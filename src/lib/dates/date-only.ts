/**
 * Writes dates by the device's clock, with English month names whatever its language. `getMonth`
 * counts from 0, so January must stay first; other date code looks months up here as well.
 */
export const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

const twoDigits = (value: number) => String(value).padStart(2, '0');
const onDevice = (value: Date | number | string) => (value instanceof Date ? value : new Date(value));
const dayOf = (date: Date) => `${twoDigits(date.getDate())}-${MONTHS[date.getMonth()]}-${date.getFullYear()}`;

/** "05-Mar-2024" by the device's clock. What isn't a date stands for itself. */
export function formatDateOnly(value: Date | number | string): string {
  // An invalid date has NaN for its time, and the value then goes back as text: "soon" stays
  // "soon".
  const date = onDevice(value);
  return Number.isNaN(date.getTime()) ? String(value) : dayOf(date);
}

/** "05-Mar-2024 14:07:09" by the device's clock. */
export function formatDisplayDate(value: Date | number | string): string {
  const date = onDevice(value);
  if (Number.isNaN(date.getTime())) return String(value);
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return `${dayOf(date)} ${time}`;
}
