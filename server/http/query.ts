import { addCalendarDay } from '../../src/lib/dates/calendar-date';
import type { Json } from '../data/rows';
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

/** One page of a list, as `limit` and `offset` ask for it. */
export function pageOf<T>({ query }: Call, rows: readonly T[], { usual = 50, most = 500 } = {}): T[] {
  const offset = Math.max(0, Math.trunc(Number(query.get('offset'))) || 0);
  const limit = Math.min(most, Math.max(1, Math.trunc(Number(query.get('limit'))) || usual));
  return rows.slice(offset, offset + limit);
}

const collator = new Intl.Collator('en', { sensitivity: 'base', numeric: true });

/** A comparison is a hundred times quicker than `localeCompare`. */
export const byName = (a: { name?: Json }, b: { name?: Json }) => collator.compare(String(a.name), String(b.name));
