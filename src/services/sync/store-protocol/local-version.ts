import { withLocalDb } from '@/db';
import { writeAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';
import { errorText } from '@/db/sql-helpers';
import { forgetLastBootstrapTime } from '@/services/sync/store/stamps';

/**
 * The store protocol is the way in which the server shapes an outlet's data. Each outlet's copy on this device was
 * built under one, and must be downloaded anew when the server has moved on.
 */

/** 0 when it isn't known. */
export async function getLocalStoreProtocolVersion(storeId: string): Promise<number> {
  try {
    const row = await withLocalDb((db) =>
      db.getFirstAsync<{ store_protocol_version: unknown }>(
        'SELECT store_protocol_version FROM store_settings WHERE store_id = ?',
        [storeId],
      ),
    );
    const version = row?.store_protocol_version;
    return typeof version === 'number' && Number.isFinite(version) ? version : 0;
  } catch {
    return 0;
  }
}

export async function persistStoreProtocolVersion(storeId: string, version: number): Promise<void> {
  await withDbTransaction(async (db) => {
    await db.runAsync('UPDATE store_settings SET store_protocol_version = ? WHERE store_id = ?', [version, storeId]);
    await writeAppState(db, `store_protocol_version:${storeId}`, String(version));
  }, `persistStoreProtocolVersion:${storeId}`);
}

export async function isLocalProtocolStale(storeId: string, serverVersion: number): Promise<boolean> {
  return (await getLocalStoreProtocolVersion(storeId)) < serverVersion;
}

/** The next look at the outlet asks for a new download. Never fails. */
export async function invalidateBootstrapFreshness(storeId: string): Promise<void> {
  try {
    await forgetLastBootstrapTime(storeId);
  } catch (error) {
    console.warn('[storeProtocol] Failed to invalidate bootstrap freshness:', errorText(error));
  }
}
