const COLUMN_NAME = /^[A-Za-z_][A-Za-z0-9_]*(\.[A-Za-z_][A-Za-z0-9_]*)?$/;

/**
 * Times are stored as ISO-8601 text in several spellings, and as SQLite's own CURRENT_TIMESTAMP. This gives the SQL
 * that makes a column of them comparable and sortable, to the second.
 */
export function sqliteOrderableTimestamp(column: string): string {
  if (!COLUMN_NAME.test(column)) throw new Error(`Unsafe timestamp column: ${column}`);
  return sqliteOrderableTimestampSql(column);
}

/** The same for any SQL expression; never give it text that came from outside. */
export function sqliteOrderableTimestampSql(expression: string): string {
  return `datetime(${sqliteExactTimestampSql(expression)})`;
}

/** Keeps the fraction of a second, for rows that follow each other closely, and may stand in an index. */
export function sqliteExactTimestampSql(expression: string): string {
  // The order matters: "+00" must not eat the start of the longer forms.
  const zoneMarks = ['+00:00', '+0000', '+00', 'Z', 'z'];
  return zoneMarks.reduce((sql, mark) => `replace(${sql}, '${mark}', '')`, `replace(${expression}, 'T', ' ')`);
}
