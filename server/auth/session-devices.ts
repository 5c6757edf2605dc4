import { findDevice } from '../books/devices';
import type { DeviceRow, SessionRow } from '../data/rows';
import type { Store } from '../data/store';
import { conflict } from '../http/errors';

/** Renaming a device gives it a new id, so an honest session may have a few. */
const MOST_DEVICES = 20;

const devicesOf = ({ device_id: last, device_ids: all }: SessionRow): string[] =>
  [last, ...(Array.isArray(all) ? all : [])].filter((id) => typeof id === 'string');

/** Most calls don't say which device makes them; their session remembers, and forgets none. */
export function noteDevice(store: Store, { id }: SessionRow, deviceId: string): void {
  const session = store.get('sessions', id);
  if (!session || session.device_id === deviceId) return;
  const device_ids = [...new Set([...devicesOf(session), deviceId])];
  if (device_ids.length > MOST_DEVICES) throw conflict('This session was used on too many devices. Sign in again.');
  store.change({}, (write) => write.put('sessions', { id, device_id: deviceId, device_ids }));
}

/**
 * The devices of a session that an outlet has blocked. Any of them keeps it out there, whatever id a call names, and
 * nowhere else.
 */
export function blockedDevices(store: Store, storeId: string, { id }: SessionRow, named?: string): DeviceRow[] {
  const session = store.get('sessions', id);
  return [...(session ? devicesOf(session) : []), ...(named ? [named] : [])]
    .flatMap((deviceId) => findDevice(store, storeId, deviceId) ?? [])
    .filter((device) => device.status === 'blocked');
}
