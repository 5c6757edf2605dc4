import { deleteAppState, writeAppState } from '@/db/app-state';
import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { nowIso } from '@/lib/dates/time';
import { readRecord, type ServerRow } from '@/lib/values/server-row';
import { readUnsentChanges } from '@/services/local-write/unsent-work';

/** "1" once the outlet has all of the merchant's customer profiles. */
export const CUSTOMER_PROFILE_HYDRATE_MARKER_PREFIX = 'sync:customer_profiles_hydrated:';
/** Where a copy that is under way goes on. */
export const CUSTOMER_PROFILE_HYDRATE_CURSOR_PREFIX = 'sync:customer_profiles_snapshot_after:';

export const customerProfileHydrateMarkerKey = (storeId: string) => CUSTOMER_PROFILE_HYDRATE_MARKER_PREFIX + storeId;
export const customerProfileHydrateCursorKey = (storeId: string) => CUSTOMER_PROFILE_HYDRATE_CURSOR_PREFIX + storeId;

/** Of a customer who was left here, whoever sells to them sends all but the limit. It stays until the server has one. */
const HAS_OWN_LIMIT = 'customer_profiles.version = 0 AND excluded.credit_limit_cents IS NULL';
const PROFILES = mapRows('customer_profiles', {
  skipOnUpdate: ['created_at'],
  onUpdate: {
    credit_limit_cents: `IIF(${HAS_OWN_LIMIT}, customer_profiles.credit_limit_cents, excluded.credit_limit_cents)`,
    version: `IIF(${HAS_OWN_LIMIT}, 0, excluded.version)`,
  },
});
const CONTACTS = mapRows('customer_profile_contacts', { skipOnUpdate: ['created_at'] });

/** Profiles and contacts arrive in one list: a contact names the business it belongs to. */
export async function applyCustomerProfileRow(
  db: LocalDb,
  rows: readonly ServerRow[],
  { now = nowIso() }: { now?: string } = {},
): Promise<number> {
  const keyed = rows.filter((row) => row.id);
  const isContact = (row: ServerRow) => Boolean(row.business_profile_id);
  await applyMappedRows(
    db,
    PROFILES,
    keyed.filter((row) => !isContact(row)),
    now,
  );
  await applyMappedRows(db, CONTACTS, keyed.filter(isContact), now);
  await keepUnsentTerms(db, new Set(keyed.map(({ id }) => id)));
  return keyed.length;
}

/** A limit that was set here travels with the customer, and holds until the server has it. */
async function keepUnsentTerms(db: LocalDb, written: ReadonlySet<unknown>): Promise<void> {
  for (const { operation, payload } of await readUnsentChanges(db, ['customers'])) {
    const customer = readRecord(payload);
    if (!written.has(customer?.profile_id)) continue;
    for (const column of ['credit_limit_cents', 'payment_terms_days']) {
      const value = customer?.[column];
      // An empty field of the form for a new customer doesn't lift the limit that they have at another outlet.
      if (value === undefined || (value === null && operation === 'create')) continue;
      await db.runAsync(`UPDATE customer_profiles SET ${column} = ? WHERE id = ?`, [
        value === null ? null : Number(value),
        String(customer?.profile_id),
      ]);
    }
  }
}

/** A snapshot that carries the profiles carries them all: nothing is left to copy in the background. */
export async function importBootstrapCustomerProfiles(
  db: LocalDb,
  storeId: string,
  rows: readonly ServerRow[],
): Promise<void> {
  await applyCustomerProfileRow(db, rows);
  await markHydrated(db, storeId);
}

export async function markHydrated(db: LocalDb, storeId: string): Promise<void> {
  await deleteAppState(db, customerProfileHydrateCursorKey(storeId));
  await writeAppState(db, customerProfileHydrateMarkerKey(storeId), '1');
}
