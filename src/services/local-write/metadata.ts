/*
 * Keeps the version and last change of synced records in sync_metadata. Each writer first looks
 * for the record's row by type and id and reuses that row's own id, since the upserts recognise a
 * conflict by id alone. Single writes join the caller's transaction or open one, so that lookup
 * and write stay together; reads take the caller's handle or borrow one.
 */
import { type LocalDb, type ReadDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import type { SyncMetadataRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';

/** The version, checksum and author of a synced record's last change. */
export interface RecordMetadata {
  entityType: string;
  entityId: string;
  version?: number;
  checksum?: string | null;
  lastModifiedAt?: string;
  lastModifiedBy?: string | null;
}

/** Replaces what was known of the record, and gives the row's id. With `db` it is part of the caller's transaction. */
export function upsertMetadata(record: RecordMetadata, db?: LocalDb): Promise<string> {
  // Fields left out aren't kept from the old row: without them the version goes back to 1, and
  // checksum and author become null.
  const { entityType, entityId, version = 1, checksum = null, lastModifiedBy = null } = record;
  return inTransaction(db, `metadata:${entityId}`, async (tx) => {
    const id = await metadataId(tx, entityType, entityId);
    await tx.runAsync(
      `INSERT OR REPLACE INTO sync_metadata
         (id, entity_type, entity_id, version, checksum, last_modified_at, last_modified_by)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      [id, entityType, entityId, version, checksum, record.lastModifiedAt ?? nowIso(), lastModifiedBy],
    );
    return id;
  });
}

/**
 * The first change of an unknown record stores version 1; after that 4 becomes 5, and a null
 * version becomes 1. Checksum and author stay as they were.
 */
export async function incrementVersion(entityType: string, entityId: string, db?: LocalDb): Promise<void> {
  await inTransaction(db, `metadata:${entityId}`, async (tx) =>
    tx.runAsync(
      `INSERT INTO sync_metadata (id, entity_type, entity_id, version, last_modified_at) VALUES (?, ?, ?, 1, ?)
       ON CONFLICT(id) DO UPDATE SET version = COALESCE(version, 0) + 1, last_modified_at = excluded.last_modified_at`,
      [await metadataId(tx, entityType, entityId), entityType, entityId, nowIso()],
    ),
  );
}

/** One version more for each record, with the time and the author of the change, in one statement. */
export async function noteChanges(
  db: LocalDb,
  changes: readonly { entityType: string; entityId: string; at: string; by: string | null }[],
): Promise<void> {
  // The id is chosen inside the SQL by the same rule as in `metadataId`. The two must agree, or a
  // record could end up with two rows. The checksum isn't touched.
  await db.runRowsAsync(
    `INSERT INTO sync_metadata (id, entity_type, entity_id, version, last_modified_at, last_modified_by)
     VALUES (COALESCE((SELECT id FROM sync_metadata WHERE entity_type = ?1 AND entity_id = ?2), ?1 || ':' || ?2), ?1, ?2, 1, ?3, ?4)
     ON CONFLICT(id) DO UPDATE SET version = COALESCE(version, 0) + 1, last_modified_at = ?3, last_modified_by = ?4`,
    changes.map(({ entityType, entityId, at, by }) => [entityType, entityId, at, by]),
  );
}

/** Rows that came with the outlet keep the ids that the server gave them. */
async function metadataId(db: LocalDb, entityType: string, entityId: string): Promise<string> {
  // A record without a row gets an id made of both parts, so type "product" and id "7" give
  // "product:7".
  return (await readMetadata(db, entityType, entityId))?.id ?? `${entityType}:${entityId}`;
}

const readMetadata = (db: ReadDb, entityType: string, entityId: string) =>
  db.getFirstAsync<SyncMetadataRow>('SELECT * FROM sync_metadata WHERE entity_type = ? AND entity_id = ?', [
    entityType,
    entityId,
  ]);

export function getMetadata(entityType: string, entityId: string, db?: LocalDb): Promise<SyncMetadataRow | null> {
  return db ? readMetadata(db, entityType, entityId) : withLocalDb((own) => readMetadata(own, entityType, entityId));
}

/**
 * An empty type counts as none and lists everything.
 */
export function listMetadata(entityType?: string): Promise<SyncMetadataRow[]> {
  return withLocalDb((db) =>
    entityType
      ? db.getAllAsync<SyncMetadataRow>('SELECT * FROM sync_metadata WHERE entity_type = ?', [entityType])
      : db.getAllAsync<SyncMetadataRow>('SELECT * FROM sync_metadata'),
  );
}

/** Empties the outbox, unsent changes included, and forgets all versions. */
export function clearAll(): Promise<{ queue: number; metadata: number }> {
  // One transaction for both tables, so that neither is emptied without the other. The counts are
  // of deleted rows.
  return withDbTransaction(async (db) => {
    const queue = await db.runAsync('DELETE FROM sync_queue');
    const metadata = await db.runAsync('DELETE FROM sync_metadata');
    return { queue: queue.changes, metadata: metadata.changes };
  }, 'outbox:clear-all');
}

/**
 * With a handle the work runs directly, the label goes unused, and commit or rollback is left to
 * the caller.
 */
function inTransaction<T>(db: LocalDb | undefined, label: string, work: (db: LocalDb) => Promise<T>): Promise<T> {
  return db ? work(db) : withDbTransaction(work, label);
}
