/*
 * Handles the values of a category's detail fields: stored ones are read as a record, typed text
 * becomes a value of the field's kind, and required fields left unanswered get a message.
 */
import { plainQuantityText } from '@/lib/quantities/typed';
import { readRecord } from '@/lib/values/server-row';

export type SpecValues = Record<string, unknown>;

export interface SpecField {
  id?: string | null;
  key: string;
  label: string;
  field_type: string;
  is_required?: boolean | null;
  unit?: string | null;
  enum_options?: readonly string[] | null;
  placeholder?: string | null;
  help_text?: string | null;
}

const OTHER_NAMES = new Map([
  ['select', 'list'],
  ['number', 'decimal'],
  ['bool', 'boolean'],
]);

/**
 * Compare kinds by this and not by `field_type`: "select" and "list" are one kind.
 */
export const specFieldKind = ({ field_type }: SpecField): string => OTHER_NAMES.get(field_type) ?? field_type;

export const parseSpecValues = (stored: unknown): SpecValues => readRecord(stored) ?? {};

export function typedSpecValue(kind: string, text: string): string | number | null {
  if (kind !== 'integer' && kind !== 'decimal') return text;
  // Number('') is 0, which would count as an answer; null leaves a required field missing.
  if (text === '') return null;
  const plain = plainQuantityText(text);
  return kind === 'integer' ? Number.parseInt(plain, 10) : Number(plain);
}

/** The message for each field that fails; false, 0 and an empty choice are answers. */
export function validateSpecForm(fields: readonly SpecField[], values: SpecValues): Record<string, string> {
  const missing = fields.filter(({ key, is_required }) => is_required && (values[key] ?? '') === '');
  return Object.fromEntries(missing.map(({ key, label }) => [key, `${label} is required`]));
}
