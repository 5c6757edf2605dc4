import { closeSync, fsyncSync, openSync } from 'node:fs';
import { dirname } from 'node:path';
import { asTransaction } from '../../src/db/driver/as-transaction';
import { openDiskConnection } from '../../src/db/driver/node';
import type { SqlRow } from '../../src/db/driver/types';
import type { WasmConnection } from '../../src/db/driver/wasm-connection';
import type { Row } from './rows';
import type { Stretch } from './stretches';

export interface StoredChange {
  /** Its place on the feed; 0 for a row that isn't on it, of which only the last state is kept. */
  position: number;
  table: string;
  key: string;
  row: Row;
  /** By the server's clock; the row's own times may be a device's. */
  time: string;
  deviceId?: string;
}

/** Where the feed stands: its last position, and the last one whose change was cut off, with the time of that. */
export interface FeedMarks {
  head: number;
  feedStart: number;
  historyBegins: string | undefined;
}

const SCHEMA = `
CREATE TABLE IF NOT EXISTS kept (name TEXT NOT NULL, key TEXT NOT NULL, row TEXT NOT NULL, UNIQUE (name, key));
CREATE TABLE IF NOT EXISTS changes (
  position INTEGER PRIMARY KEY, time TEXT NOT NULL, device TEXT, name TEXT NOT NULL, key TEXT NOT NULL, row TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS feed (id INTEGER PRIMARY KEY, head INTEGER NOT NULL, start INTEGER NOT NULL, begins TEXT);
CREATE TABLE IF NOT EXISTS stretches (began INTEGER PRIMARY KEY, start INTEGER NOT NULL, taken TEXT);`;

const KEEP = 'INSERT INTO kept (name, key, row) VALUES (?, ?, ?)';
const REPLACES = 'ON CONFLICT (name, key) DO UPDATE SET row = excluded.row';
const APPEND = 'INSERT INTO changes (position, time, device, name, key, row) VALUES (?, ?, ?, ?, ?, ?)';
const BEGIN = 'INSERT INTO stretches (began, start, taken) VALUES (?, ?, ?)';
const MARK = 'INSERT OR REPLACE INTO feed (id, head, start, begins) VALUES (1, ?, ?, ?)';

const READ_AT_ONCE = 1000;

/**
 * The merchant's rows on disk. `kept` holds them as they were when the feed begins, and `changes` what was written
 * since, so a change is an entry at the end of one table. Every call is one transaction, on the disk when it returns.
 */
export class MerchantFile {
  private constructor(private readonly connection: WasmConnection) {}

  static async open(path: string): Promise<MerchantFile> {
    const connection = await openDiskConnection(path);
    try {
      connection.exec('PRAGMA journal_mode = WAL');
      connection.exec('PRAGMA synchronous = FULL');
      asTransaction(connection, SCHEMA, () => connection.exec(SCHEMA));
      syncFolder(dirname(path));
      return new MerchantFile(connection);
    } catch (error) {
      connection.close();
      throw error;
    }
  }

  /** Undefined until rows were written. */
  marks(): FeedMarks | undefined {
    const [row] = this.connection.all('SELECT * FROM feed');
    if (!row) return undefined;
    const [last] = this.connection.all('SELECT MAX(position) AS position FROM changes');
    return {
      head: Math.max(Number(row.head), Number(last?.position ?? 0)),
      feedStart: Number(row.start),
      historyBegins: row.begins === null ? undefined : String(row.begins),
    };
  }

  /** The starts of the server so far, the first one first. */
  stretches(): Stretch[] {
    return this.connection.all('SELECT * FROM stretches ORDER BY began').map(({ began, start, taken }) => ({
      began: Number(began),
      from: Number(start),
      lastTaken: taken === null ? null : String(taken),
    }));
  }

  begin({ began, from, lastTaken }: Stretch): void {
    asTransaction(this.connection, BEGIN, () => this.connection.run(BEGIN, [began, from, lastTaken]));
  }

  /** The rows as they were when the feed begins, and then what was written since. */
  *rows(): Generator<StoredChange> {
    yield* this.read('SELECT rowid AS at, name, key, row FROM kept WHERE rowid > ? ORDER BY rowid');
    yield* this.read('SELECT position AS at, * FROM changes WHERE position > ? ORDER BY position');
  }

  write(changes: readonly StoredChange[]): void {
    asTransaction(this.connection, APPEND, () => {
      this.append(changes.filter(({ position }) => position > 0));
      this.connection.runRows(`${KEEP} ${REPLACES}`, changes.filter(({ position }) => position === 0).map(asKept));
    });
  }

  /** Keeps only the last state of these changes: a later one of the same rows will leave no change behind it. */
  takeOffFeed(changes: readonly StoredChange[]): void {
    asTransaction(this.connection, KEEP, () => {
      this.connection.runRows(`${KEEP} ${REPLACES}`, changes.map(asKept));
      this.connection.runRows(
        'DELETE FROM changes WHERE position = ?',
        changes.map(({ position }) => [position]),
      );
    });
  }

  /** Puts these rows, and the changes that came after them, in the place of all there are. */
  writeAll(
    kept: Iterable<StoredChange>,
    changes: readonly StoredChange[],
    marks: FeedMarks,
    { began, from, lastTaken }: Stretch,
  ): void {
    asTransaction(this.connection, KEEP, () => {
      this.connection.exec('DELETE FROM kept; DELETE FROM changes');
      for (const row of kept) this.connection.run(KEEP, asKept(row));
      this.append(changes);
      this.mark(marks);
      this.connection.run(BEGIN, [began, from, lastTaken]);
    });
  }

  /** Forgets the changes up to `feedStart`, but for the last state of their rows. */
  cut(marks: FeedMarks): void {
    asTransaction(this.connection, KEEP, () => {
      this.connection.run(
        `INSERT INTO kept (name, key, row)
         SELECT name, key, row FROM changes WHERE position <= ? ORDER BY position ${REPLACES}`,
        [marks.feedStart],
      );
      this.connection.run('DELETE FROM changes WHERE position <= ?', [marks.feedStart]);
      this.mark(marks);
    });
  }

  close(): void {
    this.connection.close();
  }

  private append(changes: readonly StoredChange[]): void {
    this.connection.runRows(
      APPEND,
      changes.map(({ position, time, deviceId = null, table, key, row }) => [
        position,
        time,
        deviceId,
        table,
        key,
        JSON.stringify(row),
      ]),
    );
  }

  private mark({ head, feedStart, historyBegins }: FeedMarks): void {
    this.connection.run(MARK, [head, feedStart, historyBegins ?? null]);
  }

  private *read(sql: string): Generator<StoredChange> {
    for (let after = 0, isDone = false; !isDone; ) {
      const rows = this.connection.all(sql, [after], READ_AT_ONCE);
      yield* rows.map(asChange);
      after = Number(rows.at(-1)?.at);
      isDone = rows.length < READ_AT_ONCE;
    }
  }
}

const asChange = ({ position, time, device, name, key, row }: SqlRow): StoredChange => ({
  position: Number(position ?? 0),
  time: String(time ?? ''),
  deviceId: device ? String(device) : undefined,
  table: String(name),
  key: String(key),
  row: JSON.parse(String(row)),
});

const asKept = ({ table, key, row }: StoredChange) => [table, key, JSON.stringify(row)];

/** A new file outlives a power cut once its folder is on the disk too. Some systems can't, and need not. */
function syncFolder(folder: string): void {
  try {
    const handle = openSync(folder, 'r');
    try {
      fsyncSync(handle);
    } finally {
      closeSync(handle);
    }
  } catch {}
}
