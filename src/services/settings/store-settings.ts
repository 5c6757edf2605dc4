/*
 * Reads an outlet's settings from the local database and saves single settings to it. A save
 * upserts one column and queues the whole row for sync within the same local write, so a change
 * made offline waits in the queue. The two cash-up settings are then also sent straight to the
 * server; a failure there is only logged, since the queued row carries the same value.
 */
import { type ReadDb, withLocalDb } from '@/db';
import { secureStorage } from '@/lib/access/secure-storage';
import { nowIso } from '@/lib/dates/time';
import { buildStoreSettingsPayload, type StoreSettingsPayload } from '@/lib/settings/store-settings-payload';
import { apiClient } from '@/services/api';
import { bearer } from '@/services/api/authorization';
import { type LocalWrite, writeLocally } from '@/services/local-write';

export const REFRESH_INTERVAL_MINUTES = { least: 15, most: 1440 };

type Setting = keyof StoreSettingsPayload;

/**
 * Takes the handle, so that the enqueue reads through the write's own and finds the row just
 * saved.
 */
const readRow = (db: ReadDb, storeId: string) =>
  db.getFirstAsync('SELECT * FROM store_settings WHERE store_id = ? LIMIT 1', [storeId]);

/** With the default for whatever the outlet never set. */
export async function loadStoreSettings(storeId: string): Promise<StoreSettingsPayload> {
  return buildStoreSettingsPayload(storeId, (await withLocalDb((db) => readRow(db, storeId))) ?? {});
}

export async function saveCashierEndShift(storeId: string, enabled: boolean): Promise<void> {
  await saveSetting(storeId, 'cash_up_enabled_for_cashiers', Number(enabled));
  await sendCashUpPolicy(storeId, { cash_up_enabled_for_cashiers: enabled });
}

export async function saveRenderWeekday(storeId: string, weekday: number): Promise<void> {
  await saveSetting(storeId, 'van_render_weekday', weekday);
  await sendCashUpPolicy(storeId, { van_render_weekday: weekday });
}

export const saveRefreshInterval = (storeId: string, minutes: number): Promise<void> =>
  saveSetting(storeId, 'bootstrap_interval_minutes', minutes);

/**
 * The column name goes into the SQL text, as a column can't be bound. Callers pass literals, and
 * the Setting type is what limits them.
 */
function saveSetting(storeId: string, setting: Setting, value: number): Promise<void> {
  return writeLocally({ reason: 'store-settings-saved', tables: ['store_settings'] }, async (write) => {
    // A conflict keeps created_at and raises version by one: null becomes 1, 4 becomes 5.
    await write.db.runAsync(
      `INSERT INTO store_settings (store_id, ${setting}, created_at, updated_at) VALUES (?1, ?2, ?3, ?3)
       ON CONFLICT(store_id) DO UPDATE SET ${setting} = ?2, updated_at = ?3, version = COALESCE(version, 0) + 1`,
      [storeId, value, nowIso()],
    );
    // After the upsert, because it reads the row back to build the payload.
    await enqueueStoreSettingsSync(write, storeId, [setting]);
  });
}

/** Queues the whole row. It names what was changed here, so that its other columns undo nothing of another till's. */
export async function enqueueStoreSettingsSync(write: LocalWrite, storeId: string, changed: readonly Setting[]) {
  const row = await readRow(write.db, storeId);
  // Without a row nothing is queued, and the call still resolves.
  if (!row) return console.warn('[storeSettingsSync] enqueue: no local store_settings row', { storeId });
  const payload = { ...buildStoreSettingsPayload(storeId, row), changed_fields: changed };
  await write.enqueue({ entityType: 'store_settings', entityId: storeId, operation: 'update', payload });
}

/** Only hastens what the outbox brings anyway. */
async function sendCashUpPolicy(storeId: string, policy: Partial<StoreSettingsPayload>): Promise<void> {
  try {
    const token = await secureStorage.getAuthToken();
    if (token) await apiClient.put(`/stores/${encodeURIComponent(storeId)}/cash-ups/policy`, policy, bearer(token));
  } catch (error) {
    console.warn('[storeSettingsSync] The cash-up policy goes with the next sync', error);
  }
}
