/*
 * Runs drafts against the capture storage and checks what a later opening reads back. The tests
 * cover whole and appended saves, a change of holder, a failed write, and documents of older and
 * newer builds. Each uses its own scope, because holders and stored documents are shared by scope.
 */
import { expect, test, vi } from 'vitest';
import { editIntakeRow } from '@/lib/intake/editing';
import { parseIntakeUpload } from '@/lib/intake/landing';
import type { BulkProductRow } from '@/lib/intake/row';
import { unnamedUnits } from '@/lib/intake/row-packaging';
import { asRead } from '@/lib/intake/said';
import { withPackText } from '@/lib/intake/unit-fixes';
import { intakeCaptureStorage } from '@/platform/files/capture-storage';
import { type IntakeDraft, openIntakeDraft } from './draft';
import { newIntakeRow } from './draft-document';

/**
 * Also resolves when loading fails, so a test can inspect `saveError`. The direct call to `look`
 * covers a draft that settled before the subscription.
 */
const opened = (draft: IntakeDraft) =>
  new Promise<IntakeDraft>((resolve) => {
    const look = () => {
      if (draft.loaded || draft.saveError) resolve(draft);
    };
    draft.subscribe(look);
    look();
  });

/**
 * Puts a new row into a copied array: the text of a row is cached by its object, so an edit in
 * place would be saved as the old text.
 */
const rename = (draft: IntakeDraft, place: number, name: string) =>
  draft.update(({ rows }) => ({ rows: rows.with(place, editIntakeRow(rows[place] as BulkProductRow, { name })) }));

const names = ({ state }: IntakeDraft) => state.rows.map(({ name }) => name);

test('a draft comes back as it was saved, whole or by its changes', async () => {
  const draft = await opened(openIntakeDraft('a'));
  expect(names(draft)).toEqual(['']);
  draft.update(() => ({ rows: [newIntakeRow(), newIntakeRow()], nameStyle: 'size' }));
  rename(draft, 0, 'Milo');
  await draft.save();
  rename(draft, 1, 'Tea');
  await draft.save();
  await draft.save();
  const storage = await intakeCaptureStorage();
  // The first save writes the whole, the second appends Tea, and the third finds nothing new and
  // appends nothing: one change in all.
  expect(await storage.loadAppended('a')).toHaveLength(1);
  draft.close();
  const again = await opened(openIntakeDraft('a'));
  expect([names(again), again.state.nameStyle]).toEqual([['Milo', 'Tea'], 'size']);
});

test('what takes the place of a draft’s only product comes back, and the removed one doesn’t', async () => {
  const draft = await opened(openIntakeDraft('place'));
  rename(draft, 0, 'Milo');
  await draft.save();
  // The new row has another id in the same place, so the draft is written whole instead of as a
  // change to place 0.
  draft.update(() => ({ rows: [{ ...newIntakeRow(), name: 'Tea' }] }));
  await draft.save();
  draft.close();
  expect(names(await opened(openIntakeDraft('place')))).toEqual(['Tea']);
});

test('whoever opens a draft again gets the last edits, and the other place can no longer write', async () => {
  const first = await opened(openIntakeDraft('b'));
  rename(first, 0, 'Milo');
  // Opening makes the first holder save before it lets go, which is how the unsaved Milo gets
  // here.
  const second = await opened(openIntakeDraft('b'));
  expect(names(second)).toEqual(['Milo']);
  rename(first, 0, 'Lost');
  await expect(first.save()).rejects.toThrow('reopened elsewhere');
  rename(second, 0, 'Tea');
  // Clears the old `saveError` before its first wait, so `opened` below waits for the reload. Lost
  // existed only in memory and is replaced by the stored Tea.
  first.reclaim();
  expect(names(await opened(first))).toEqual(['Tea']);
  await expect(second.save()).rejects.toThrow('reopened elsewhere');
});

test('after a save that failed the next one misses nothing', async () => {
  const draft = await opened(openIntakeDraft('full'));
  draft.update(() => ({ rows: [newIntakeRow(), newIntakeRow()] }));
  await draft.save();
  const storage = await intakeCaptureStorage();
  const append = vi.spyOn(storage, 'append').mockRejectedValueOnce(new Error('No space left.'));
  rename(draft, 0, 'Rice');
  const first = draft.save();
  // Saved before the first append has failed, so this change is worked out as Tea alone. The
  // failure then makes the second save write the whole, which brings Rice along.
  rename(draft, 1, 'Tea');
  const second = draft.save();
  await expect(first).rejects.toThrow('No space left.');
  await second;
  append.mockRestore();
  expect(names(await opened(openIntakeDraft('full')))).toEqual(['Rice', 'Tea']);
});

test('a draft of an older build keeps the amounts that it showed', async () => {
  const storage = await intakeCaptureStorage();
  const row = {
    ...newIntakeRow(),
    name: 'Milo',
    price: '12',
    said: { price: [{ amount: '9', of: '' }], cost: [], stock: [] },
  };
  // Below revision 2 the `said` amounts are dropped on reading, so editing the cost leaves the
  // price at 12 and doesn't return to 9.
  await storage.save('old', JSON.stringify({ version: 2, rev: 1, rows: [row], wizard: { stage: 'check' } }));
  const { rows } = (await opened(openIntakeDraft('old'))).state;
  expect(editIntakeRow(rows[0] as BulkProductRow, { cost: '7' })).toMatchObject({ price: '12', cost: '7' });
});

test('in a draft of an older build the “piece price” of a tray is asked about too, and that of a carton isn’t', async () => {
  const storage = await intakeCaptureStorage();
  const text = 'Item,Unit,Piece price\nEggs,Tray,2500\nMilk,Carton,450\nPads,Pack,12';
  const { rows } = parseIntakeUpload({ text, fields: ['name', 'uom', 'unit_price'], options: {} });
  // Only Milk and Pads get a pack text, so Eggs is the row whose piece price is still open.
  const before = rows
    .map((row) => asRead(row, { price: [{ amount: row.price, of: 'Piece' }], cost: [], stock: [] }))
    .map((row) => (row.name === 'Eggs' ? row : withPackText(row, '24')));
  // Revision 2 is below 3, which is what makes the reader check the piece prices again.
  await storage.save('eggs', JSON.stringify({ version: 2, rev: 2, rows: before, wizard: { stage: 'units' } }));
  const { state } = await opened(openIntakeDraft('eggs'));
  expect(state.rows.map((row) => unnamedUnits(row))).toEqual([['priceUnit'], [], ['priceUnit']]);
});

test('a draft of a newer build is left alone', async () => {
  const storage = await intakeCaptureStorage();
  await storage.save('c', '{"version":99,"rows":[]}');
  const draft = await opened(openIntakeDraft('c'));
  expect(draft.saveError).toContain('newer version');
  // The storage was claimed before the document was refused, so the save fails for not being
  // loaded and not for being closed.
  await expect(draft.save()).rejects.toThrow('has not loaded');
  expect(await storage.load('c')).toContain('99');
});
