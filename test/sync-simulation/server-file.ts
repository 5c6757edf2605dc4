/*
 * Holds in memory what a store writes: numbered changes as a feed, and beside them one kept row
 * for each table and key. Cutting the feed moves its oldest changes among the kept rows, and
 * filling a store hands it both with the marks.
 */
import type { FeedMarks, StoredChange } from '../../server/data/merchant-file';
import type { Store } from '../../server/data/store';
import type { Stretch } from '../../server/data/stretches';

type StoreFile = Parameters<Store['keepIn']>[0];

/** The server's file, in memory: it can be copied, and a copy be put back. */
export class ServerFile implements StoreFile {
  private starts: Stretch[] = [];
  private kept = new Map<string, StoredChange>();
  private changes: StoredChange[] = [];
  private marks: FeedMarks = { head: 0, feedStart: 0, historyBegins: undefined };

  copy(): ServerFile {
    const copy = new ServerFile();
    // The containers are new but their entries are shared, which works because entries are
    // replaced here and not altered in place.
    copy.starts = [...this.starts];
    copy.kept = new Map(this.kept);
    copy.changes = [...this.changes];
    copy.marks = { ...this.marks };
    return copy;
  }

  fill(store: Store): void {
    store.restore(this.marks, [...this.kept.values(), ...this.changes]);
  }

  stretches = () => this.starts;
  begin(stretch: Stretch): void {
    // A new array, so that one handed out by stretches earlier doesn't grow.
    this.starts = [...this.starts, stretch];
  }

  write(changes: readonly StoredChange[]): void {
    for (const change of changes) {
      const { position, table, key, row, time, deviceId } = change;
      if (position > 0) this.changes.push({ position, table, key, row, time, deviceId });
      else this.keep(change);
    }
  }

  takeOffFeed(): void {}

  writeAll(kept: Iterable<StoredChange>, changes: readonly StoredChange[], marks: FeedMarks, stretch: Stretch): void {
    for (const row of kept) this.keep(row);
    this.write(changes);
    this.marks = marks;
    this.begin(stretch);
  }

  cut(marks: FeedMarks): void {
    // This must come before the filter, which drops these changes. With feedStart 5, positions 3
    // and 5 are kept and 8 stays on the feed.
    for (const change of this.changes) if (change.position <= marks.feedStart) this.keep(change);
    this.changes = this.changes.filter(({ position }) => position > marks.feedStart);
    this.marks = { ...marks };
  }

  close(): void {}

  private keep({ table, key, row }: StoredChange): void {
    // The last row for a key wins, so changes must come here oldest first.
    this.kept.set(`${table}/${key}`, { position: 0, table, key, row, time: '' });
  }
}
