import { isRecord } from './guards';

/** A row as the server sends it: a local table's columns by name, their values not checked yet. */
export type ServerRow = Readonly<Record<string, unknown>>;

/** The row with columns that it may lack. A spread which adds keys takes V8 several times as long. */
export const withColumns = (row: ServerRow, columns: ServerRow): ServerRow => Object.assign({}, row, columns);

/** A JSON column's text: text unchanged, nothing for a missing value or one that can't be written as JSON. */
export function jsonText(value: unknown): string | null {
  if (value === undefined || value === null) return null;
  if (typeof value === 'string') return value;
  try {
    return JSON.stringify(value) ?? null;
  } catch {
    return null;
  }
}

/** The value as non-empty text, for ids and other texts that count only when they say something. */
export function filledText(value: unknown): string | null {
  return typeof value === 'string' && value !== '' ? value : null;
}

/** The value as a finite number, else the fallback. Empty text is no number. */
export function numberOr(value: unknown, fallback: number): number {
  if (value === undefined || value === null || value === '') return fallback;
  const number = Number(value);
  return Number.isFinite(number) ? number : fallback;
}

/** A record that arrived as an object or as JSON text; null for anything else. */
export function readRecord(value: unknown): Record<string, unknown> | null {
  if (typeof value !== 'string') return isRecord(value) ? value : null;
  if (!value.trimStart().startsWith('{')) return null;
  try {
    const parsed: unknown = JSON.parse(value);
    return isRecord(parsed) ? parsed : null;
  } catch {
    return null;
  }
}
