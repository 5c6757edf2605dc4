import { deleteAppState } from '@/db/app-state';
import { withDbTransaction } from '@/db/db-queue';

/** Earlier versions kept a list of the outlets a device was allowed to open. It is only deleted now. */
export const DEVICE_ALLOWED_STORE_IDS_KEY = 'device:allowed_store_ids';

export function getLocalDeviceAllowlist(): string[] {
  return [];
}

export async function setLocalDeviceAllowlist(_ids: readonly string[]): Promise<void> {
  await withDbTransaction((db) => deleteAppState(db, DEVICE_ALLOWED_STORE_IDS_KEY), 'clearDeviceAllowlist').catch(
    () => {},
  );
}

export function filterStoresByDeviceAllowlist<T>(stores: readonly T[], _allowlist: readonly string[]): readonly T[] {
  return stores;
}
