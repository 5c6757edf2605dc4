/*
 * Checks against a test database which time zone an outlet gets from its settings row, its stores
 * row or neither.
 */
import { expect, it } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { loadStoreTimezone } from './store-timezone';

useTestDb();

it("reads the outlet's own time zone, and takes Accra's for one without", async () => {
  const db = await getLocalDb();
  // The blank zone of 'accra' still counts as set: COALESCE passes over null only, so Lagos from
  // its stores row isn't used.
  await db.runAsync(
    "INSERT INTO store_settings (store_id, timezone) VALUES ('lagos', ' Africa/Lagos '), ('accra', ' ')",
  );
  await db.runAsync(
    "INSERT INTO stores (id, timezone) VALUES ('accra', 'Africa/Lagos'), ('never opened', 'Africa/Lagos')",
  );
  expect(await Promise.all(['lagos', 'never opened', 'accra', 'unknown'].map(loadStoreTimezone))).toEqual([
    'Africa/Lagos',
    'Africa/Lagos',
    'Africa/Accra',
    'Africa/Accra',
  ]);
});
