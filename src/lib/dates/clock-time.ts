/**
 * Writes a 24-hour clock time with both parts padded to two digits: 9 and 5 give "09:05".
 */
const twoDigits = (value: number) => String(value).padStart(2, '0');

/** "14:05" on this device's clock. */
export const clockTime = (at: Date): string => clockText({ hour: at.getHours(), minute: at.getMinutes() });

export const clockText = ({ hour, minute }: { hour: number; minute: number }): string =>
  `${twoDigits(hour)}:${twoDigits(minute)}`;
