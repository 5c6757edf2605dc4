import { expect, it } from 'vitest';
import { withDbTransaction } from '@/db/db-queue';
import { useTestDb } from '@/db/testing';
import { keyValueStore } from '@/platform/storage/key-value';
import { keepDocument, leaveKeptDocuments, writeKeptDocuments } from './kept-documents';

useTestDb();

const left = () => keyValueStore.getItem('stock_documents:unwritten');

it('keeps what is still being written when the page goes', async () => {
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
