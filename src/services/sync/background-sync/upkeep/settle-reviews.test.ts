/*
 * Parks an old conflict in the outbox, with the server's version of the record saved in its
 * payload. Settling the reviews must close it in the server's favour and write that saved version
 * into the record's own table. The same case runs for four tables, one of which is keyed by its
 * outlet and not by an id.
 */
import { expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { beginUnsettledCycle } from '@/lib/sync/cycle/cycle-watchdog';
import { queueRow, readRow, secondsAgo } from '@/services/sync/outbox/testing';
import { settleReviews } from './settle-reviews';

useTestDb();

it.each(['product_categories', 'products', 'agent_visits', 'store_settings'])(
  'takes the saved version of an old conflict into %s',
  async (table) => {
    for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
    const key = table === 'store_settings' ? 'store_id' : 'id';
    const id = table === 'store_settings' ? 'store-a' : 'r1';
    // The ages matter: the local row is 40,000 seconds old, the server's version 30,000 and the
    // conflict 25,000. So the server's version is the newer one, and the record has not changed
    // here since the conflict.
    const row = { store_id: 'store-a', [key]: id, updated_at: secondsAgo(40_000) };
    const db = await getLocalDb();
    // In the template the arrays turn into lists with commas, so three columns give ?,?,?. For
    // store_settings the key is store_id itself, which leaves two columns.
    const places = Object.keys(row).map(() => '?');
    await db.runAsync(`INSERT INTO ${table} (${Object.keys(row)}) VALUES (${places})`, Object.values(row));
    const server = {
      [key]: id,
      store_id: 'store-a',
      name: 'Saved',
      status: 'ended',
      agent_user_id: 'u1',
      payment_methods: ['cash'],
      version: 9,
      updated_at: secondsAgo(30_000),
      deleted_at: null,
    };
    const rowId = await queueRow({
      entity_type: table,
      entity_id: id,
      sync_status: 'failed',
      retry_policy_reason: 'needs_review',
      last_conflict_at: secondsAgo(25_000),
      payload: { [key]: id, store_id: 'store-a', conflict_hint: { strategy: 'needs_review', server } },
    });
    await settleReviews({
      trigger: 'background',
      userRequested: false,
      session: { storeId: 'store-a', userId: 'u1', tokenIat: null },
      signal: new AbortController().signal,
      token: beginUnsettledCycle(),
    });
    expect((await readRow(rowId))?.conflict_resolution).toBe('stale_non_money_server_wins');
    // The local row was inserted without a version, and 9 stands only in the saved copy. Finding
    // it here shows that the copy was really written, and not just that the conflict was closed.
    expect(await db.getFirstAsync(`SELECT version FROM ${table} WHERE ${key} = ?`, [id])).toEqual({ version: 9 });
  },
);
