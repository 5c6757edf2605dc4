import { EventEmitter } from 'node:events';
import { outletsOf } from './audience';
import { LogFile } from './log-file';
import { checkColumns, checkOwner } from './row-checks';
import { RowTables } from './row-tables';
import type { Row, RowOf } from './rows';
import { keyOf } from './tables';

/** Who makes a change. A device isn't told about its own. */
export interface Origin {
  userId?: string;
  deviceId?: string;
}

/** One written row, in the order of writing. */
export interface FeedEntry {
  position: number;
  table: string;
  key: string;
  row: Row;
  /** By the server's clock; the row's own times may be a device's. */
  time: string;
  /** The outlets that see it. */
  storeIds: readonly string[];
  deviceId?: string;
  /** What the same row was before, as far as the history goes. */
  previous?: FeedEntry;
}

export interface Writer {
  /** Stores the given columns over those the row has, raises its version and puts it on the feed. */
  put<T extends string>(table: T, row: Partial<RowOf<T>> & Row): RowOf<T>;
  /** The same for figures that the server works out: nobody's edit is outdated by them, so the version stays. */
  derive<T extends string>(table: T, row: Partial<RowOf<T>> & Row): RowOf<T>;
}

type Rows = [table: string, row: Row][];
/** A change, or a part of the rows that a compaction kept. */
type LogLine = { at: number; time: string; device?: string; rows: Rows } | { upTo: number; begins: string; kept: Rows };

interface OpenChange {
  entries: FeedEntry[];
  undo: [table: string, key: string, before: Row | undefined][];
  deviceId: string | undefined;
}

/** So many changes are remembered when the history is cut; devices that missed more need a new snapshot. */
const RECENT_CHANGES = 20_000;
const MOST_CHANGES = 3 * RECENT_CHANGES;

/** All that the server knows: rows in memory, and every change in one file. */
export class Store {
  private readonly tables = new RowTables();
  private feed: FeedEntry[] = [];
  private readonly latest = new Map<string, FeedEntry>();
  private readonly events = new EventEmitter();
  private readonly file: LogFile | undefined;
  private clock: () => Date;
  private open: OpenChange | undefined;
  private isFilling = false;
  /** The call that is being answered, and the merchant in whose name it writes. */
  private call: { merchantId?: string } | undefined;

  /** The position of the last change. */
  head = 0;
  /** Changes up to here are no longer on the feed; only their outcome is known. */
  feedStart = 0;
  /** Since when every change is on the feed; undefined when all are. */
  historyBegins: string | undefined;

  constructor(options: { path?: string; now: () => Date }) {
    this.clock = options.now;
    if (!options.path) return;
    this.file = new LogFile(options.path);
    this.file.replay((line) => this.replay(line as LogLine));
    this.cutLongHistory();
  }

  readonly now = (): Date => this.clock();

  get isEmpty(): boolean {
    return this.head === 0;
  }

  get<T extends string>(table: T, key: string): RowOf<T> | undefined {
    return this.tables.get(table, key);
  }

  all<T extends string>(table: T): RowOf<T>[] {
    return this.tables.all(table);
  }

  ofOutlet<T extends string>(table: T, storeId: string): RowOf<T>[] {
    return this.tables.ofOutlet(table, storeId);
  }

  ofProduct<T extends string>(table: T, productId: string): RowOf<T>[] {
    return this.tables.ofProduct(table, productId);
  }

  /**
   * The one road by which anything is written. All rows of `work` are stored, or none when it throws; afterwards they
   * are on the feed and in the file, and whoever listens hears of them.
   */
  change<T>({ deviceId }: Origin, work: (writer: Writer) => T): T {
    if (this.open || this.isFilling) return work(this.writer);
    const open: OpenChange = { entries: [], undo: [], deviceId };
    const start = this.head;
    this.open = open;
    let result: T;
    try {
      result = work(this.writer);
      const rows = open.entries.map((entry): [string, Row] => [entry.table, entry.row]);
      const time = this.now().toISOString();
      if (rows.length > 0) this.file?.append({ at: start + 1, time, device: deviceId, rows } satisfies LogLine);
    } catch (error) {
      for (const [table, key, before] of open.undo.reverse()) this.tables.set(table, key, before);
      this.head = start;
      throw error;
    } finally {
      this.open = undefined;
    }
    for (const entry of open.entries) this.publish(entry);
    this.cutLongHistory();
    if (open.entries.length > 0) this.events.emit('changed', open.entries);
    return result;
  }

  /** Runs the handler of one call. */
  answering<T>(handler: () => T): T {
    this.call = {};
    try {
      return handler();
    } finally {
      this.call = undefined;
    }
  }

  /** Until its handler returns or waits, the call writes and names no row of another merchant. */
  confineTo(merchantId: string): void {
    if (this.call) this.call.merchantId ??= merchantId;
  }

  /** Fills an empty store with rows whose history nobody needs; `setClock` tells when each was written. */
  fill(work: (writer: Writer, setClock: (time: Date) => void) => void): void {
    const { clock } = this;
    this.isFilling = true;
    try {
      work(this.writer, (time) => {
        this.clock = () => time;
      });
    } finally {
      this.isFilling = false;
      this.clock = clock;
    }
    this.compact();
  }

  onChanged(listener: (entries: readonly FeedEntry[]) => void): void {
    this.events.on('changed', listener);
  }

  /** What an outlet has not seen yet, oldest first. */
  changesAfter(position: number, storeId: string, limit: number): FeedEntry[] {
    const found: FeedEntry[] = [];
    for (let index = Math.max(0, position - this.feedStart); index < this.feed.length; index++) {
      const entry = this.feed[index];
      if (!entry?.storeIds.includes(storeId)) continue;
      found.push(entry);
      if (found.length >= limit) break;
    }
    return found;
  }

  /** Every row that an outlet sees as it is now, for a device that missed changes which are no longer on the feed. */
  rowsSeenBy(storeId: string): FeedEntry[] {
    const time = this.now().toISOString();
    return [...this.tables.everything()]
      .map(([table, row]) => this.entryOf(table, keyOf(table, row), row, time))
      .filter((entry) => entry.storeIds.includes(storeId));
  }

  /** Whether another device wrote the row after the version that this one knew. */
  changedByOthers(table: string, key: string, knownVersion: number, deviceId: string | undefined): boolean {
    const current = this.get(table, key);
    if (!current || Number(current.version) <= knownVersion) return false;
    let entry = this.latest.get(`${table}/${key}`);
    while (entry && Number(entry.row.version) > knownVersion) {
      if (!deviceId || entry.deviceId !== deviceId) return true;
      entry = entry.previous;
    }
    return entry === undefined;
  }

  /** Keeps the rows and only the given number of changes. Devices that were further behind need a new snapshot then. */
  compact(keep = 0): void {
    const cut = Math.max(0, this.feed.length - keep);
    const recent = this.feed.slice(cut);
    if (cut > 0 || this.feed.length === 0) {
      this.historyBegins = this.feed[cut - 1]?.time ?? this.now().toISOString();
    }
    this.feedStart = this.head - recent.length;
    this.feed = [];
    this.latest.clear();
    for (const entry of recent) this.publish(entry);
    this.file?.replace(this.lines());
  }

  close(): void {
    this.file?.close();
    this.events.removeAllListeners();
  }

  private readonly writer: Writer = {
    put: (table, changes) => this.write(table, changes, 1),
    derive: (table, changes) => this.write(table, changes, 0),
  };

  private write<T extends string>(table: T, changes: Row, step: number): RowOf<T> {
    if (!this.open && !this.isFilling) throw new Error('rows are written inside of change()');
    const key = keyOf(table, changes);
    const before: Row | undefined = this.get(table, key);
    if (!this.isFilling) checkColumns(changes);
    if (this.call?.merchantId) checkOwner(this.tables, this.call.merchantId, table, changes, before);
    const now = this.now().toISOString();
    const version = before ? Number(before.version) + step : 1;
    const row: Row = { ...before, created_at: now, updated_at: now, ...changes, version };
    // A later copy of the record may say something else: two devices can each have made it.
    if (before) row.created_at = before.created_at;
    this.tables.set(table, key, row);
    this.head += 1;
    this.open?.undo.push([table, key, before]);
    this.open?.entries.push(this.entryOf(table, key, row, now, this.open.deviceId));
    return row as RowOf<T>;
  }

  private entryOf(table: string, key: string, row: Row, time: string, deviceId?: string): FeedEntry {
    return { position: this.head, table, key, row, time, storeIds: outletsOf(this.tables, table, row), deviceId };
  }

  private cutLongHistory(): void {
    if (this.feed.length > MOST_CHANGES) this.compact(RECENT_CHANGES);
  }

  private publish(entry: FeedEntry): void {
    const name = `${entry.table}/${entry.key}`;
    entry.previous = this.latest.get(name);
    this.latest.set(name, entry);
    this.feed.push(entry);
  }

  private replay(line: LogLine): void {
    if ('kept' in line) {
      this.head = line.upTo;
      this.feedStart = line.upTo;
      this.historyBegins = line.begins;
      for (const [table, row] of line.kept) this.tables.set(table, keyOf(table, row), row);
      return;
    }
    for (const [table, row] of line.rows) {
      const key = keyOf(table, row);
      this.tables.set(table, key, row);
      this.head += 1;
      this.publish(this.entryOf(table, key, row, line.time, line.device));
    }
  }

  /** All rows as they are, and then the recent changes, which lead to the same rows again. */
  private *lines(): Generator<LogLine> {
    const about = { upTo: this.feedStart, begins: this.historyBegins ?? '' };
    for (const row of this.tables.everything()) yield { ...about, kept: [row] };
    for (const { position, time, deviceId, table, row } of this.feed) {
      yield { at: position, time, device: deviceId, rows: [[table, row]] };
    }
  }
}
