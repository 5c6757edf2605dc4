/*
 * Stores each outlet's marks as text in `app_state`, under a prefix followed by the outlet's id.
 * The times and the snooze are read through `readMark`, which opens the local database itself, and
 * are written in queued transactions. A verification ends the unverified spell that
 * `markUnverifiedAttempt` began. The count of freed orders works on the caller's `db` instead, so
 * it can share a transaction with the caller's other work.
 */
import { filledText, readRecord } from '@/lib/values/server-row';
import { deleteAppState, readAppState, writeAppState } from '../app-state';
import { withDbTransaction } from '../db-queue';
import type { LocalDb, ReadDb } from '../driver/types';
import { withLocalDb } from '../index';

// What the checks for drift remember of an outlet over a restart. A mark that can't be read counts as absent.

export const ANOMALY_SNOOZE_KEY_PREFIX = 'sync:anomaly_snooze:';
export const LAST_VERIFIED_KEY_PREFIX = 'sync:anomaly_last_verified_at:';
export const FIRST_UNVERIFIED_KEY_PREFIX = 'sync:anomaly_first_unverified_at:';

export const anomalySnoozeKeyForStore = (storeId: string): string => ANOMALY_SNOOZE_KEY_PREFIX + storeId;
export const lastVerifiedKeyForStore = (storeId: string): string => LAST_VERIFIED_KEY_PREFIX + storeId;
export const firstUnverifiedKeyForStore = (storeId: string): string => FIRST_UNVERIFIED_KEY_PREFIX + storeId;

const readMark = (key: string) => withLocalDb((db) => readAppState(db, key)).catch(() => null);

async function readTime(key: string): Promise<number | null> {
  // A null becomes 0 and text that isn't a number becomes NaN; the check below turns both into
  // null.
  const ms = Number(await readMark(key));
  return Number.isFinite(ms) && ms > 0 ? ms : null;
}

export const readLastVerifiedAtMs = (storeId: string) => readTime(lastVerifiedKeyForStore(storeId));
export const readFirstUnverifiedAtMs = (storeId: string) => readTime(firstUnverifiedKeyForStore(storeId));

export function stampLastVerifiedAt(storeId: string, atMs = Date.now()): Promise<void> {
  // Both changes share one transaction, so a fresh verification can't be stored beside the start
  // of a spell that it ended.
  return withDbTransaction(async (db) => {
    await writeAppState(db, lastVerifiedKeyForStore(storeId), String(atMs));
    await deleteAppState(db, firstUnverifiedKeyForStore(storeId));
  }, 'anomaly:verified');
}

export async function markUnverifiedAttempt(storeId: string, nowMs = Date.now()): Promise<void> {
  // The first time stands: attempts at 1000 and 2000 leave 1000, until `stampLastVerifiedAt`
  // deletes it.
  if ((await readFirstUnverifiedAtMs(storeId)) !== null) return;
  const key = firstUnverifiedKeyForStore(storeId);
  await withDbTransaction((db) => writeAppState(db, key, String(nowMs)), 'anomaly:unverified');
}

export interface AnomalySnooze {
  version: 1;
  fingerprint: string;
  snoozedUntilMs: number;
}

export function parsePersistedAnomalySnooze(stored: string | null): AnomalySnooze | null {
  const { version, fingerprint: sent, snoozedUntilMs } = readRecord(stored) ?? {};
  const fingerprint = filledText(sent);
  // An end in the past passes too; whether the snooze has run out is for the caller to judge.
  const hasEnd = typeof snoozedUntilMs === 'number' && Number.isFinite(snoozedUntilMs);
  return version === 1 && fingerprint && hasEnd ? { version, fingerprint, snoozedUntilMs } : null;
}

export async function readAnomalySnooze(storeId: string): Promise<AnomalySnooze | null> {
  return parsePersistedAnomalySnooze(await readMark(anomalySnoozeKeyForStore(storeId)));
}

export function writeAnomalySnooze(storeId: string, snooze: AnomalySnooze): Promise<void> {
  const key = anomalySnoozeKeyForStore(storeId);
  return withDbTransaction((db) => writeAppState(db, key, JSON.stringify(snooze)), 'anomaly:snooze');
}

export function clearAnomalySnooze(storeId: string): Promise<void> {
  return withDbTransaction((db) => deleteAppState(db, anomalySnoozeKeyForStore(storeId)), 'anomaly:snooze');
}

const freedOrdersKey = (storeId: string) => `sync:freed_orders:${storeId}`;

/** Online orders that were deleted here to free space. The server still counts them. */
export const readFreedOrders = async (db: ReadDb, storeId: string): Promise<number> =>
  Number(await readAppState(db, freedOrdersKey(storeId)));

/**
 * Adds to the stored count: 3 with a `count` of 2 becomes 5, and no mark counts as 0. It reads
 * before it writes and opens no transaction itself.
 */
export async function noteFreedOrders(db: LocalDb, storeId: string, count: number): Promise<void> {
  await writeAppState(db, freedOrdersKey(storeId), String((await readFreedOrders(db, storeId)) + count));
}

/** A download brings them back. */
export const forgetFreedOrders = (db: LocalDb, storeId: string): Promise<void> =>
  deleteAppState(db, freedOrdersKey(storeId));
