import { SQLITE_MISUSE, SqliteError } from '@/lib/diagnostics/sqlite-error';
import type { SqlParams, SqlValue } from './types';

/** Quoted texts, names and comments, in which a question mark means nothing; and the ones that stand for a value. */
const QUOTED_OR_VALUE = /'(?:[^']|'')*'|"(?:[^"]|"")*"|`[^`]*`|\[[^\]]*\]|--[^\n]*|\/\*[\s\S]*?\*\/|\?\d*/g;

/**
 * Gives a statement with its values written into the text. Only for engines where thousands of bound calls cost more
 * than SQLite's own work.
 */
export function inlineValues(sql: string): (params: SqlParams) => string {
  const parts: { text: string; value: number }[] = [];
  let start = 0;
  // As SQLite counts: a bare question mark stands for the value behind the highest one so far.
  let highest = 0;
  for (const { 0: found, index } of sql.matchAll(QUOTED_OR_VALUE)) {
    if (!found.startsWith('?')) continue;
    const value = found === '?' ? highest + 1 : Number(found.slice(1));
    highest = Math.max(highest, value);
    parts.push({ text: sql.slice(start, index), value });
    start = index + found.length;
  }
  const rest = sql.slice(start);
  return (params) => {
    if (params.length !== highest) {
      const message = `the statement takes ${highest} values, ${params.length} were given`;
      throw new SqliteError(message, SQLITE_MISUSE);
    }
    return parts.map(({ text, value }) => text + toLiteral(params[value - 1] ?? null)).join('') + rest;
  };
}

function toLiteral(value: SqlValue | boolean): string {
  if (value === null || Number.isNaN(value)) return 'NULL';
  if (typeof value === 'boolean') return value ? '1' : '0';
  if (typeof value === 'number') {
    const digits = Number.isFinite(value) ? String(value) : `${value > 0 ? '' : '-'}9e999`;
    // In brackets, as a minus after another one would begin a comment.
    return digits.startsWith('-') ? `(${digits})` : digits;
  }
  if (typeof value === 'string') {
    // SQLite reads its text up to the first NUL.
    if (value.includes('\0')) return `CAST(${toLiteral(new TextEncoder().encode(value))} AS TEXT)`;
    return `'${value.replaceAll("'", "''")}'`;
  }
  return `x'${Array.from(value, (byte) => byte.toString(16).padStart(2, '0')).join('')}'`;
}
