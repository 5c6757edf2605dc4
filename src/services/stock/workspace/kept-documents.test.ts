/*
 * Checks that a half-typed stock document survives both a page that closes during a write and an
 * update that changes its stored form. Documents are written to the database, with the key-value
 * store as a stopgap for what isn't written yet.
 */
import { expect, it } from 'vitest';
import { writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { useTestDb } from '@/db/testing';
import { keyValueStore } from '@/platform/storage/key-value';
import {
  keepDocument,
  keptDocuments,
  leaveKeptDocuments,
  loadKeptDocument,
  writeKeptDocuments,
} from './kept-documents';

useTestDb();

const left = () => keyValueStore.getItem('stock_documents:unwritten');

it('keeps what is still being written when the page goes', async () => {
  // Holds the database queue until end() is called, so the write can't finish and the document has
  // to appear in the key-value store. Once the queue is free, that copy must be gone.
  let end = () => {};
  const ended = new Promise<void>((resolve) => {
    end = resolve;
  });
  const busy = withDbTransaction(() => ended, 'a long sync');
  keepDocument('transfer', { lines: 3 });
  const writing = writeKeptDocuments();
  const leaving = leaveKeptDocuments();
  await expect.poll(left).toContain('"lines":3');
  end();
  await Promise.all([busy, writing, leaving]);
  expect(await left()).toBeNull();
});

// A chosen place wins over the one it was typed for, which counts only when the choice is empty:
// annex over depot, but depot over nothing.
it.each([
  [
    'a delivery whose place was chosen',
    { header: { placeId: 'annex' }, typedFor: 'depot' },
    { place: { id: 'annex' } },
  ],
  ['a delivery that was typed for a place', { header: { placeId: '' }, typedFor: 'depot' }, { place: { id: 'depot' } }],
  ['a transfer', { route: { fromPlaceId: 'depot', toPlaceId: 'floor' } }, { place: { id: 'depot', toId: 'floor' } }],
  [
    'goods for an outlet',
    { route: { fromPlaceId: 'depot', toStoreId: 'shop', notes: 'Urgent' } },
    { place: { id: 'depot', toId: 'shop' }, notes: 'Urgent' },
  ],
  ['a count', { place: { id: 'depot', name: 'Depot' } }, { place: { id: 'depot', name: 'Depot' } }],
])('%s stays at its place over an update', async (name, before, after) => {
  const stored = JSON.stringify({ ...before, lines: [] });
  await withDbTransaction((db) => writeAppState(db, name, stored), 'the release before');
  await loadKeptDocument(name);
  expect(keptDocuments.getState()[name]).toMatchObject({ ...after, lines: [] });
});
