/*
 * Checks the short labels for records, and the search for a name in other queued changes, which
 * needs real rows in the test database.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { queueRow, secondsAgo } from '../testing';
import { friendlyEntityLabel, namesFromEarlierQueuePayloads } from './labels';

useTestDb();

// The cases cover an id that is cut, one of exactly eight characters that stays whole, a kind
// shown without its id, and a type that keeps its raw name.
it.each([
  ['customers', 'abcdefghijkl', 'Customer abcdefgh…'],
  ['transactions', 'abcdefgh', 'Sale abcdefgh'],
  ['agent_visits', 'abcdefgh', 'Shop visit'],
  ['cheques', 'c1', 'cheques c1'],
])('%s %s is shown as "%s"', (entityType, entityId, label) => {
  expect(friendlyEntityLabel(entityType, entityId)).toBe(label);
});

it('takes the latest name that any change of the record gives', async () => {
  const change = { entity_id: 'c1' };
  await queueRow({ ...change, created_at: secondsAgo(30), payload: { name: 'Ama', phone: '020' } });
  await queueRow({ ...change, created_at: secondsAgo(20), payload: { transaction: { customer_name: 'Ama Serwaa' } } });
  // The newest change has only a phone, so the search goes on to the one before it. That one
  // replaces the whole entry, which is why the phone ends up null.
  await queueRow({ ...change, created_at: secondsAgo(10), payload: { phone: '024' } });
  const names = await namesFromEarlierQueuePayloads(await getLocalDb(), 'customers', ['c1', 'c2']);
  expect([...names]).toEqual([['c1', { name: 'Ama Serwaa', phone: null }]]);
});
