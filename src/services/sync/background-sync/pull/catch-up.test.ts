/*
 * Sends missed events through the real applyChangeToDatabase inside one transaction and checks the
 * counts, the cursor and the rows left behind. The cases cover a failing event, an older version,
 * unknown tables and incomplete events.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { readAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { applyChangeToDatabase } from './apply-changes';
import { applyCatchupEvents, mapCatchupEventToChange } from './catch-up';
import { CATCHUP_QUARANTINE_COUNT_KEY } from './quarantine';
import { OUTLET, readRows, withOpenOutlet } from './testing';

withOpenOutlet();
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

/**
 * The name defaults to the row's id, and without a timestamp the event can't move the cursor.
 */
const shelf = (rowId: string, timestamp?: string, name = rowId) => ({
  table: 'product_categories',
  operation: 'INSERT',
  rowId,
  data: { store_id: OUTLET, name },
  timestamp,
});
const catchUp = (...events: unknown[]) =>
  withDbTransaction((db) => applyCatchupEvents(db, events, applyChangeToDatabase), 'sync:catchup');

it('stops before the first event that fails, and keeps what came before', async () => {
  // ABORT undoes only the refused insert and leaves the transaction open, so rows written before
  // it can stay.
  await withDbTransaction((db) =>
    db.runAsync(`CREATE TRIGGER refuse BEFORE INSERT ON product_categories WHEN NEW.name = 'bad'
      BEGIN SELECT RAISE(ABORT, 'no'); END`),
  );
  const result = await catchUp(shelf('a', '10:00'), shelf('b'), shelf('c', '12:00', 'bad'), shelf('d', '13:00'));
  // Event b is applied but has no time, so the cursor stays at 10:00 from a. Event c fails, and d
  // is never tried.
  expect(result).toEqual({ advancedCursor: '10:00', appliedCount: 2, skippedCount: 0, stoppedEarly: true });
  expect(await readRows('SELECT id FROM product_categories')).toEqual([{ id: 'a' }, { id: 'b' }]);
});

it('leaves rows alone that a pull has brought further meanwhile', async () => {
  const named = (name: string, version: number) => ({ ...shelf('a'), data: { store_id: OUTLET, name, version } });
  await catchUp(named('pulled', 3));
  // The older version counts as applied although the row keeps version 3: the event is dealt with,
  // and the cursor may pass it.
  expect(await catchUp(named('missed', 2))).toMatchObject({ appliedCount: 1 });
  expect(await readRows('SELECT name FROM product_categories')).toEqual([{ name: 'pulled' }]);
});

it('keeps rows of tables that only a later version knows, once each', async () => {
  const unknown = { table: 'loyalty_cards', rowId: 'x', data: { points: 1 } };
  const result = await catchUp(unknown, { ...unknown, data: { points: 2 } }, { table: 'sale_events', rowId: 'e' });
  expect(result).toMatchObject({ appliedCount: 3, stoppedEarly: false });
  const letters = await readRows('SELECT id, payload FROM sync_dead_letters');
  // Both events for x share one letter, and the later data wins. The sale_events change counts as
  // applied but leaves no letter.
  expect(letters).toEqual([
    { id: 'quarantine:loyalty_cards:x', payload: '{"entity_id":"x","data":{"points":2,"id":"x"}}' },
  ]);
  // Counts the quarantined events, not the letters: two events, one letter.
  expect(await withDbTransaction((db) => readAppState(db, CATCHUP_QUARANTINE_COUNT_KEY))).toBe('2');
});

it('reads events of every form', () => {
  expect(mapCatchupEventToChange(shelf('a'))).toMatchObject({ operation: 'create', entity_id: 'a', data: { id: 'a' } });
  // A numeric id isn't taken as the entity's id but stays in the data. A missing operation is read
  // as an update, and a missing table as empty text.
  expect(mapCatchupEventToChange({ data: { id: 7 } })).toMatchObject({
    table: '',
    operation: 'update',
    entity_id: null,
    data: { id: 7 },
  });
});
