import { bytesToHex } from '@noble/hashes/utils.js';
import { withLocalDb } from '@/db';
import { deleteAppState, readAppState, writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { readRecord } from '@/lib/values/server-row';
import { sha256 } from '@/platform/digest';

/**
 * Says that there are backups of this outbox, and which state of it the server has. It lives and dies with the database:
 * the empty outbox of a new one, after a reinstall or a lost file, doesn't show that what was backed up has been sent.
 */
const NOTE_KEY = 'rescue:backup_written';

/** The server may have lost its copy, and the rows that the changes refer to move on. */
const UPLOAD_AGAIN_AFTER_MS = 6 * 60 * 60_000;

const readNote = () => withLocalDb((db) => readAppState(db, NOTE_KEY));

export const hasWrittenBackup = async (): Promise<boolean> => (await readNote()) !== null;

/** With a fingerprint: the server has that state of the outbox, whole. */
export function noteBackup(fingerprint?: string): Promise<void> {
  const note = JSON.stringify(fingerprint ? { fingerprint, uploadedAt: Date.now() } : {});
  return withDbTransaction((db) => writeAppState(db, NOTE_KEY, note), 'rescue:note');
}

export function forgetBackup(): Promise<void> {
  return withDbTransaction((db) => deleteAppState(db, NOTE_KEY), 'rescue:forget');
}

export async function wasUploadedLately(fingerprint: string): Promise<boolean> {
  const note = readRecord(await readNote());
  const sinceMs = Date.now() - Number(note?.uploadedAt);
  return note?.fingerprint === fingerprint && sinceMs >= 0 && sinceMs < UPLOAD_AGAIN_AFTER_MS;
}

/** Leaves out what moves with every try to send a row: its counters and times. */
export async function queueFingerprint(storeId: string, items: readonly OutboxEntry[]): Promise<string> {
  const rows = items.map((row) => ({
    id: row.id,
    payload: row.payload,
    policy: row.retry_policy_reason,
    status: row.sync_status,
    author: row.created_by_user_id,
    error: row.last_error,
  }));
  return bytesToHex(await sha256(new TextEncoder().encode(JSON.stringify([storeId, rows]))));
}
