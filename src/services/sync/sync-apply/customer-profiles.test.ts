/*
 * Checks when a background copy of customer profiles goes ahead, how its pages move the stored
 * state, and that a snapshot with profiles completes it. The decision is tested as a plain
 * function with a given time. The other tests write to a test database and read the tables and app
 * state back with SQL.
 */
import { describe, expect, test } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { applyCustomerProfileHydratePage, HYDRATE_RETRY_MS, profileHydrateDecision } from './customer-profile-hydrate';
import { importBootstrapCustomerProfiles } from './customer-profiles';

const OUTLET = '5f0c2f1e-0000-4000-8000-000000000001';

async function all(sql: string) {
  return (await getLocalDb()).getAllAsync(sql);
}

describe('customer profiles', () => {
  useTestDb();

  // The decision gets this fixed time, so one hour ahead stays within the six-hour limit and seven
  // hours stays beyond it whenever the test runs.
  const NOW = Date.parse('2026-03-05T10:00:00Z');
  const inHours = (hours: number) => new Date(NOW + hours * 3_600_000).toISOString();
  const cursor = { updated_at: 'u', id: 'i' };

  test.each([
    ['done', { marker: '1' }, { action: 'skip' }],
    ['put off', { retryAt: inHours(1) }, { action: 'skip' }],
    ['put off by a clock that was wrong', { retryAt: inHours(7) }, { action: 'fetch', after: null }],
    ['due again', { retryAt: inHours(-1), cursor: JSON.stringify(cursor) }, { action: 'fetch', after: cursor }],
    ['with a broken cursor', { cursor: '{}' }, { action: 'fetch', after: null }],
  ])('a copy that is %s', (_what, state, expected) => {
    expect(profileHydrateDecision({ marker: null, cursor: null, retryAt: null, ...state }, NOW)).toEqual(expected);
    expect(HYDRATE_RETRY_MS).toBe(21_600_000);
  });

  test('pages move the cursor until the copy is complete', async () => {
    const db = await getLocalDb();
    // One row of each kind: a is a profile, b names a business and so is a contact, and the third
    // has no id and is left out.
    const rows = [{ id: 'a', display_name: 'Ama' }, { id: 'b', business_profile_id: 'a' }, { display_name: 'no id' }];
    const apply = (page: object) => applyCustomerProfileHydratePage(db, OUTLET, page);
    expect(await apply({ unavailable: true, rows })).toBe('paused');
    expect(await all('SELECT id FROM customer_profiles')).toEqual([]);
    expect(await apply({ rows, hasMore: true, next: cursor })).toBe('continue');
    // This cursor lacks updated_at, so the copy pauses, and the check below finds the cursor of
    // the page before still in place.
    expect(await apply({ hasMore: true, next: { id: 'i' } })).toBe('paused');
    expect(await all("SELECT value FROM app_state WHERE key LIKE 'sync:%'")).toEqual([
      { value: JSON.stringify(cursor) },
    ]);
    // Without hasMore the page is the last one: the cursor goes, and the marker is the only value
    // left under the sync: keys.
    expect(await apply({ rows: [] })).toBe('complete');
    expect(await all("SELECT value FROM app_state WHERE key LIKE 'sync:%'")).toEqual([{ value: '1' }]);
    expect(await all('SELECT id FROM customer_profile_contacts')).toEqual([{ id: 'b' }]);
  });

  test('a snapshot with the profiles completes the copy', async () => {
    await importBootstrapCustomerProfiles(await getLocalDb(), OUTLET, [{ id: 'a' }]);
    expect(await all("SELECT value FROM app_state WHERE key LIKE 'sync:%'")).toEqual([{ value: '1' }]);
  });
});
