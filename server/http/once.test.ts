/*
 * Checks on a running server, started anew for each test, what becomes of a POST that is repeated
 * under one `Idempotency-Key`. The answers show what the caller learns, and the rows counted in
 * the store show how often the call was carried out.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { signIn, TestClient } from '../test-client';
import { startTestServer, type TestServer, TINY } from '../testing';

const VANS = `/stores/${TINY.storeId}/field-stock`;

let server: TestServer;
let owner: TestClient;
let rep: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner);
  rep = await signIn(server, TINY.rep);
});
afterEach(() => server.stop());

/**
 * Takes over the client's headers, so the call comes from the same person and differs only in its
 * key.
 */
const under = (key: string, client = owner) =>
  new TestClient(server.url, { ...client.headers, 'Idempotency-Key': key });
const vans = () => server.store.all('inventory_locations').filter((row) => row.location_type === 'agent_bag');

it('carries a call out once, whoever repeats it after a lost answer', async () => {
  const before = vans().length;
  const pressed = under(randomUUID());
  // Planned for one call only, so the repeat below gets its answer.
  server.faults.next(VANS, { kind: 'answer-lost' });
  await expect(pressed.post(VANS, { name: 'North' })).rejects.toThrow();
  const { van } = await pressed.post(VANS, { name: 'North' });
  expect(van).toMatchObject({ name: 'North' });
  // Changed after it had succeeded: the device learns what was made.
  await expect(pressed.post(VANS, { name: 'South' })).rejects.toMatchObject({
    status: 409,
    body: { code: 'already_done', answer: { van: { id: van.id } } },
  });
  expect(vans()).toHaveLength(before + 1);
});

it('lets two at the same moment make one, and another key or person their own', async () => {
  const before = vans().length;
  const key = randomUUID();
  // The second finds the first's unfinished promise under the key and waits for it.
  const [first, second] = await Promise.all([1, 2].map(() => under(key).post(VANS, { name: 'North' })));
  expect(second).toEqual(first);
  await owner.post(VANS, { name: 'North' });
  // The person is part of what a kept answer is found by, so the rep meets the refusal and not the
  // owner's van.
  await expect(under(key, rep).post(VANS, { name: 'North' })).rejects.toMatchObject({ status: 403 });
  expect(vans()).toHaveLength(before + 2);
});

it('keeps no refusal: what was refused may succeed under its key', async () => {
  const pressed = under(randomUUID(), rep);
  await expect(pressed.post(VANS)).rejects.toMatchObject({ status: 403 });
  server.store.change({}, (write) => write.put('store_members', { id: TINY.rep.memberId, role: 'manager' }));
  // Same key and body as before: a kept 403 would come back here in spite of the new role.
  expect(await pressed.post(VANS)).toMatchObject({ van: {} });
});
