/*
 * Keeps each outlet's device list in the local table store_devices. A fresh list from the server
 * replaces the outlet's rows as a whole, while the single-row calls carry over one change to one
 * device. All of these writes pass through writeCache, which runs them in a queued transaction and
 * turns a failure into a console warning. Reading likewise gives an empty list instead of an
 * error.
 */
import { type LocalDb, withLocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import { type DeviceRecord, normalizeDeviceRecord } from '@/lib/devices/device-record';

// The registry as the server last told it. A failure here never fails a call that the server has carried out.

async function writeCache(label: string, failure: string, work: (db: LocalDb) => Promise<unknown>): Promise<void> {
  // The promise resolves even when the write failed, so a caller that awaits it can't tell a
  // stored change from a lost one.
  await withDbTransaction(work, label).catch((error) => console.warn(`[DeviceService] ${failure}`, { label, error }));
}

export function saveLocalSnapshot(storeId: string, devices: readonly DeviceRecord[]): Promise<void> {
  return writeCache(`device-snapshot:${storeId}`, 'Failed to persist device snapshot', async (db) => {
    // Without this delete, a device that is missing from the new list would stay cached. The
    // insert alone only replaces or adds rows.
    await db.runAsync('DELETE FROM store_devices WHERE store_id = ?', [storeId]);
    // The outlet comes from the argument, not from the record. registeredAt and lastSeenAt are
    // each bound twice: the second pair fills created_at and updated_at.
    await db.runRowsAsync(
      `INSERT OR REPLACE INTO store_devices (id, store_id, device_id, fingerprint, label, platform_id, device_name,
         platform, status, registered_at, last_seen_at, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      devices.map((device) => [
        device.id,
        storeId,
        device.deviceId,
        device.fingerprint,
        device.label,
        device.platformId,
        device.deviceName,
        device.platform,
        device.status,
        device.registeredAt,
        device.lastSeenAt,
        device.registeredAt,
        device.lastSeenAt,
      ]),
    );
  });
}

export async function listCachedDevices(storeId: string | null | undefined): Promise<DeviceRecord[]> {
  if (!storeId) return [];
  try {
    const rows = await withLocalDb((db) =>
      db.getAllAsync(
        `SELECT id, device_id AS deviceId, fingerprint, label, platform_id AS platformId, device_name AS deviceName,
           platform, status, registered_at AS registeredAt, last_seen_at AS lastSeenAt
         FROM store_devices WHERE store_id = ? ORDER BY COALESCE(registered_at, created_at)`,
        [storeId],
      ),
    );
    return rows.map((row) => normalizeDeviceRecord(row));
  } catch (error) {
    console.warn('[DeviceService] Failed to read cached devices', error);
    return [];
  }
}

/**
 * Both columns are needed, since the table holds the lists of several outlets. The two
 * placeholders come last in each statement, so storeId and deviceId must be bound last and in that
 * order.
 */
const ONE_DEVICE = 'store_id = ? AND device_id = ?';

/**
 * An update that finds no row changes nothing: a device that isn't cached yet is not added here.
 */
export const updateCachedDeviceStatus = (storeId: string, deviceId: string, status: string): Promise<void> =>
  writeCache('device-status', 'Failed to update cached device status', (db) =>
    db.runAsync(`UPDATE store_devices SET status = ?, updated_at = ? WHERE ${ONE_DEVICE}`, [
      status,
      nowIso(),
      storeId,
      deviceId,
    ]),
  );

export const updateCachedDeviceName = (storeId: string, deviceId: string, name: string): Promise<void> =>
  writeCache('device-name', 'Failed to update cached device name', (db) =>
    db.runAsync(`UPDATE store_devices SET device_name = ?, updated_at = ? WHERE ${ONE_DEVICE}`, [
      name,
      nowIso(),
      storeId,
      deviceId,
    ]),
  );

export const removeCachedDevice = (storeId: string, deviceId: string): Promise<void> =>
  writeCache('device-removal', 'Failed to remove cached device', (db) =>
    db.runAsync(`DELETE FROM store_devices WHERE ${ONE_DEVICE}`, [storeId, deviceId]),
  );
