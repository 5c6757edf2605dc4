import { readAppState, writeAppState } from '@/db/app-state';
import type { LocalDb, ReadDb } from '@/db/driver/types';
import { isOplogCursorString, oplogCursorKeyForStore } from '@/db/marks/oplog-cursor';
import { newId } from '@/lib/ids';
import { lastPullAtKeyForStore } from '@/lib/sync/cycle/status-keys';

/** How far an outlet's changes are here, for both ways of pulling. What isn't given stays as it is. */
export interface PullPosition {
  /** In the change feed. */
  cursor?: string | null;
  /** By the server's clock, for the pull by time. */
  time?: string | null;
}

export async function writePullPosition(db: LocalDb, storeId: string, { cursor, time }: PullPosition): Promise<void> {
  if (cursor) await writeAppState(db, oplogCursorKeyForStore(storeId), cursor);
  if (time) await writeAppState(db, lastPullAtKeyForStore(storeId), time);
}

const snapshotIdKey = (storeId: string) => `sync:snapshot_id:${storeId}`;

/**
 * Another with each snapshot that is written. A download pauses sync only in its own tab: by this a pull in the leading
 * one learns that the pages which it wrote before are gone, and that its own position no longer holds.
 */
export const readSnapshotId = (db: ReadDb, storeId: string) => readAppState(db, snapshotIdKey(storeId));

/** Lets the pull go on where the snapshot ends. Call it in the snapshot's transaction: a pull may have been further. */
export async function placePullBehindSnapshot(db: LocalDb, storeId: string, snapshot: PullPosition): Promise<void> {
  await writeAppState(db, snapshotIdKey(storeId), newId());
  if (isOplogCursorString(snapshot.cursor)) return writePullPosition(db, storeId, snapshot);

  // Without a feed nothing would bring a change again that was still being saved as the snapshot was made: the time
  // only ever moves back.
  const pulledUntil = await readAppState(db, lastPullAtKeyForStore(storeId));
  const wasFurther = Date.parse(pulledUntil ?? '') > Date.parse(snapshot.time ?? '');
  if (wasFurther) await writePullPosition(db, storeId, { time: snapshot.time });
}
