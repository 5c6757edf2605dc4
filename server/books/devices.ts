import { randomUUID } from 'node:crypto';
import { awaitsJob } from '../auth/roles';
import type { DeviceRow, Json, Row, StoreRow } from '../data/rows';
import type { Store } from '../data/store';
import { conflict } from '../http/errors';
import { asInput } from '../http/input';

const SEEN_EVERY_MS = 5 * 60_000;

/** A device id is made of a fingerprint (whose second part is the platform) and a label: "k7f2_android_TILL1". */
function partsOf(deviceId: string): { fingerprint: string; platform: string; label: string } {
  const parts = deviceId.split('_');
  return {
    fingerprint: parts.slice(0, 2).join('_'),
    platform: parts[1] ?? 'unknown',
    label: parts.at(-1) ?? deviceId,
  };
}

export function findDevice(store: Store, storeId: string, deviceId: string): DeviceRow | undefined {
  return store.ofOutlet('store_devices', storeId).find((row) => row.device_id === deviceId && !row.deleted_at);
}

export function registerDevice(
  store: Store,
  storeId: string,
  deviceId: string,
  userId: string,
  more: Row = {},
): DeviceRow {
  const known = findDevice(store, storeId, deviceId);
  if (!known) refuseTooMany(store, storeId, userId);
  const now = store.now().toISOString();
  const { fingerprint, platform, label } = partsOf(deviceId);
  return store.change({ deviceId, userId }, (write) =>
    write.put('store_devices', {
      ...(!known && {
        fingerprint,
        platform_id: platform,
        platform,
        label,
        status: 'active',
        registered_at: now,
        registered_by: userId,
      }),
      ...more,
      id: known?.id ?? randomUUID(),
      store_id: storeId,
      device_id: deviceId,
      last_seen_at: now,
      last_used_by: userId,
    }),
  );
}

const MOST_DEVICES = { withoutJob: 3, atWork: 100 };
/** A browser that forgets everything is a new device each time. */
const COUNTS_FOR_MS = 30 * 86_400_000;

const isNewcomer = (store: Store, storeId: string, userId: string): boolean =>
  store.ofOutlet('store_members', storeId).some((member) => member.user_id === userId && awaitsJob(member));

/** Every device is in the copy that all tills download. */
function refuseTooMany(store: Store, storeId: string, userId: string): void {
  const since = new Date(store.now().getTime() - COUNTS_FOR_MS).toISOString();
  const theirs = store
    .ofOutlet('store_devices', storeId)
    .filter((row) => row.registered_by === userId && !row.deleted_at && String(row.last_seen_at) > since);
  const most = isNewcomer(store, storeId, userId) ? MOST_DEVICES.withoutJob : MOST_DEVICES.atWork;
  if (theirs.length >= most) throw conflict('You have registered too many devices here.', { code: 'TOO_MANY_DEVICES' });
}

/** A device that works with an outlet is known there from its first call on. */
export function meetDevice(store: Store, storeId: string, deviceId: string, userId: string): DeviceRow {
  const known = findDevice(store, storeId, deviceId);
  // Whoever waits for a job may stand at the shop's till, but leaves no mark on it.
  if (known && known.registered_by !== userId && isNewcomer(store, storeId, userId)) return known;
  const wasSeen = known && store.now().getTime() - Date.parse(String(known.last_seen_at)) < SEEN_EVERY_MS;
  if (known && wasSeen && known.last_used_by === userId) return known;
  return registerDevice(store, storeId, deviceId, userId, known ? {} : { is_auto: true });
}

/** Each user of a phone has a token of their own there, so nobody can lead another's notices away. */
export const pushTokenId = (outlet: StoreRow, deviceId: string, userId: string): string =>
  `${outlet.merchant_id}:${deviceId}:${userId}`;

/** The record as the registry's calls give it. */
export function deviceRecord(store: Store, row: DeviceRow): { [key: string]: Json | undefined } {
  const member = store.ofOutlet('store_members', row.store_id).find((one) => one.user_id === row.last_used_by);
  const nameOf = (userId: unknown) => {
    const user = store.get('users', String(userId));
    return user ? [user.first_name, user.last_name].filter(Boolean).join(' ') || user.username : null;
  };
  return {
    id: row.id,
    deviceId: row.device_id,
    fingerprint: row.fingerprint,
    label: row.label,
    platformId: row.platform_id,
    deviceName: row.device_name ?? '',
    displayName: row.device_name ?? null,
    hardwareLabel: asInput(row.metadata).hardwareLabel ?? null,
    platform: row.platform,
    status: row.status,
    registeredAt: row.registered_at,
    lastSeenAt: row.last_seen_at,
    isOnline: store.now().getTime() - Date.parse(String(row.last_seen_at)) < 2 * SEEN_EVERY_MS,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    allowedStoreIds: row.allowed_store_ids ?? [],
    metadata: row.metadata ?? null,
    lastUsedBy: member ? { userId: member.user_id, name: nameOf(member.user_id), role: member.role } : null,
    addedBy: row.registered_by ? { name: nameOf(row.registered_by) } : null,
    pushQuarantinedAt: row.push_quarantined_at ?? null,
    pushQuarantineReason: row.push_quarantine_reason ?? null,
  };
}
