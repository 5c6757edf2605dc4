/*
 * Checks that a settings row from the server updates the columns it brings in an existing local
 * row and keeps a column it doesn't mention.
 */
import { describe, expect, test } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { applyStoreSettingsRow } from '@/services/catalog/catalog-rows';

describe('a settings row of the server', () => {
  useTestDb();

  test('leaves the marks alone that only this device sets', async () => {
    const db = await getLocalDb();
    await db.runAsync("INSERT INTO store_settings (store_id, owner_wizard_completed_at) VALUES ('st', '2026-03-01')");
    // The row carries no owner_wizard_completed_at, so a write that replaced the whole local row
    // would fail the check below.
    await applyStoreSettingsRow(db, { store_id: 'st', timezone: 'Africa/Accra' });
    expect(await db.getFirstAsync('SELECT timezone, owner_wizard_completed_at FROM store_settings')).toEqual({
      timezone: 'Africa/Accra',
      owner_wizard_completed_at: '2026-03-01',
    });
  });
});
