/*
 * Exercises the recovery of a stuck database and the three retry helpers built on it. The first
 * group works on the shared connection and checks what happens to open handles, stored rows and a
 * running transaction. The second feeds the helpers mock operations that fail as busy or
 * otherwise, and counts runs and pauses.
 */
import { describe, expect, it, vi } from 'vitest';
import { withDbTransaction } from '../db-queue';
import { createDbBusyError } from '../db-turn';
import { acquireExclusiveWriter, isExclusiveDbAccessActive } from '../exclusive-writer';
import { getLocalDb } from '../index';
import { useTestDb } from '../testing';
import {
  unbrickLocalSqlite,
  withPausedSyncUnbrickRetry,
  withUnbrickRetry,
  withUnbrickRetryBudget,
} from './unbrick-local-sqlite';

useTestDb();

const busy = () => createDbBusyError('database is locked');

describe('unbrickLocalSqlite', () => {
  it('frees a hung exclusive writer and opens a new connection to the same data', async () => {
    const stuck = await getLocalDb();
    await stuck.runAsync("INSERT INTO app_state (key, value) VALUES ('kept', '1')");
    // The returned release function is dropped on purpose, so only the forced release can end this
    // hold.
    await acquireExclusiveWriter();

    await unbrickLocalSqlite('test');

    expect(isExclusiveDbAccessActive()).toBe(false);
    // The old handle is closed, not reused: callers that kept it must ask getLocalDb again.
    await expect(stuck.getAllAsync('SELECT 1')).rejects.toThrow('closed');
    const db = await getLocalDb();
    expect(await db.getFirstAsync("SELECT value FROM app_state WHERE key = 'kept'")).toEqual({ value: '1' });
  });

  it('leaves the connection to a write that is under way', async () => {
    await withDbTransaction(async (db) => {
      await db.runAsync("INSERT INTO app_state (key, value) VALUES ('sale', '1')");
      // Inside the transaction a write counts as in flight, so the call returns before closing
      // anything and the next insert still finds its handle open.
      await unbrickLocalSqlite('test');
      await db.runAsync("INSERT INTO app_state (key, value) VALUES ('outbox', '1')");
    });
    const db = await getLocalDb();
    expect(await db.getAllAsync("SELECT key FROM app_state WHERE key IN ('sale', 'outbox')")).toHaveLength(2);
  });
});

describe('the retries', () => {
  it('try a busy operation once more, with sync paused, and pass its last failure on', async () => {
    const sync = { pause: vi.fn(), resume: vi.fn() };
    const operation = vi.fn().mockRejectedValueOnce(busy()).mockResolvedValue('done');
    expect(await withPausedSyncUnbrickRetry('bootstrap:s1', operation, sync)).toBe('done');
    // Sync is paused and resumed around both runs together, not around each.
    expect(sync.pause.mock.calls.length + sync.resume.mock.calls.length).toBe(2);

    const hopeless = vi.fn().mockRejectedValue(busy());
    await expect(withPausedSyncUnbrickRetry('bootstrap:s1', hopeless, sync)).rejects.toThrow('locked');
    expect(hopeless).toHaveBeenCalledTimes(2);
    // The second resume belongs to the call that failed: it sits in a finally block.
    expect(sync.resume).toHaveBeenCalledTimes(2);
  });

  it('pass any other failure through at once', async () => {
    const operation = vi.fn().mockRejectedValue(new Error('no such store'));
    await expect(withUnbrickRetry('x', operation)).rejects.toThrow('no such store');
    await expect(withUnbrickRetryBudget('x', operation)).rejects.toThrow('no such store');
    // One run for each helper, as both share this mock.
    expect(operation).toHaveBeenCalledTimes(2);
  });

  // With a budget of 1000 the second pause would be 800, but 400 are spent, so 600 remain; the
  // third failure then finds the budget used up. Zero attempts still mean one run.
  it.each([
    { name: 'the defaults', options: {}, pauses: [400, 800, 1600] },
    { name: 'a pause cut to what is left', options: { budgetMs: 1000 }, pauses: [400, 600] },
    { name: 'no budget', options: { budgetMs: 0 }, pauses: [] },
    { name: 'no attempts', options: { maxAttempts: 0 }, pauses: [] },
    { name: 'no pauses', options: { baseDelayMs: 0, maxAttempts: 3 }, pauses: [], runs: 3 },
  ])('keep to their budget: $name', async ({ options, pauses, runs = pauses.length + 1 }) => {
    // The clock moves only while sleeping, so the pauses alone use up the budget.
    let time = 0;
    const slept: number[] = [];
    const sleep = async (ms: number) => {
      slept.push(ms);
      time += ms;
    };
    const operation = vi.fn().mockRejectedValue(busy());
    await expect(withUnbrickRetryBudget('x', operation, { ...options, sleep, now: () => time })).rejects.toThrow();
    expect(slept).toEqual(pauses);
    expect(operation).toHaveBeenCalledTimes(runs);
  });
});
