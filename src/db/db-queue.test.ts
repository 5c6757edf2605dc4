/*
 * Checks that work on the one shared connection is queued, kept whole and kept apart. The tests
 * write ids into a scratch table `notes` and read them back in the order of insertion, or record
 * steps to show who ran when. They go from single transactions through nested ones and work with
 * its own BEGIN to the exclusive writer, which shuts the others out. Nested work has to pass on
 * the token it was given, since that is how the queue knows it belongs to the turn under way.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import {
  beginTrackedTransaction,
  bindTransactionDb,
  dbQueue,
  endTrackedTransaction,
  isDbTransactionOpen,
  type QueueToken,
  withDbTransaction,
  withQueuedTransaction,
} from './db-queue';
import { withDbTurn } from './db-turn';
import { acquireExclusiveWriter, forceReleaseExclusiveWriter, isExclusiveDbAccessActive } from './exclusive-writer';
import { getLocalDb, type LocalDb, withExclusiveDbAccess, withLocalDb } from './index';
import { useTestDb } from './testing';

useTestDb();

beforeEach(async () => {
  const db = await getLocalDb();
  await db.execAsync('CREATE TABLE notes (id TEXT PRIMARY KEY)');
});

const write = (db: LocalDb, id: string) => db.runAsync('INSERT INTO notes (id) VALUES (?)', [id]);

async function notes(): Promise<string[]> {
  const db = await getLocalDb();
  const rows = await db.getAllAsync<{ id: string }>('SELECT id FROM notes ORDER BY rowid');
  return rows.map((row) => row.id);
}

/** Lets everything go on that isn't waiting for something. */
const settle = () => new Promise((resolve) => setTimeout(resolve, 0));

describe('withDbTransaction', () => {
  it('keeps all of a work or nothing, and goes on after a failure', async () => {
    // Both works are asked for before either is awaited, so the second is already in the queue
    // when the first fails and rolls back.
    const failed = withDbTransaction(async (db) => {
      await write(db, 'sale');
      throw new Error('no receipt number');
    });
    const done = withDbTransaction(async (db) => {
      await write(db, 'sale 2');
      await write(db, 'outbox 2');
      return 'sold';
    });
    await expect(failed).rejects.toThrow('no receipt number');
    expect(await done).toBe('sold');
    expect(await notes()).toEqual(['sale 2', 'outbox 2']);
  });

  it('runs one work at a time, in the order they were asked for', async () => {
    const steps: string[] = [];
    const slow = (name: string) =>
      withDbTransaction(async () => {
        steps.push(`${name} starts`);
        // Gives the other works a chance to start in between, which they would take if the queue
        // didn't hold them back.
        await settle();
        steps.push(`${name} ends`);
      });
    await Promise.all([slow('a'), slow('b'), slow('c')]);
    expect(steps).toEqual(['a starts', 'a ends', 'b starts', 'b ends', 'c starts', 'c ends']);
  });

  it('reports a commit that fails, and leaves nothing open', async () => {
    const db = await getLocalDb();
    // The deferred reference is checked at COMMIT, so the insert succeeds and the commit fails.
    // SQLite leaves the transaction open after that, and it takes the ROLLBACK in `runTransaction`
    // to close it.
    await db.execAsync(`CREATE TABLE lines (note TEXT REFERENCES notes(id) DEFERRABLE INITIALLY DEFERRED)`);
    await expect(withDbTransaction((tx) => tx.runAsync("INSERT INTO lines (note) VALUES ('missing')"))).rejects.toThrow(
      'FOREIGN KEY',
    );
    expect(await db.isInTransactionAsync()).toBe(false);
    await withDbTransaction((tx) => write(tx, 'next'));
    expect(await notes()).toEqual(['next']);
  });

  it('writes nothing more once SQLite has given the transaction up', async () => {
    const db = await getLocalDb();
    // What a full disk does, too: the statement fails and the whole transaction is gone.
    await db.execAsync(
      "CREATE TRIGGER full BEFORE INSERT ON notes WHEN NEW.id = 'big' BEGIN SELECT RAISE(ROLLBACK, 'disk full'); END",
    );
    const sale = withDbTransaction(async (tx) => {
      await write(tx, 'first');
      // The work swallows this error, but the handle then finds no open transaction and marks it
      // as failed. Without that mark `after` would be committed by itself, and the work would seem
      // to have succeeded.
      await write(tx, 'big').catch(() => {});
      await write(tx, 'after').catch(() => {});
    });
    await expect(sale).rejects.toThrow('gave up');
    expect(await notes()).toEqual([]);
  });

  it('refuses calls that come after the end', async () => {
    let late: LocalDb | null = null;
    await withDbTransaction(async (db) => {
      late = db;
    });
    // The transaction is marked as ended before its COMMIT, so the handle that was kept refuses
    // the call instead of writing outside it.
    await expect(write(late ?? (await getLocalDb()), 'late')).rejects.toThrow('not awaited');
  });

  it('clears away a transaction that nobody ended', async () => {
    const db = await getLocalDb();
    // This BEGIN goes past the queue, so it isn't tracked. `begin` fails on it, sees an open
    // transaction without an owner, rolls it back together with `lost` and begins again.
    await db.execAsync('BEGIN');
    await write(db, 'lost');
    await withDbTransaction((tx) => write(tx, 'kept'));
    expect(await notes()).toEqual(['kept']);
  });
});

describe('nested work', () => {
  it('commits or rolls back with the outer work', async () => {
    const sell = (fail: boolean) =>
      withDbTransaction(async (db, tx) => {
        await write(db, `sale ${fail}`);
        // The inner work runs in a savepoint of the outer transaction. Releasing it commits
        // nothing yet, so the refusal that follows takes `outbox true` away as well.
        await withDbTransaction((inner) => write(inner, `outbox ${fail}`), 'outbox', tx);
        if (fail) throw new Error('refused');
      });
    await expect(sell(true)).rejects.toThrow('refused');
    await sell(false);
    expect(await notes()).toEqual(['sale false', 'outbox false']);
  });

  it('that fails is undone by itself when the outer work goes on', async () => {
    await withDbTransaction(async (db, tx) => {
      await write(db, 'sale');
      const loyalty = withDbTransaction(
        async (inner) => {
          await write(inner, 'points');
          throw new Error('no such customer');
        },
        'points',
        tx,
      );
      // The savepoint was rolled back cleanly, so the transaction isn't marked as failed and
      // `sale` can still be committed.
      await loyalty.catch(() => {});
    });
    expect(await notes()).toEqual(['sale']);
  });

  it('that ran beside other nested work takes the whole transaction with it when it fails', async () => {
    const sale = withDbTransaction(async (db, tx) => {
      await write(db, 'sale');
      const part = (id: string, fail: boolean) =>
        withDbTransaction(
          async (inner) => {
            await write(inner, id);
            await settle();
            if (fail) throw new Error(`${id} failed`);
          },
          id,
          tx,
        );
      // `a` begins alone and gets a savepoint, then `b` joins while it runs. Rolling back to that
      // savepoint could undo what `b` wrote too, so the failure of `a` marks the whole
      // transaction, and it is thrown at the end although `allSettled` swallowed it here.
      await Promise.allSettled([part('a', true), part('b', false)]);
    });
    await expect(sale).rejects.toThrow('a failed');
    expect(await notes()).toEqual([]);
  });

  it('runs on the turn that its caller holds', async () => {
    let token: QueueToken | null = null;
    await withDbTurn('ui', 'snapshot', async ({ queueToken }) => {
      token = queueToken;
      expect(dbQueue.isOnQueueTurn(queueToken)).toBe(true);
      // The turn has no transaction open yet, so this call begins and commits one of its own on
      // it. Without the token it would queue behind the turn that awaits it.
      await withDbTransaction((db) => write(db, 'in a turn'), 'snapshot', queueToken);
    });
    expect(dbQueue.isOnQueueTurn(token)).toBe(false);
    expect(await notes()).toEqual(['in a turn']);
  });
});

describe('withQueuedTransaction', () => {
  it('lets the work run its own transaction, and others join it', async () => {
    await withQueuedTransaction(
      async (token) => {
        const db = bindTransactionDb(await getLocalDb(), token);
        await db.execAsync('BEGIN TRANSACTION');
        // Tracking begins after the BEGIN and ends after the ROLLBACK; `isDbTransactionOpen` goes
        // by this count and doesn't ask SQLite.
        beginTrackedTransaction();
        await write(db, 'page');
        // The queue has no transaction of its own here, but SQLite reports one open, so the work
        // joins it by a savepoint. The ROLLBACK below therefore removes `joined` along with
        // `page`.
        await withDbTransaction((inner) => write(inner, 'joined'), 'joined', token);
        expect(isDbTransactionOpen()).toBe(true);
        await db.execAsync('ROLLBACK');
        endTrackedTransaction();
      },
      'pull:applyBatch',
      { ownBegin: true },
    );
    expect(isDbTransactionOpen()).toBe(false);
    expect(await notes()).toEqual([]);
  });

  it('ends a transaction that the work forgot', async () => {
    const forgetful = withQueuedTransaction(
      async () => {
        const db = await getLocalDb();
        await db.execAsync('BEGIN');
        await write(db, 'half');
        // The open transaction is rolled back when the work ends, whether it threw or not, and the
        // caller still gets the work's own error.
        throw new Error('stopped');
      },
      'forgetful',
      { ownBegin: true },
    );
    await expect(forgetful).rejects.toThrow('stopped');
    expect(await notes()).toEqual([]);
  });
});

describe('an exclusive writer', () => {
  it('keeps new transactions and accesses out, but lets a transaction under way read and finish', async () => {
    const steps: string[] = [];
    let goOn = () => {};
    const paused = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    const running = withDbTransaction(async () => {
      await paused;
      // The exclusive writer is already waiting at this point. If it held back this read too, the
      // two would wait for each other for ever.
      await withLocalDb(notes);
      steps.push('running ends');
    });
    // Lets the transaction get under way before exclusive access is asked for.
    await settle();
    const exclusive = withExclusiveDbAccess(async () => {
      steps.push('exclusive starts');
      await settle();
      steps.push('exclusive ends');
    });
    await settle();
    const later = withDbTransaction(async () => steps.push('later'));
    goOn();
    await Promise.all([running, exclusive, later]);
    expect(steps).toEqual(['running ends', 'exclusive starts', 'exclusive ends', 'later']);
  });

  it('that hung and was ended by force changes nothing when it lets go later', async () => {
    const hung = await acquireExclusiveWriter();
    const next = acquireExclusiveWriter();
    forceReleaseExclusiveWriter('test');
    const release = await next;
    // Reports whether a writer was still active when the access was let in.
    const access = withLocalDb(async () => isExclusiveDbAccessActive());
    // This release comes from an owner that has already been replaced, so it must not end the hold
    // of `next`.
    hung();
    await settle();
    expect(isExclusiveDbAccessActive()).toBe(true);
    release();
    expect(await access).toBe(false);
  });

  it('lets nobody in before those who asked for it earlier', async () => {
    const steps: string[] = [];
    const first = await acquireExclusiveWriter();
    const second = acquireExclusiveWriter();
    const access = withLocalDb(async () => steps.push('access'));
    first();
    const release = await second;
    // Gives the access time to slip in, were the lock open to it between the first and the second
    // writer.
    await settle();
    steps.push('second done');
    release();
    await access;
    expect(steps).toEqual(['second done', 'access']);
  });
});
