import type { LocalDb } from '@/db';
import { deleteAppState } from '@/db/app-state';
import { mapRows } from '@/db/mapped-row';
import { parseQueueTimestampMs as timeMs } from '@/lib/sync/review/membership-loss';
import { numberOr, type ServerRow } from '@/lib/values/server-row';
import { phoneToStore } from '@/services/access/offline-passcode/people-rows';
import { applyStoreSettingsRow } from '@/services/catalog/catalog-rows';
import { upsertMerchant, upsertStore } from '@/services/sync/local-store/outlet';
import { lastBootstrapKey } from '@/services/sync/store/stamps';
import { applyStoreCatalogSnapshot } from '@/services/sync/sync-apply/store-catalog';
import type { RowChange, TableRule } from '../row-change';
import { deleteRows, markRows, rowWithTimes, storedAsSent, writeMapped } from './rule';

const merchants: TableRule = {
  ...storedAsSent('merchants'),
  async write({ db, now }, changes) {
    for (const change of changes) await upsertMerchant(db, rowWithTimes(change), now);
  },
};

const stores: TableRule = {
  ...storedAsSent('stores'),
  async write({ db, now }, changes) {
    for (const change of changes) {
      const row = rowWithTimes(change);
      if ('catalog_id' in row) await applyStoreCatalogSnapshot(db, { store_id: change.id, catalog_id: row.catalog_id });
      await upsertStore(db, { ...row, id: String(change.id) }, now);
    }
  },
};

const storeSettings: TableRule = {
  ...storedAsSent('store_settings'),
  key: ['store_id'],
  async write({ db, now }, changes) {
    for (const change of changes) {
      await applyStoreSettingsRow(db, await withProtocolOfLocalData(db, rowWithTimes(change)), { now });
    }
  },
};

/**
 * An outlet that was upgraded from another device is to be downloaded anew. Until then the protocol here stays the one
 * that the data was built under, or nothing would tell that it is behind.
 */
async function withProtocolOfLocalData(db: LocalDb, settings: ServerRow): Promise<ServerRow> {
  const storeId = String(settings.store_id);
  const stored = await db.getFirstAsync('SELECT store_protocol_version FROM store_settings WHERE store_id = ?', [
    storeId,
  ]);
  const builtUnder = numberOr(stored?.store_protocol_version, 0);
  if (!stored || numberOr(settings.store_protocol_version, 0) <= builtUnder) return settings;
  await deleteAppState(db, lastBootstrapKey(storeId));
  return { ...settings, store_protocol_version: builtUnder };
}

/** What the device knows of a person is never taken away by a row that leaves it out. */
const USERS = mapRows('users', {
  skipOnUpdate: ['created_at'],
  preserveIfNull: ['email', 'phone', 'role', 'first_name', 'last_name', 'country_code'],
});

const users: TableRule = {
  ...storedAsSent('users'),
  async write(run, changes) {
    const withDigits = ({ row }: RowChange) =>
      typeof row.phone === 'string' ? { ...row, phone: phoneToStore(row.phone) } : row;
    await writeMapped(
      run,
      USERS,
      changes.map((change) => ({ ...change, row: withDigits(change) })),
    );
  },
};

const memberships = storedAsSent('store_members', {
  preserveIfNull: ['role_version', 'role_updated_at', 'sells_from_location_id'],
});

const revoke = markRows(
  'store_members',
  `is_active = 0, status = 'revoked', deleted_at = ?1, revoked_at = COALESCE(revoked_at, ?1), updated_at = ?1`,
);

const storeMembers: TableRule = {
  ...memberships,
  async write(run, changes) {
    await memberships.write(run, changes);
    // A row may leave the place out. One that says "none" takes it away, or a new cashier would go on selling what lies
    // in the warehouse of their old job.
    const withoutPlace = changes.filter(({ row }) => row.sells_from_location_id === null).map(({ row }) => row.id);
    if (withoutPlace.length === 0) return;
    await run.db.runAsync(
      'UPDATE store_members SET sells_from_location_id = NULL WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(withoutPlace)],
    );
  },
  async remove(run, changes) {
    await revoke(
      run,
      changes.filter((change) => !isRestored(change)),
    );
    const restored = changes.filter(isRestored).map((change) => ({ ...change, row: { ...change.row, ...BACK_IN } }));
    await memberships.write(run, restored);
  },
};

const BACK_IN = { deleted_at: null, revoked_at: null };

/** Somebody who was let in again may still carry the time of the earlier removal, and so looks deleted. */
function isRestored({ row }: RowChange): boolean {
  const isIn = row.status === 'active' && Boolean(row.is_active);
  return isIn && (timeMs(row.updated_at) ?? 0) > (timeMs(row.deleted_at) ?? Number.POSITIVE_INFINITY);
}

const deletedForGood = (table: string): TableRule => ({ ...storedAsSent(table), remove: deleteRows(table) });

export const ORGANISATION_TABLES: Readonly<Record<string, TableRule>> = {
  merchants,
  stores,
  store_settings: storeSettings,
  users,
  store_members: storeMembers,
  merchant_members: storedAsSent('merchant_members'),
  role_definitions: storedAsSent('role_definitions'),
  role_permissions: deletedForGood('role_permissions'),
  store_member_roles: deletedForGood('store_member_roles'),
  store_member_role_packs: deletedForGood('store_member_role_packs'),
  merchant_role_pack_items: deletedForGood('merchant_role_pack_items'),
};
