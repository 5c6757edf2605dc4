/*
 * Runs the outbox upkeep on a local test database and checks what it leaves behind when the table
 * is damaged, when a change has no outlet, and when a fault has gone away. The upkeep does
 * different things depending on which rows wait and what earlier calls have found, so two of the
 * tests call it several times.
 */
import { expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { syncService } from '@/services/sync/outbox';
import { queueRow, readRow } from '@/services/sync/outbox/testing';
import { useSyncAttentionStore } from '@/stores/sync-attention-store';
import { tidyOutbox } from './outbox-upkeep';

useTestDb();
vi.spyOn(console, 'log').mockImplementation(() => {});

const ctx = { session: { storeId: 'store-a', userId: 'u1', tokenIat: null } };

it('is not stopped by a table that lacks a column, or no sale would leave this device', async () => {
  // The queries for lost sales read this column. They fail now, and the upkeep has to log that and
  // go on.
  await (await getLocalDb()).execAsync('ALTER TABLE transactions DROP COLUMN upload_intent');
  await queueRow({ payload: {} });
  await expect(tidyOutbox(ctx)).resolves.toBeUndefined();
});

// No outlet's push ever takes such a row: it would wait without anybody knowing.
it('shows a change whose outlet nobody knows, also when it is queued after the first look', async () => {
  await tidyOutbox(ctx);
  const id = await queueRow({ payload: {} });
  await tidyOutbox(ctx);
  expect(await readRow(id)).toMatchObject({ sync_status: 'failed', retry_policy_reason: 'needs_review' });
});

it('stops asking for an update once the change that needed it is gone', async () => {
  const fault = { sync_status: 'failed', last_error: 'no such column: colour' } as const;
  const id = await queueRow({ ...fault, payload: { store_id: 'store-a' } });
  for (let cycle = 0; cycle < 10; cycle++) await tidyOutbox(ctx);
  expect(useSyncAttentionStore.getState().reason).toBe('client_upgrade_required');
  await syncService.discardOutboundUpload(id);
  // If no stopped row is left, the usual repair passes are skipped, and it is the separate
  // question about a stuck schema fault that withdraws the request.
  await tidyOutbox(ctx);
  expect(useSyncAttentionStore.getState().reason).toBeNull();
  expect(await syncService.isLocalSchemaFaultStuck()).toBe(false);
});
