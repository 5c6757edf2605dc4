import { SQLITE_MISUSE, SqliteError } from './sqlite-error';
import type { SqlParams, SqlValue } from './types';

/** Quoted texts, names and comments, in which a question mark means nothing; and the ones that stand for a value. */
const QUOTED_OR_VALUE = /'(?:[^']|'')*'|"(?:[^"]|"")*"|`[^`]*`|\[[^\]]*\]|--[^\n]*|\/\*[\s\S]*?\*\/|\?\d*/g;

/**
 * Gives a statement with its values written into the text. Only for engines where thousands of bound calls cost more
 * than SQLite's own work.
 */
export function inlineValues(sql: string): (params: SqlParams) => string {
  const parts: string[] = [];
  let start = 0;
  for (const { 0: found, index } of sql.matchAll(QUOTED_OR_VALUE)) {
    if (!found.startsWith('?')) continue;
    if (found !== '?') throw new SqliteError('numbered values are not supported', SQLITE_MISUSE);
    parts.push(sql.slice(start, index));
    start = index + 1;
  }
  const rest = sql.slice(start);
  return (params) => {
    if (params.length !== parts.length) {
      const message = `the statement takes ${parts.length} values, ${params.length} were given`;
      throw new SqliteError(message, SQLITE_MISUSE);
    }
    return parts.map((part, index) => part + toLiteral(params[index] ?? null)).join('') + rest;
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
