/*
 * Writes one outlet's records to the local database in a fixed order inside a single transaction,
 * with the owner and the samples as optional steps. The time is read once and passed to the steps
 * that take one. The first step that throws ends the sequence: what was written is rolled back and
 * the error goes to the caller. The transaction runs as one queued turn, or with the token of a
 * turn that the caller holds.
 */
import { getLocalDb } from '@/db';
import { type QueueToken, withQueuedTransaction } from '@/db/db-queue';
import type { LocalDb } from '@/db/driver/types';
import { nowIso } from '@/lib/dates/time';
import type { ServerRow } from '@/lib/values/server-row';
import { ensureOwnerMembership, type OutletOwner } from './members';
import { ensureStoreSettings, type OutletRecord, setActiveStore, upsertStore } from './outlet';
import { upsertSampleProducts } from './sample-products';

interface BootstrapStoreOptions {
  owner?: OutletOwner | null;
  sampleProducts?: readonly ServerRow[] | null;
  /** A turn of the transaction queue that the caller holds already. */
  queueToken?: QueueToken | null;
}

/** Makes an outlet usable on this device without a snapshot: its own records, all of them or none. */
export async function bootstrapStore(
  outlet: OutletRecord,
  { owner, sampleProducts, queueToken }: BootstrapStoreOptions = {},
): Promise<void> {
  const now = nowIso();
  const samples = sampleProducts ?? [];
  log('bootstrapStore()', {
    id: outlet.id,
    name: outlet.name,
    currency: outlet.currency_code,
    owner: owner ? { id: owner.id, username: owner.username } : null,
    sampleProducts: samples.length,
    timestamp: now,
  });

  const write = async (db: LocalDb) => {
    // IMMEDIATE takes SQLite's write lock here, so a competing writer is met before the first row
    // is written and not halfway through.
    await db.execAsync('BEGIN IMMEDIATE TRANSACTION');
    try {
      await step(1, 'outlet', () => upsertStore(db, outlet, now));
      await step(2, 'settings', () => ensureStoreSettings(db, outlet, now));
      await step(3, 'active outlet', () => setActiveStore(db, outlet.id));
      await step(4, 'owner', owner && (() => ensureOwnerMembership(db, outlet.id, owner, now)));
      await step(5, 'samples', samples.length > 0 && (() => upsertSampleProducts(db, outlet.id, samples, now)));
      await step(6, 'commit', () => db.execAsync('COMMIT'));
    } catch (error) {
      console.error('[LocalStoreService] bootstrapStore() FAILED ✗', error);
      // A failing rollback is only logged. Were it to throw, it would hide the error that tells
      // which step went wrong.
      await db.execAsync('ROLLBACK').catch((failure) => console.warn('[LocalStoreService] Rollback failed', failure));
      throw error;
    }
  };
  await withQueuedTransaction(async () => write(await getLocalDb()), `bootstrapStore:${outlet.id}`, {
    ownBegin: true,
    queueToken,
  });
}

/**
 * A falsy `work` counts as skipped, so the log still numbers all six steps.
 */
async function step(number: number, name: string, work: (() => Promise<void>) | false | null | undefined) {
  if (!work) {
    log(`Step ${number}/6: ${name} skipped`);
    return;
  }
  log(`Step ${number}/6: ${name}…`);
  await work();
  log(`Step ${number}/6: ${name} ✓`);
}

function log(message: string, details?: object): void {
  console.info(`[LocalStoreService] ${message}`, ...(details ? [details] : []));
}
