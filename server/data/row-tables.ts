import type { Row, RowOf } from './rows';

/** Rows in memory: by table and key, and again by outlet. */
export class RowTables {
  private readonly tables = new Map<string, Map<string, Row>>();
  private readonly outlets = new Map<string, Map<string, Row>>();

  get<T extends string>(table: T, key: string): RowOf<T> | undefined {
    return this.tables.get(table)?.get(key) as RowOf<T> | undefined;
  }

  /** Every row of a table, deleted ones too. */
  all<T extends string>(table: T): RowOf<T>[] {
    return [...(this.tables.get(table)?.values() ?? [])] as RowOf<T>[];
  }

  /** The rows of a table whose `store_id` is the outlet, deleted ones too. */
  ofOutlet<T extends string>(table: T, storeId: string): RowOf<T>[] {
    return [...(this.outlets.get(`${table}/${storeId}`)?.values() ?? [])] as RowOf<T>[];
  }

  /** Puts a row in its place, or takes it away, and gives the one that was there. */
  set(table: string, key: string, row: Row | undefined): Row | undefined {
    const rows = getOrMake(this.tables, table);
    const before = rows.get(key);
    if (before && before.store_id !== row?.store_id) this.outlets.get(`${table}/${before.store_id}`)?.delete(key);
    if (!row) {
      rows.delete(key);
      return before;
    }
    rows.set(key, row);
    if (typeof row.store_id === 'string') getOrMake(this.outlets, `${table}/${row.store_id}`).set(key, row);
    return before;
  }

  *everything(): Generator<[table: string, row: Row]> {
    for (const [table, rows] of this.tables) {
      for (const row of rows.values()) yield [table, row];
    }
  }
}

function getOrMake(maps: Map<string, Map<string, Row>>, name: string): Map<string, Row> {
  const found = maps.get(name);
  if (found) return found;
  const made = new Map<string, Row>();
  maps.set(name, made);
  return made;
}
