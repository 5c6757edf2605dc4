import { type LocalDb, withLocalDb } from '@/db';
import type { SyncDeadLetterRow } from '@/db/schema/rows';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { isOnline } from '@/lib/network';
import { type DeadLetterRow, getSupportReports } from '../support-reports';
import { inPageTransaction } from './apply-changes';
import { changeOfDeadLetter, messageAfterFailure } from './dead-letters';
import { unlessOvertaken } from './overtaken';
import { closePage, openPage, readRowChanges } from './page';
import type { Outcome, RowChange } from './row-change';
import { TABLE_RULES } from './tables';

/** After so many failures a letter is reported to support and left alone until an update may have helped. */
const DEAD_LETTER_REPLAY_CAP = 6;
const REPLAY_BATCH = 500;

export interface DeadLetterReplaySummary {
  attempted: number;
  /** Letters settled: their change was applied, or the row here is newer. */
  replayed: number;
  failed: number;
  exhausted: number;
  skippedOffline: boolean;
  replayedTables: string[];
}

const NOTHING_REPLAYED: DeadLetterReplaySummary = {
  attempted: 0,
  replayed: 0,
  failed: 0,
  exhausted: 0,
  skippedOffline: false,
  replayedTables: [],
};

/** Tries the changes again that this device could not take in before. Never fails: it is only done again later. */
export async function runSilentDeadLetterReplay(): Promise<DeadLetterReplaySummary> {
  if (!(await isOnline())) return { ...NOTHING_REPLAYED, skippedOffline: true };
  try {
    if (!(await isAnyDue())) return NOTHING_REPLAYED;
    const { summary, exhausted } = await replayPendingDeadLetters();
    if (exhausted.length > 0) await reportToSupport(exhausted);
    return summary;
  } catch (error) {
    console.warn('[backgroundSync] DLQ replay failed', error);
    return NOTHING_REPLAYED;
  }
}

async function isAnyDue(): Promise<boolean> {
  const due = await withLocalDb((db) =>
    db.getFirstAsync('SELECT 1 FROM sync_dead_letters WHERE replay_count < ? LIMIT 1', [DEAD_LETTER_REPLAY_CAP]),
  );
  return due !== null;
}

async function reportToSupport(letters: readonly DeadLetterRow[]): Promise<void> {
  try {
    await getSupportReports()?.reportDeadLetters(letters);
    console.warn('[backgroundSync] Exhausted DLQ rows reported to support', letters.length);
  } catch (error) {
    console.warn('[backgroundSync] Failed to enqueue exhausted DLQ support report', error);
  }
}

interface Replay {
  summary: DeadLetterReplaySummary;
  /** Letters that have just failed for the last time. */
  exhausted: DeadLetterRow[];
}

async function replayPendingDeadLetters(): Promise<Replay> {
  const storeId = await secureStorage.getCurrentStoreId();
  const replay = await inPageTransaction('pull:dlq-replay', async (db, apply) => {
    await purgeHeldStock(db);
    const letters = await chooseLetters(db, storeId);
    const changes = [...letters.keys()];
    const page = await openPage(db, changes, { storeId, replaysDeadLetters: true });
    const outcomes = await unlessOvertaken(apply, { werePutOff: true })(page, changes);
    await closePage(page);
    return settleLetters(db, letters, outcomes);
  });
  const { attempted, replayed, failed, exhausted } = replay.summary;
  if (replayed + exhausted > 0) {
    console.log('[backgroundSync] DLQ replay finished', { attempted, replayed, failed, exhausted });
  }
  return replay;
}

/** Older versions put stock changes off. The server's figures have changed since; what is unsent is added to them now. */
async function purgeHeldStock(db: LocalDb): Promise<void> {
  const { changes } = await db.runAsync(
    "DELETE FROM sync_dead_letters WHERE table_name = 'inventory' AND error_message LIKE 'DEFERRED_PENDING_LOCAL:%'",
  );
  if (changes > 0) console.warn('[backgroundSync] Purged all stale deferred inventory DLQ rows', changes);
}

type Letter = Pick<SyncDeadLetterRow, 'id' | 'table_name' | 'operation' | 'payload' | 'error_message' | 'replay_count'>;

/**
 * The oldest letters that nothing unsent holds back; those that are held don't keep the others from their turn. Their
 * order is that of writing: the times are this device's, and its clock may have been set back since.
 */
async function chooseLetters(db: LocalDb, storeId: string | null): Promise<Map<RowChange, Letter>> {
  const chosen = new Map<RowChange, Letter>();
  for (let offset = 0; chosen.size < REPLAY_BATCH; offset += REPLAY_BATCH) {
    const letters = await db.getAllAsync<Letter>(
      `SELECT id, table_name, operation, payload, error_message, replay_count FROM sync_dead_letters
       WHERE replay_count < ? AND table_name IN (SELECT value FROM json_each(?))
       ORDER BY rowid LIMIT ? OFFSET ?`,
      // Changes of tables that only a later version knows wait for it.
      [DEAD_LETTER_REPLAY_CAP, JSON.stringify([...TABLE_RULES.keys()]), REPLAY_BATCH, offset],
    );
    const changes = readRowChanges(letters.map(changeOfDeadLetter), storeId);
    const page = await openPage(db, changes, { storeId, replaysDeadLetters: true });
    for (const [index, change] of changes.entries()) {
      const letter = letters[index];
      const isHeld = TABLE_RULES.get(change.table)?.isHeld(page, change);
      if (letter && !isHeld && chosen.size < REPLAY_BATCH) chosen.set(change, letter);
    }
    if (letters.length < REPLAY_BATCH) break;
  }
  return chosen;
}

async function settleLetters(
  db: LocalDb,
  letters: ReadonlyMap<RowChange, Letter>,
  outcomes: ReadonlyMap<RowChange, Outcome>,
): Promise<Replay> {
  const settled: Letter[] = [];
  const failed: DeadLetterRow[] = [];
  for (const [change, letter] of letters) {
    const outcome = outcomes.get(change);
    if (outcome === 'applied') settled.push(letter);
    else failed.push(bookFailure(letter, typeof outcome === 'object' ? outcome.error : 'Replay skipped or deferred'));
  }
  await db.runRowsAsync(
    'DELETE FROM sync_dead_letters WHERE id = ?',
    settled.map(({ id }) => [id]),
  );
  const isLast = ({ replay_count }: DeadLetterRow) => (replay_count ?? 0) >= DEAD_LETTER_REPLAY_CAP;
  await db.runRowsAsync(
    `UPDATE sync_dead_letters SET replay_count = ?, error_message = ?,
       support_reported_at = COALESCE(support_reported_at, ?) WHERE id = ?`,
    failed.map((letter) => [
      letter.replay_count ?? 0,
      letter.error_message ?? null,
      isLast(letter) ? nowIso() : null,
      letter.id,
    ]),
  );
  const exhausted = failed.filter(isLast);
  return {
    exhausted,
    summary: {
      attempted: letters.size,
      replayed: settled.length,
      failed: failed.length,
      exhausted: exhausted.length,
      skippedOffline: false,
      replayedTables: [...new Set(settled.map((letter) => letter.table_name))],
    },
  };
}

function bookFailure(letter: Letter, failure: string): DeadLetterRow {
  const { id, table_name, operation } = letter;
  const error_message = messageAfterFailure(letter, failure);
  return { id, table_name, operation, error_message, replay_count: (letter.replay_count ?? 0) + 1 };
}
