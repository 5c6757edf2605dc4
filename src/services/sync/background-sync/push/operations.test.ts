import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import type { OutboxEntry } from '@/lib/sync/outbox/outbox-row';
import { buildPushOperations } from './operations';

useTestDb();

const UUID = '0b0e7c1a-1111-4222-8333-444444444444';
const build = async (fields: object, clockOffsetMs: number | null = null) => {
  const row = { id: 'q', entity_type: 'customers', entity_id: 'c', operation: 'update', payload: '{}', ...fields };
  const [operation] = await buildPushOperations([row as OutboxEntry], clockOffsetMs, 'shop');
  return operation;
};

it.each([
  ['its own id where that is one', UUID, { id: 'x' }, UUID],
  ['the id in the payload', 'old-id', { id: UUID }, UUID],
  ['the product’s id', 'old-id', { id: 'x', product_id: UUID }, UUID],
  ['what there is', 'old-id', {}, 'old-id'],
])('names a removed picture by %s', async (_what, entity_id, payload, sent) => {
  const removal = { entity_type: 'product_images', operation: 'delete', entity_id, payload: JSON.stringify(payload) };
  expect((await build(removal))?.entity_id).toBe(sent);
  expect((await build({ ...removal, operation: 'update' }))?.entity_id).toBe(entity_id);
});

it('puts the time of writing on the server’s clock when this one is wrong', async () => {
  const queuedAt = async (created_at: string, offset: number) => (await build({ created_at }, offset))?.queued_at;
  expect(await queuedAt('2026-03-05 10:00:00', 3_600_000)).toBe('2026-03-05T09:00:00.000Z');
  expect(await queuedAt('2026-03-05 10:00:00', 60_000)).toBe('2026-03-05 10:00:00');
  expect(await queuedAt('soon', 3_600_000)).toBe('soon');
});

it('sends a customer with the institution that this device knows, and without local notes', async () => {
  const db = await getLocalDb();
  await db.runAsync(
    "INSERT INTO customers (id, name, party_type, institution_id) VALUES ('c', 'S', 'institution', 'i1')",
  );
  const payload = JSON.stringify({ name: 'School', local_outbox_store_id: 'a' });
  expect((await build({ payload }))?.payload).toEqual({
    name: 'School',
    party_type: 'institution',
    institution_id: 'i1',
  });
  expect((await build({ payload: 'no json' }))?.payload).toBeNull();
});
