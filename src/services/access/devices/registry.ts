/*
 * Carries the device calls to the server and, where a local copy is kept, brings it in line after
 * a success. The order matters: authorization first, then the request, then the cache, so that a
 * refused call leaves the cached list as it was. Registering, listing and renaming take a 404 for
 * a missing endpoint and give a reduced answer; the other calls let it reach the caller as an
 * error.
 */
import {
  type DeviceIdentity,
  DeviceLabelRequiredError,
  getDeviceIdentity,
  getDeviceMetadata,
  getOrCreateDeviceId,
  saveDeviceLabel,
} from '@/lib/access/device-utils';
import { ApiError, isNotFound } from '@/lib/api/api-error';
import { type DeviceRecord, normalizeDeviceRecord } from '@/lib/devices/device-record';
import { isRecord } from '@/lib/values/guards';
import { filledText } from '@/lib/values/server-row';
import { apiClient } from '@/services/api';
import { authorization } from '@/services/api/authorization';
import { setLocalDeviceAllowlist } from '../auth/device-allowlist';
import { removeCachedDevice, saveLocalSnapshot, updateCachedDeviceName, updateCachedDeviceStatus } from './cache';
import { devicePath, devicesPath } from './paths';

/**
 * An answer that isn't a record becomes an empty one, so reading a field of it gives undefined
 * instead of throwing.
 */
const fieldsOf = (answer: unknown): Record<string, unknown> => (isRecord(answer) ? answer : {});

/**
 * Throws the same error on, so callers can still read its status code. The return type `never`
 * lets it stand in a catch without adding undefined to the result's type.
 */
function fail(what: string, error: unknown): never {
  console.error(`[DeviceService] Failed to ${what}`, error);
  throw error;
}

/**
 * After a 404 only the identity is there. After a success firstTrustedActivation is set, and
 * activeTrustedCount only if the server sent a number.
 */
export interface Registration {
  identity: DeviceIdentity;
  firstTrustedActivation?: boolean;
  activeTrustedCount?: number;
}

export async function registerCurrentDevice(storeId: string | null | undefined, label?: string): Promise<Registration> {
  if (!storeId) throw new Error('Store ID is required to register device.');
  // This comes before the label is saved: if no authorization can be had, the device keeps its old
  // name.
  const headers = await authorization();
  // A given label is stored on the device before the server is asked, so it stays even if the
  // registration then fails.
  const identity = await (label ? saveDeviceLabel(label) : getDeviceIdentity());
  if (!identity.deviceId) throw new DeviceLabelRequiredError();
  try {
    const body = { ...identity, metadata: getDeviceMetadata() };
    const { firstTrustedActivation, activeTrustedCount } = fieldsOf(
      await apiClient.post(devicesPath(storeId, '/register'), body, headers),
    );
    // Only a literal true counts as a first activation. The count is tested by its type, so a 0 is
    // kept.
    return {
      identity,
      firstTrustedActivation: firstTrustedActivation === true,
      ...(typeof activeTrustedCount === 'number' && { activeTrustedCount }),
    };
  } catch (error) {
    if (!isNotFound(error)) fail('register device', error);
    console.warn('[DeviceService] Device register endpoint missing, skipping remote sync', { storeId });
    // This resolves like a success, so announceDeviceName counts the label as told and doesn't
    // send it to that outlet again.
    return { identity };
  }
}

/** In the `background`, a refusal raises no notice. */
export async function listDevices(
  storeId: string | null | undefined,
  { background = false } = {},
): Promise<DeviceRecord[]> {
  if (!storeId) return [];
  const headers = await authorization();
  try {
    const answer = await apiClient.get(devicesPath(storeId), headers, { suppressPermissionDenied: background });
    // The list may come bare or under `devices`. Anything else is read as no devices.
    const listed = Array.isArray(answer) ? answer : fieldsOf(answer).devices;
    const devices = Array.isArray(listed) ? listed.map((record) => normalizeDeviceRecord(record)) : [];
    // Awaited so that a cache read right after this call sees the new list. If the saving fails,
    // the list is returned all the same.
    await saveLocalSnapshot(storeId, devices);
    return devices;
  } catch (error) {
    if (!isNotFound(error)) fail('fetch devices', error);
    console.warn('[DeviceService] Device listing endpoint missing, returning empty list');
    // Nothing is saved here, so the cached list outlives a 404.
    return [];
  }
}

/** A 404 fails too: an owner must never believe that a lost phone is blocked when it isn't. */
export async function updateStatus(
  storeId: string,
  deviceId: string,
  status: string,
): Promise<{ firstTrustedActivation: boolean }> {
  const headers = await authorization();
  // The id of this device only goes along with the request. If it can't be read, null is sent and
  // the change of status still goes out.
  const currentDeviceId = await getOrCreateDeviceId().catch(() => null);
  const answer = await apiClient
    .patch(devicePath(storeId, deviceId), { status, currentDeviceId }, headers)
    .catch((error) => fail('update device status', error));
  // Reached only once the server has accepted the change, because `fail` throws.
  await updateCachedDeviceStatus(storeId, deviceId, status);
  return { firstTrustedActivation: Boolean(fieldsOf(answer).firstTrustedActivation) };
}

/** Null when the server doesn't know the call or the device. */
export async function renameDevice(storeId: string, deviceId: string, name: string): Promise<DeviceRecord | null> {
  const headers = await authorization();
  try {
    const answer = fieldsOf(await apiClient.put(devicePath(storeId, deviceId), { deviceName: name }, headers));
    // The cache takes the name that was asked for, not the one in the answer.
    await updateCachedDeviceName(storeId, deviceId, name);
    const { deviceName, deviceType, isOnline } = answer;
    // Only these four fields come from the answer, so the rest of the record says nothing about
    // the device's state on the server.
    return normalizeDeviceRecord({ deviceId: answer.deviceId, deviceName, deviceType, isOnline });
  } catch (error) {
    if (!isNotFound(error)) fail('rename device', error);
    console.warn('[DeviceService] Device rename endpoint missing');
    return null;
  }
}

/**
 * A 404 fails here as well, and so does the 409 for a blocked device. In both cases the cached row
 * stays.
 */
export async function removeDevice(storeId: string, deviceId: string): Promise<void> {
  const headers = await authorization();
  await apiClient
    .delete(devicePath(storeId, deviceId), undefined, headers)
    .catch((error) => fail('remove device', error));
  await removeCachedDevice(storeId, deviceId);
}

export async function updateAllowedStores(
  storeId: string,
  deviceId: string,
  storeIds: readonly string[],
): Promise<DeviceRecord | null> {
  const body = { allowed_store_ids: storeIds };
  // There is no catch: a refusal goes to the caller unlogged, and the local allowlist isn't
  // touched.
  const { device } = fieldsOf(await apiClient.patch(devicePath(storeId, deviceId), body, await authorization()));
  const record = device ? normalizeDeviceRecord(device) : null;
  // The list in the answer goes first. The one that was asked for stands in only when the answer
  // has no device or its record has no list; an empty list counts as a list.
  await setLocalDeviceAllowlist(record?.allowedStoreIds ?? storeIds);
  return record;
}

/** A paused device goes on selling and downloading. It hears of the pause in the answer to its next upload. */
export async function setUploadsPaused(storeId: string, deviceId: string, paused: boolean): Promise<void> {
  // Pausing and releasing are two endpoints, and only the pause carries a reason.
  const path = devicePath(storeId, deviceId, paused ? '/quarantine-push' : '/release-push');
  await apiClient.post(path, paused ? { reason: 'manual' } : {}, await authorization());
}

export async function savePushToken(storeId: string, deviceId: string, token: string): Promise<void> {
  await apiClient.put(devicePath(storeId, deviceId, '/push-token'), { push_token: token }, await authorization());
}

/**
 * The answer is passed on unread, so callers must check its shape themselves.
 */
export async function getDevicePolicy(storeId: string): Promise<unknown> {
  return apiClient.get(devicesPath(storeId, '/policy'), await authorization());
}

export async function updateDevicePolicy(
  storeId: string,
  { unrestrictedRoleKeys, mode }: { unrestrictedRoleKeys?: readonly string[]; mode?: string },
): Promise<unknown> {
  const body = { unrestricted_role_keys: unrestrictedRoleKeys, mode };
  return apiClient.patch(devicesPath(storeId, '/policy'), body, await authorization());
}

/** Gives how many went. */
export async function cleanupAutoDevices(storeId: string, scope = 'store'): Promise<number> {
  const { deleted } = fieldsOf(
    await apiClient.post(devicesPath(storeId, '/cleanup-auto'), { scope }, await authorization()),
  );
  // An answer without a number counts as none gone.
  return typeof deleted === 'number' ? deleted : 0;
}

/** A code with which another device takes this one's place. */
export async function generateReclaimCode(storeId: string, deviceId: string): Promise<string> {
  const answer = await apiClient.post(devicePath(storeId, deviceId, '/generate-code'), {}, await authorization());
  const code = filledText(fieldsOf(answer).code);
  // An answer without a usable code is an error, so callers never get an empty string to show.
  if (!code) throw new ApiError('The server gave no code.');
  return code;
}

/** A code that lets any one device in. */
export async function generateAuthCode(storeId: string, expiresInHours = 24): Promise<unknown> {
  return apiClient.post(devicesPath(storeId, '/generate-code'), { expiresInHours }, await authorization());
}
