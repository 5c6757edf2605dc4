/*
 * Answers questions about tables, columns, indexes and applied repairs from memory, and reads the
 * file when an answer isn't known yet. Tables and indexes come together from sqlite_master,
 * columns table by table, and repair ids in one query. The on... methods don't touch the file: the
 * caller changes the schema first and then reports it. Small changes are patched into what is
 * known, while larger ones make the cache forget and read again.
 */
import type { LocalDb } from '../driver/types';

export interface TableColumn {
  name: string;
  type: string;
  notnull: number;
  dflt_value: string | null;
  /** Place in the primary key, from 1; 0 when it isn't part of it. */
  pk: number;
}

/**
 * What one migration run knows of the file's shape. Each fact is asked for once; a step that changes the schema notes
 * it here, so that later steps see it without asking again.
 */
export class LocalMigrationSchemaCache {
  /**
   * While it is false, the next question about a table or an index reads sqlite_master first.
   */
  masterLoaded = false;
  appliedRepairsLoaded = false;
  readonly existingTables = new Set<string>();
  readonly indexSqlByName = new Map<string, string | null>();
  readonly tableInfoMap = new Map<string, TableColumn[]>();
  /**
   * Only the names, kept apart from the full info: after a column is added, its name is known but
   * its type and default aren't.
   */
  readonly tableColumnsMap = new Map<string, Set<string>>();
  readonly appliedRepairs = new Set<string>();

  constructor(readonly db: LocalDb) {}

  async hasTable(name: string): Promise<boolean> {
    await this.#loadMaster();
    return this.existingTables.has(name);
  }

  async hasIndex(name: string): Promise<boolean> {
    await this.#loadMaster();
    return this.indexSqlByName.has(name);
  }

  async getIndexSql(name: string): Promise<string | null> {
    await this.#loadMaster();
    return this.indexSqlByName.get(name) ?? null;
  }

  async getTableInfo(name: string): Promise<TableColumn[]> {
    // An unknown table gives an empty list that isn't stored, so it is looked up properly once it
    // has been created.
    if (!(await this.hasTable(name))) return [];
    let info = this.tableInfoMap.get(name);
    if (!info) {
      info = await this.db.getAllAsync<TableColumn>(`PRAGMA table_info(${name})`);
      this.tableInfoMap.set(name, info);
      this.tableColumnsMap.set(name, new Set(info.map((column) => column.name)));
    }
    return info;
  }

  async hasColumn(table: string, column: string): Promise<boolean> {
    if (!(await this.hasTable(table))) return false;
    if (!this.tableColumnsMap.has(table)) await this.getTableInfo(table);
    // The comparison is exact. SQLite ignores case in names, but this set doesn't.
    return this.tableColumnsMap.get(table)?.has(column) ?? false;
  }

  async hasAppliedRepair(id: string): Promise<boolean> {
    // Without the table nothing counts as loaded, so the ids are still read if it appears later in
    // the run.
    if (!this.appliedRepairsLoaded && (await this.hasTable('applied_repairs'))) {
      const rows = await this.db.getAllAsync<{ id: string }>('SELECT id FROM applied_repairs');
      for (const row of rows) this.appliedRepairs.add(row.id);
      this.appliedRepairsLoaded = true;
    }
    return this.appliedRepairs.has(id);
  }

  /**
   * Call hasAppliedRepair first. If the file holds 'a' and only 'b' is marked here, the set would
   * count as complete and 'a' would seem never to have run.
   */
  markRepairApplied(id: string): void {
    this.appliedRepairs.add(id);
    this.appliedRepairsLoaded = true;
  }

  onTableCreated(name: string, indexes: Readonly<Record<string, string>> = {}): void {
    this.existingTables.add(name);
    this.#forgetTable(name);
    for (const [index, sql] of Object.entries(indexes)) this.indexSqlByName.set(index, sql);
  }

  onColumnAdded(table: string, column: string): void {
    // If the table's columns haven't been read yet there is nothing to patch, and the first
    // question finds the new column in the file.
    this.tableColumnsMap.get(table)?.add(column);
    this.tableInfoMap.delete(table);
  }

  onColumnDropped(table: string, column: string): void {
    this.tableColumnsMap.get(table)?.delete(column);
    this.tableInfoMap.delete(table);
  }

  onColumnRenamed(table: string, from: string, to: string): void {
    this.onColumnDropped(table, from);
    this.onColumnAdded(table, to);
  }

  onTableRenamed(from: string, to: string): void {
    this.#forgetTable(from);
    this.#forgetTable(to);
    // SQLite also rewrites the SQL of the table's indexes, so the whole list is read anew.
    this.#forgetMaster();
  }

  onTableDropped(name: string): void {
    this.#forgetTable(name);
    // The table's indexes go with it, and the cache doesn't know which of them were its own.
    this.#forgetMaster();
  }

  onTableRebuilt(name: string): void {
    this.#forgetTable(name);
    this.#forgetMaster();
  }

  onIndexCreated(name: string, sql: string | null): void {
    this.indexSqlByName.set(name, sql);
  }

  onIndexDropped(name: string): void {
    this.indexSqlByName.delete(name);
  }

  async #loadMaster(): Promise<void> {
    if (this.masterLoaded) return;
    // Leaves out SQLite's internal objects, such as the automatic indexes behind primary keys.
    // Views and triggers are read but not kept, so hasTable answers false for a view.
    const rows = await this.db.getAllAsync<{ type: string; name: string; sql: string | null }>(
      "SELECT type, name, sql FROM sqlite_master WHERE name NOT LIKE 'sqlite_%'",
    );
    for (const { type, name, sql } of rows) {
      if (type === 'table') this.existingTables.add(name);
      else if (type === 'index') this.indexSqlByName.set(name, sql);
    }
    this.masterLoaded = true;
  }

  #forgetTable(name: string): void {
    this.tableInfoMap.delete(name);
    this.tableColumnsMap.delete(name);
  }

  /**
   * Column facts of other tables and the applied repairs stay, as a change to one table doesn't
   * alter them.
   */
  #forgetMaster(): void {
    this.existingTables.clear();
    this.indexSqlByName.clear();
    this.masterLoaded = false;
  }
}
