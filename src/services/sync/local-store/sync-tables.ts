import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import type { ServerRow } from '@/lib/values/server-row';

const DEVICES = mapRows('store_devices', { defaults: { status: 'pending', registered_at: (_device, now) => now } });

export async function replaceDevices(
  db: LocalDb,
  storeId: string,
  devices: readonly ServerRow[],
  now: string,
): Promise<void> {
  await db.runAsync('DELETE FROM store_devices WHERE store_id = ?', [storeId]);
  const rows = devices.map((device) => ({ ...device, store_id: device.store_id ?? storeId }));
  await applyMappedRows(db, DEVICES, rows, now);
}

const METADATA = mapRows('sync_metadata', { defaults: { version: 1, last_modified_at: (_row, now) => now } });

/** The server's version marks; those of all outlets are replaced. */
export async function replaceSyncMetadata(db: LocalDb, rows: readonly ServerRow[], now: string): Promise<void> {
  await db.runAsync('DELETE FROM sync_metadata');
  await applyMappedRows(db, METADATA, rows, now);
}

/**
 * The outbox is this device's own: nothing of the server's comes in. What was sent stays too, until the daily purge: the
 * server may lose it, and get it again.
 */
export async function replaceSyncQueue(db: LocalDb, serverRows: readonly ServerRow[]): Promise<void> {
  const unsent = await db.getFirstAsync<{ count: number }>(
    "SELECT COUNT(*) AS count FROM sync_queue WHERE sync_status IN ('pending', 'failed', 'processing')",
  );
  console.info('[LocalStoreService] Outbound queue hygiene (no server import)', {
    unsent: unsent?.count ?? 0,
    ignoredServerRows: serverRows.length,
  });
}
