/**
 * A till's clock may be off, and its counts of cash go by it: what it has dated itself stays so, unless that was another day
 * altogether. For the `onUpdate` of a mapping.
 */
export const ownTimeSql = (table: string, column: string): string =>
  `IIF(ABS(julianday(${table}.${column}) - julianday(excluded.${column})) < 1, ${table}.${column}, excluded.${column})`;
