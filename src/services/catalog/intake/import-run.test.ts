import { expect, test } from 'vitest';
import { ApiError } from '@/lib/api/api-error';
import {
  applyPublishOutcome,
  buildImportResultsSummary,
  canImportAsNew,
  importResultsReconciles,
  intakeImportMessage,
  markPublishAttempt,
} from '@/lib/intake/import-results';
import { type BulkProductRow, createEmptyBulkRow } from '@/lib/intake/row';
import { classifyPublishError, type ImportRun, runIntakePublish } from './import-run';

const refused = (status: number, payload: Record<string, unknown> = {}) =>
  new ApiError('No.', status, undefined, payload);

/** A draft whose every save is noted, beside what had been sent until then. */
function draftOf(count: number, answer: (row: BulkProductRow, attempt: number) => unknown) {
  const rows = new Map<string, BulkProductRow>();
  for (let n = 0; n < count; n += 1)
    rows.set(`r${n}`, { ...createEmptyBulkRow(), id: `r${n}`, publicationId: `p${n}` });
  const sent: string[] = [];
  const change = (id: string, next: (row: BulkProductRow) => BulkProductRow) => {
    rows.set(id, next(rows.get(id) as BulkProductRow));
  };
  const run: ImportRun = {
    ids: [...rows.keys()],
    getLatestRow: (id) => rows.get(id),
    onAttempt(ids, at) {
      for (const id of ids) change(id, (row) => markPublishAttempt(row, at, 'shop'));
    },
    onResult(outcomes) {
      for (const outcome of outcomes) change(outcome.id, (row) => applyPublishOutcome(row, outcome));
    },
    flush: async () => {},
    sleep: async () => {},
    async publishOne(row, beforeSend) {
      if (!row.publishAttemptAt) throw new Error('sent without its mark');
      beforeSend();
      sent.push(row.id);
      const result = answer(row, sent.filter((id) => id === row.id).length);
      if (result instanceof Error) throw result;
      return { productId: `product of ${row.id}`, warning: '', mediaAttached: true };
    },
  };
  return { rows, sent, run };
}

test('every row ends in one count, and the marks only of those that may be on the server stay', async () => {
  const draft = draftOf(25, ({ id }) =>
    id === 'r3' ? refused(422) : id === 'r12' ? new TypeError('Failed to fetch') : null,
  );
  const summary = await runIntakePublish(draft.run);
  expect(summary).toMatchObject({ total: 25, failed: 2, stopped: 'offline' });
  expect(summary.imported + summary.failed).toBe(summary.done);
  const marked = [...draft.rows.values()].filter(({ publishAttemptAt }) => publishAttemptAt).map(({ id }) => id);
  expect(marked).toEqual(['r12']);
  const results = buildImportResultsSummary(summary, 25, 25, 0);
  expect(importResultsReconciles(results, 25)).toBe(true);
});

test('a product that the server made for a lost answer is adopted, not made twice', async () => {
  const draft = draftOf(1, () => refused(409, { code: 'INTAKE_ALREADY_IMPORTED', product_id: 'there' }));
  const summary = await runIntakePublish(draft.run);
  expect(draft.rows.get('r0')).toMatchObject({ publishedProductId: 'there' });
  expect(intakeImportMessage(summary)).toBe('1 imported (1 were imported earlier) · 0 failed.');
});

test('a row that may have come through keeps its mark when the person is turned away', async () => {
  const draft = draftOf(2, () => refused(401));
  draft.rows.set('r0', markPublishAttempt(draft.rows.get('r0') as BulkProductRow, 5, 'first shop'));
  expect(await runIntakePublish({ ...draft.run, concurrency: 2 })).toMatchObject({ stopped: 'access', failed: 2 });
  const marks = [...draft.rows.values()].map(({ publishStoreId }) => publishStoreId);
  expect(marks).toEqual(['first shop', undefined]);
});

test('sends nothing that the device couldn’t note beforehand', async () => {
  const draft = draftOf(3, () => null);
  const summary = await runIntakePublish({ ...draft.run, flush: () => Promise.reject(new Error('full')) });
  expect([summary.stopped, draft.sent, draft.rows.get('r0')?.publishAttemptAt]).toEqual(['save', [], undefined]);
});

test('waits once where the server asks for it', async () => {
  const draft = draftOf(1, (_, attempt) => (attempt === 1 ? refused(503) : null));
  expect(await runIntakePublish(draft.run)).toMatchObject({ imported: 1, failed: 0 });
  const busy = draftOf(1, () => refused(503));
  expect(await runIntakePublish(busy.run)).toMatchObject({ failed: 1, stopped: 'retry' });
  expect(busy.sent).toHaveLength(2);
});

test.each([
  ['a lost membership', refused(403, { reason: 'NOT_A_MEMBER' }), 'retry', 'access'],
  [
    'another right that is missing',
    refused(403, { permission: 'inventory:adjust', reason: 'x' }),
    'rejected',
    undefined,
  ],
  ['the right to import', refused(403, { permission: 'products:import' }), 'retry', 'access'],
  ['a code that exists', refused(409, { code: 'SKU_EXISTS' }), 'exists', undefined],
  ['a conflict without a word', refused(409), 'rejected', undefined],
])('%s', (_, error, kind, stop) => {
  const { outcome, stop: stopped } = classifyPublishError(error, true, 1);
  expect([outcome.kind === 'failed' && outcome.error.kind, stopped]).toEqual([kind, stop]);
  const row = applyPublishOutcome(createEmptyBulkRow(), outcome);
  expect(canImportAsNew(row)).toBe(error.payload && !('code' in error.payload) && error.statusCode === 409);
});
