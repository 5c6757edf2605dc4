import { addCalendarDay } from '../../src/lib/dates/calendar-date';
import { badRequest } from './errors';
import { type Input, oneOf, optionalText } from './input';
import type { Call } from './router';

/** The query of an address, for the readers of a body. */
export const queryInput = ({ query }: Call): Input => Object.fromEntries(query);

export const optionalChoice = <T extends string>(input: Input, key: string, choices: readonly T[]): T | undefined =>
  input[key] === undefined ? undefined : oneOf(input, key, choices);

export function optionalDay(input: Input, key: string): string | undefined {
  const day = optionalText(input, key);
  if (day === undefined || (/^\d{4}-\d{2}-\d{2}$/.test(day) && addCalendarDay(day, 0) === day)) return day;
  throw badRequest(`${key} must be a date.`, { errors: { [key]: 'YYYY-MM-DD' } });
}
