import { EventEmitter } from 'node:events';
import { outletsOf } from './audience';
import type { FeedMarks, MerchantFile, StoredChange } from './merchant-file';
import { checkColumns, checkLength, checkOwner } from './row-checks';
import { RowTables } from './row-tables';
import type { Json, Row, RowOf } from './rows';
import { beginAfterLoss, cursorText, type Gap, nextStretch, readCursor, type Stretch } from './stretches';
import { isOnFeed, keyOf } from './tables';

/** Who makes a change. A device isn't told about its own. */
export interface Origin {
  userId?: string;
  deviceId?: string;
}

/** One written row, in the order of writing. */
export interface FeedEntry extends StoredChange {
  /** The outlets that see it. */
  storeIds: readonly string[];
  /** The row before this change. */
  before?: Row;
  /** What changed it then, as far as the history goes. */
  previous?: FeedEntry;
}

export interface Writer {
  /** Stores the given columns over those the row has, raises its version and puts it on the feed. */
  put<T extends string>(table: T, row: Partial<RowOf<T>> & Row): RowOf<T>;
  /** The same for figures that the server works out: nobody's edit is outdated by them, so the version stays. */
  derive<T extends string>(table: T, row: Partial<RowOf<T>> & Row): RowOf<T>;
}

type StoreFile = Pick<MerchantFile, 'stretches' | 'begin' | 'write' | 'takeOffFeed' | 'writeAll' | 'cut' | 'close'>;

interface OpenChange {
  entries: FeedEntry[];
  undo: [table: string, key: string, before: Row | undefined][];
  deviceId: string | undefined;
}

/**
 * So many changes are remembered when the history is cut; devices that missed more need a new snapshot. One reset of the
 * largest outlet has to fit: its tills missed nothing else.
 */
const RECENT_CHANGES = 50_000;
const MOST_CHANGES = 3 * RECENT_CHANGES;

/** All that the server knows: rows in memory, from which every call is answered, and every change on disk. */
export class Store {
  private readonly tables = new RowTables();
  private feed: FeedEntry[] = [];
  private readonly latest = new Map<string, FeedEntry>();
  private readonly events = new EventEmitter();
  private file: StoreFile | undefined;
  /** Changes in a file whose tables an earlier version told devices of. */
  private offFeed: StoredChange[] = [];
  private clock: () => Date;
  private open: OpenChange | undefined;
  private isFilling = false;
  /** The call that is being answered, and the merchant in whose name it writes. */
  private call: { merchantId?: string } | undefined;
  /** The starts of the server, this one last. */
  private stretches: Stretch[] = [];
  private isRestored = false;
  /** Tills may know later versions than a copy has. None is given out twice: an edit by the lost row would pass for a new one. */
  private leastVersion = 0;

  /** The position of the last change. */
  head = 0;
  /** Changes up to here are no longer on the feed; only their outcome is known. */
  feedStart = 0;
  /** Since when every change is on the feed; undefined when all are. */
  historyBegins: string | undefined;

  constructor(options: { now: () => Date }) {
    this.clock = options.now;
    this.stretches.push(nextStretch([], this.now(), { from: 0, lastTaken: null }));
  }

  /** Takes over what an earlier run left: first the rows as they were, then the changes after them. */
  restore(marks: FeedMarks, rows: Iterable<StoredChange>): void {
    Object.assign(this, marks);
    this.isRestored = true;
    for (const { position, table, key, row, time, deviceId } of rows) {
      const before = this.tables.get(table, key);
      this.tables.set(table, key, row);
      this.head = Math.max(this.head, position);
      const change = { position, table, key, row, time, deviceId };
      if (position && isOnFeed(table)) this.publish({ ...this.entryOf(change), before });
      else if (position) this.offFeed.push(change);
    }
  }

  /** From now on every change is on disk before anybody hears of it. A file that is `new` first gets all there is. */
  keepIn(file: StoreFile, { isNew }: { isNew: boolean }): void {
    const earlier = file.stretches();
    const end = { from: this.head, lastTaken: this.isRestored ? this.lastTaken(earlier) : null };
    const stretch = nextStretch(earlier, this.now(), end);
    if (isNew) file.writeAll(this.allRows(), this.feed, this.marks(), stretch);
    else file.begin(stretch);
    this.stretches = [...earlier, stretch];
    if (this.isRestored) this.leastVersion = stretch.began;
    if (!isNew && this.offFeed.length > 0) file.takeOffFeed(this.offFeed);
    this.offFeed = [];
    this.file = file;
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
    return this.tables.having(table, 'store_id', storeId);
  }

  /** The rows that have this value in a column: no slower however many others there are. */
  having<T extends string>(table: T, column: string, value: Json | undefined): RowOf<T>[] {
    return this.tables.having(table, column, value);
  }

  /** For a long reading: the first question of its kind would hold up everybody while its index is made. */
  prepare(table: string, column: string, pause: () => Promise<void>): Promise<void> {
    return this.tables.prepare(table, column, pause);
  }

  ofProduct<T extends string>(table: T, productId: string): RowOf<T>[] {
    return this.tables.having(table, 'product_id', productId);
  }

  /**
   * The one road by which anything is written. All rows of `work` are stored, or none when it throws; afterwards they
   * are on the disk and on the feed, and whoever listens hears of them.
   */
  change<T>({ deviceId }: Origin, work: (writer: Writer) => T): T {
    if (this.open || this.isFilling) return work(this.writer);
    const open: OpenChange = { entries: [], undo: [], deviceId };
    const start = this.head;
    this.open = open;
    let result: T;
    try {
      result = work(this.writer);
      if (open.entries.length > 0) this.file?.write(open.entries);
    } catch (error) {
      for (const [table, key, before] of open.undo.reverse()) this.tables.set(table, key, before);
      this.head = start;
      throw error;
    } finally {
      this.open = undefined;
    }
    for (const entry of open.entries) if (isOnFeed(entry.table)) this.publish(entry);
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
    if (this.file) throw new Error('a store is filled before it is kept in a file');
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

  cursorAt(position = this.head): string {
    return cursorText(this.stretches.at(-1) as Stretch, position);
  }

  /** Where a device stands that shows this cursor, if the feed goes on from there, and what may be lost of its work. */
  readCursor(cursor: string): { position?: number; lost: Gap[] } {
    const { position, lost } = readCursor(this.stretches, cursor);
    const isServed = position !== undefined && position >= this.feedStart && position <= this.head;
    return { position: isServed ? position : undefined, lost };
  }

  /**
   * The row as it was when the server came back without something that it had taken at that time. Undefined where nothing
   * can have been lost then.
   */
  rowAfterLoss(table: string, key: string, takenAt: string): { row: Row | undefined } | undefined {
    const stretch = beginAfterLoss(this.stretches, takenAt);
    if (!stretch) return undefined;
    let row: Row | undefined = this.get(table, key);
    let entry = this.latest.get(`${table}/${key}`);
    for (; entry && entry.position > stretch.from; entry = entry.previous) row = entry.before;
    // Once the changes since are cut, the version still tells that there were some. What they changed nobody knows.
    const isChanged = stretch.from < this.feedStart && Number(row?.version) >= stretch.began;
    return { row: isChanged ? {} : row };
  }

  /** What an outlet has not seen yet, oldest first. */
  changesAfter(position: number, storeId: string, limit: number): FeedEntry[] {
    const found: FeedEntry[] = [];
    for (let index = this.feedIndexAfter(position); index < this.feed.length; index++) {
      const entry = this.feed[index];
      if (!entry?.storeIds.includes(storeId)) continue;
      found.push(entry);
      if (found.length >= limit) break;
    }
    return found;
  }

  /** False for a change that a later one of the same row has replaced. */
  isNewest({ table, key, position }: FeedEntry): boolean {
    return this.latest.get(`${table}/${key}`)?.position === position;
  }

  /** Every row that an outlet sees as it is now, for a device that missed changes which are no longer on the feed. */
  rowsSeenBy(storeId: string): FeedEntry[] {
    const time = this.now().toISOString();
    return [...this.allRows()]
      .map((row) => this.entryOf({ ...row, position: this.head, time }))
      .filter((entry) => entry.storeIds.includes(storeId));
  }

  /** Whether another device wrote the row after the version that this one knew. */
  changedByOthers(table: string, key: string, knownVersion: number, deviceId: string | undefined): boolean {
    const current = this.get(table, key);
    if (!current || Number(current.version) <= knownVersion) return false;
    let entry = this.latest.get(`${table}/${key}`);
    while (entry && Number(entry.row.version) > knownVersion) {
      if (!deviceId || entry.deviceId !== deviceId) return true;
      // The history may begin with this very change.
      if (Number(entry.before?.version) <= knownVersion) return false;
      entry = entry.previous;
    }
    return entry === undefined;
  }

  /** The row as a device knew it. Undefined once the changes since have been cut. */
  rowAt(table: string, key: string, knownVersion: number): Row | undefined {
    let entry = this.latest.get(`${table}/${key}`);
    while (entry && Number(entry.row.version) > knownVersion) entry = entry.previous;
    return entry?.row;
  }

  /** Keeps the rows and only the given number of changes. Devices that were further behind need a new snapshot then. */
  compact(keep = 0): void {
    const cut = Math.max(0, this.feed.length - keep);
    const lastCut = this.feed[cut - 1];
    const marks = this.marks();
    if (this.feed.length === 0) Object.assign(marks, { feedStart: this.head, historyBegins: this.now().toISOString() });
    else if (lastCut) Object.assign(marks, { feedStart: lastCut.position, historyBegins: lastCut.time });
    this.file?.cut(marks);
    Object.assign(this, marks);
    const recent = this.feed.slice(cut);
    this.feed = [];
    this.latest.clear();
    for (const entry of recent) this.publish(entry);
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
    const version = before ? Math.max(Number(before.version) + step, step * this.leastVersion) : 1;
    const row: Row = { ...before, created_at: now, updated_at: now, ...changes, version };
    if (!this.isFilling && isOnFeed(table)) checkLength(row);
    // A later copy of the record may say something else: two devices can each have made it.
    if (before) row.created_at = before.created_at;
    this.tables.set(table, key, row);
    this.open?.undo.push([table, key, before]);
    const position = isOnFeed(table) ? ++this.head : 0;
    const change = { position, table, key, row, time: now, deviceId: this.open?.deviceId };
    this.open?.entries.push({ ...this.entryOf(change), before });
    return row as RowOf<T>;
  }

  private entryOf(change: StoredChange): FeedEntry {
    return { ...change, storeIds: outletsOf(this.tables, change.table, change.row) };
  }

  /** Every change that is taken from a device leaves a row behind. Without one, nothing was taken until the start. */
  private lastTaken(earlier: readonly Stretch[]): string {
    let last = earlier.at(-1)?.began ?? Date.parse(this.historyBegins ?? '1970-01-01');
    for (const row of this.all('sync_operations')) last = Math.max(last, Date.parse(String(row.updated_at)) || 0);
    return new Date(last).toISOString();
  }

  private marks(): FeedMarks {
    return { head: this.head, feedStart: this.feedStart, historyBegins: this.historyBegins };
  }

  private *allRows(): Generator<StoredChange> {
    for (const [table, row] of this.tables.everything())
      yield { position: 0, table, key: keyOf(table, row), row, time: '' };
  }

  /** Where on the feed the changes after a position begin. */
  private feedIndexAfter(position: number): number {
    let [low, high] = [0, this.feed.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (Number(this.feed[middle]?.position) > position) high = middle;
      else low = middle + 1;
    }
    return low;
  }

  private cutLongHistory(): void {
    if (this.feed.length <= MOST_CHANGES) return;
    try {
      this.compact(RECENT_CHANGES);
    } catch (error) {
      // The change before it stands, and the next one tries again.
      console.error('The change feed could not be shortened:', error);
    }
  }

  private publish(entry: FeedEntry): void {
    const name = `${entry.table}/${entry.key}`;
    entry.previous = this.latest.get(name);
    this.latest.set(name, entry);
    this.feed.push(entry);
  }
}
