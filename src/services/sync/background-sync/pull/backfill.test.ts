/*
 * Runs the backfill against a local database with 501 till records, one of them marked for repair,
 * and checks the sales made, the marks left and the events sent.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { type LocalDataEvent, localDataEvents } from '@/stores/local-data-events';
import { runLegacyLocalToSalesBackfill } from './backfill';
import { salesProjectionRepairKey } from './page';
import { insertRow, OUTLET, readRows, withOpenOutlet } from './testing';

withOpenOutlet();
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

const marks = () => readRows("SELECT key FROM app_state WHERE key LIKE 'sales_projection_repair:%' ORDER BY key");

it('makes all missing sales, and puts right those that are marked', async () => {
  for (let index = 0; index < 501; index += 1)
    await insertRow('transactions', { id: `old-${index}`, store_id: OUTLET });
  await insertRow('transaction_items', { id: 'line', transaction_id: 'old-1' });
  const db = await getLocalDb();
  await writeAppState(db, salesProjectionRepairKey(OUTLET, 'old-1'), '1');
  // No till record has this id, so no sale comes of it and the mark has to stay.
  await writeAppState(db, salesProjectionRepairKey(OUTLET, 'not-here'), '1');
  const events: LocalDataEvent[] = [];
  const stop = localDataEvents.subscribe((event) => events.push(event));

  await runLegacyLocalToSalesBackfill();
  // The second run finds nothing to make or repair. It must stay silent, which is why exactly one
  // event is expected below.
  await runLegacyLocalToSalesBackfill();
  stop();
  expect(await readRows('SELECT COUNT(*) AS n FROM sales')).toEqual([{ n: 501 }]);
  // The line came in through the repair of old-1, whose mark is therefore gone.
  expect(await readRows('SELECT id, sale_id FROM sale_items')).toEqual([{ id: 'line', sale_id: 'old-1' }]);
  expect(await marks()).toEqual([{ key: salesProjectionRepairKey(OUTLET, 'not-here') }]);
  expect(events).toMatchObject([{ reason: 'legacy-local-to-sales', tables: ['sales', 'sale_items'] }]);
});
