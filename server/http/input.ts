import type { Json } from '../data/rows';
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
  const value = optionalText(input, key);
  if (value === undefined) throw badRequest(`${key} is required.`, { errors: { [key]: 'required' } });
  return value;
}

export function sixDigits(input: Input, key: string): string {
  const value = requiredText(input, key);
  if (!/^\d{6}$/.test(value)) throw badRequest('A passcode has six digits.', { errors: { [key]: 'six digits' } });
  return value;
}
