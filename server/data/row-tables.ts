import type { Json, Row, RowOf } from './rows';

type Rows = Map<string, Row>;
type Index = Map<unknown, Rows>;

const PORTION = 2000;

/** Rows in memory: by table and key, and by whatever column somebody asked for. */
export class RowTables {
  private readonly tables = new Map<string, Rows>();
  /** For each table, each column that was asked for: the rows by what they have there. */
  private readonly indexes = new Map<string, Map<string, Index>>();
  /** Those that are being made a portion at a time. They follow every change, and nobody reads them yet. */
  private readonly halfMade = new Set<{ table: string; column: string; index: Index }>();

  get<T extends string>(table: T, key: string): RowOf<T> | undefined {
    return this.tables.get(table)?.get(key) as RowOf<T> | undefined;
  }

  /** Every row of a table, deleted ones too. */
  all<T extends string>(table: T): RowOf<T>[] {
    return [...(this.tables.get(table)?.values() ?? [])] as RowOf<T>[];
  }

  /** The rows of a table with that value in a column, deleted ones too. The first question makes the index. */
  having<T extends string>(table: T, column: string, value: Json | undefined): RowOf<T>[] {
    const columns = getOrMake(this.indexes, table, newIndexes);
    const index = getOrMake(columns, column, () => {
      const made: Index = new Map();
      for (const [key, row] of this.tables.get(table) ?? [])
        getOrMake(made, valueAt(row, column), newRows).set(key, row);
      return made;
    });
    return [...(index.get(value)?.values() ?? [])] as RowOf<T>[];
  }

  /** Makes the index that `having` will ask for, and lets others work meanwhile. */
  async prepare(table: string, column: string, pause: () => Promise<void>): Promise<void> {
    if (this.indexes.get(table)?.has(column)) return;
    const made = { table, column, index: new Map() as Index };
    this.halfMade.add(made);
    try {
      let seen = 0;
      for (const [key, row] of this.tables.get(table) ?? []) {
        getOrMake(made.index, valueAt(row, column), newRows).set(key, row);
        seen += 1;
        if (seen % PORTION === 0) await pause();
      }
      // Somebody who couldn't wait may have made it.
      getOrMake(getOrMake(this.indexes, table, newIndexes), column, () => made.index);
    } finally {
      this.halfMade.delete(made);
    }
  }

  /** Puts a row in its place, or takes it away. */
  set(table: string, key: string, row: Row | undefined): void {
    const rows = getOrMake(this.tables, table, newRows);
    const before = rows.get(key);
    for (const [column, index] of this.indexes.get(table) ?? []) keepUp(index, column, key, before, row);
    for (const made of this.halfMade) {
      if (made.table === table) keepUp(made.index, made.column, key, before, row);
    }
    if (row) rows.set(key, row);
    else rows.delete(key);
  }

  *everything(): Generator<[table: string, row: Row]> {
    for (const [table, rows] of this.tables) {
      for (const row of rows.values()) yield [table, row];
    }
  }
}

function keepUp(index: Index, column: string, key: string, before: Row | undefined, row: Row | undefined): void {
  const was = before && valueAt(before, column);
  const is = row && valueAt(row, column);
  if (before && (!row || was !== is)) {
    const others = index.get(was);
    others?.delete(key);
    if (others?.size === 0) index.delete(was);
  }
  if (row) getOrMake(index, is, newRows).set(key, row);
}

/** How codes compare that people type. */
export const codeKey = (code: unknown): string => (typeof code === 'string' ? code.trim().toLowerCase() : '');

/** "sku~" asks for a code as people type it, "sku" for the very text. */
const valueAt = (row: Row, column: string): Json | undefined =>
  column.endsWith('~') ? codeKey(row[column.slice(0, -1)]) : row[column];

const newRows = (): Rows => new Map();
const newIndexes = (): Map<string, Index> => new Map();

function getOrMake<K, V>(map: Map<K, V>, key: K, make: () => V): V {
  const found = map.get(key);
  if (found !== undefined) return found;
  const made = make();
  map.set(key, made);
  return made;
}
