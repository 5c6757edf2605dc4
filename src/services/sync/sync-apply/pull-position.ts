import { readAppState, writeAppState } from '@/db/app-state';
import type { LocalDb, ReadDb } from '@/db/driver/types';
import { compareOplogCursors, isOplogCursorString, OPLOG_START, oplogCursorKeyForStore } from '@/db/marks/oplog-cursor';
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

async function readPullPosition(db: ReadDb, storeId: string) {
  const cursor = await readAppState(db, oplogCursorKeyForStore(storeId));
  const time = await readAppState(db, lastPullAtKeyForStore(storeId));
  return { cursor: isOplogCursorString(cursor) ? cursor : OPLOG_START, time };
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

  // Without a feed nothing would bring a change again that was still being saved as the snapshot was made.
  await moveBack(db, storeId, { time: snapshot.time });
}

/** The position only ever moves back. True when the pull had been further. */
async function moveBack(db: LocalDb, storeId: string, { cursor, time }: PullPosition): Promise<boolean> {
  const reached = await readPullPosition(db, storeId);
  const isFurther = Boolean(cursor) && compareOplogCursors(reached.cursor, cursor) > 0;
  const isLater = Date.parse(reached.time ?? '') > Date.parse(time ?? '');
  await writePullPosition(db, storeId, { cursor: isFurther ? cursor : null, time: isLater ? time : null });
  return isFurther || isLater;
}

/**
 * For who is about to ask the server for a part of the outlet. Sync goes on meanwhile, and what it brings may be newer
 * than the answer. So the function that this gives belongs into the transaction that writes the last of it: the pull then
 * brings once more what came since. It answers whether there is any.
 */
export async function notePullPosition(db: ReadDb, storeId: string): Promise<(db: LocalDb) => Promise<boolean>> {
  const before = await readPullPosition(db, storeId);
  return async (tx) => {
    // An outlet that was never downloaded has none, and must go on saying so.
    if (await readSnapshotId(tx, storeId)) await writeAppState(tx, snapshotIdKey(storeId), newId());
    return moveBack(tx, storeId, before);
  };
}
