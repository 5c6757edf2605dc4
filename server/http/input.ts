import { isFigure, isTime, type Json, type Row } from '../data/rows';
import { badRequest } from './errors';

/** A request body as it came: a JSON object whose members nobody has looked at yet. */
export type Input = { readonly [key: string]: Json | undefined };

export function asInput(value: unknown): Input {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Input) : {};
}

/** The trimmed text, or undefined when it is missing, blank or something else. */
export function optionalText(input: Input, key: string): string | undefined {
  const value = input[key];
  return typeof value === 'string' && value.trim() !== '' ? value.trim() : undefined;
}

export function requiredText(input: Input, key: string): string {
  return present(optionalText(input, key), key);
}

const LONGEST_NAME = 200;

/** What names a person, a device or a unit: many others are compared with it, or have it in their copy. */
export function optionalName(input: Input, key: string, longest = LONGEST_NAME): string | undefined {
  const name = optionalText(input, key);
  if (name && name.length > longest) throw wrong(key, `at most ${longest} letters`);
  return name;
}

export const requiredName = (input: Input, key: string, longest?: number): string =>
  present(optionalName(input, key, longest), key);

export function sixDigits(input: Input, key: string): string {
  const value = requiredText(input, key);
  if (!/^\d{6}$/.test(value)) throw badRequest('A passcode has six digits.', { errors: { [key]: 'six digits' } });
  return value;
}

const wrong = (key: string, what: string) => badRequest(`${key} must be ${what}.`, { errors: { [key]: what } });

function present<T>(value: T | undefined, key: string): T {
  if (value === undefined) throw badRequest(`${key} is required.`, { errors: { [key]: 'required' } });
  return value;
}

export interface Range {
  min?: number;
  max?: number;
}

/** Undefined when it is missing or null; anything else that is no number in the range is refused. */
export function optionalNumber(input: Input, key: string, range: Range = {}): number | undefined {
  const value = input[key];
  if (value === undefined || value === null) return undefined;
  if (!isFigure(value)) throw wrong(key, 'a number');
  if (range.min !== undefined && value < range.min) throw wrong(key, `at least ${range.min}`);
  if (range.max !== undefined && value > range.max) throw wrong(key, `at most ${range.max}`);
  return value;
}

export const requiredNumber = (input: Input, key: string, range?: Range): number =>
  present(optionalNumber(input, key, range), key);

/** Money in minor units: a whole number, and not below 0 unless the range says so. */
export function optionalCents(input: Input, key: string, range: Range = { min: 0 }): number | undefined {
  const value = optionalNumber(input, key, range);
  if (value !== undefined && !Number.isInteger(value)) throw wrong(key, 'a whole number');
  return value;
}

export const requiredCents = (input: Input, key: string, range?: Range): number =>
  present(optionalCents(input, key, range), key);

/** Devices send flags as their database has them, too. */
export function optionalFlag(input: Input, key: string): boolean | undefined {
  const value = input[key];
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'boolean' && value !== 0 && value !== 1) throw wrong(key, 'true or false');
  return Boolean(value);
}

/** As ISO-8601 in UTC. */
export function optionalTime(input: Input, key: string): string | undefined {
  const value = input[key];
  if (value === undefined || value === null) return undefined;
  if (!isTime(value)) throw wrong(key, 'a time');
  return new Date(value).toISOString();
}

export function oneOf<T extends string>(input: Input, key: string, choices: readonly T[]): T {
  const found = choices.find((choice) => choice === input[key]);
  if (found === undefined) throw wrong(key, `one of ${choices.join(', ')}`);
  return found;
}

/** A list of objects; empty when it is missing. */
export function inputList(input: Input, key: string): Input[] {
  const value = input[key] ?? [];
  if (!Array.isArray(value) || value.some((entry) => asInput(entry) !== entry)) throw wrong(key, 'a list of objects');
  return value.map(asInput);
}

/** A list of texts; empty when it is missing. */
export function textList(input: Input, key: string): string[] {
  const value = input[key] ?? [];
  if (!Array.isArray(value) || !value.every((entry) => typeof entry === 'string')) throw wrong(key, 'a list of texts');
  return value;
}

/** Those of the named members that were sent. */
export const pickColumns = (input: Input, columns: readonly string[]): Row =>
  Object.fromEntries(columns.filter((column) => input[column] !== undefined).map((column) => [column, input[column]]));

const MOST_LEVELS = 32;
/** An object with members of these names can't be turned into a text or a number without an error. */
const TRAPS = ['toString', 'valueOf', '__proto__'];

/** Makes parsed JSON safe to print, compare and store. */
export function defuse(value: unknown, level = 0): void {
  if (typeof value !== 'object' || value === null) return;
  if (level > MOST_LEVELS) throw badRequest('The request is nested too deeply.');
  if (Array.isArray(value)) {
    for (const member of value) defuse(member, level + 1);
    return;
  }
  for (const trap of TRAPS) if (Object.hasOwn(value, trap)) Reflect.deleteProperty(value, trap);
  for (const member of Object.values(value)) defuse(member, level + 1);
}
