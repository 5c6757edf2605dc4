import { type DeviceAuthStatus, deviceAuthRequiresWall } from '@/lib/access/device-access';
import { ensureDeviceLabel, getDeviceMetadata, getOrCreateDeviceId } from '@/lib/access/device-utils';
import { secureStorage } from '@/lib/access/secure-storage';
import { ApiError } from '@/lib/api/api-error';
import { isOnline } from '@/lib/network';
import { isRecord } from '@/lib/values/guards';
import { apiClient } from '@/services/api';
import { authorization } from '@/services/api/authorization';
import { devicePath, devicesPath } from '../devices/paths';
import { setLocalDeviceAllowlist } from './device-allowlist';
import { rememberOpenStore } from './open-store';

/** The server's answer with what follows from it; kept on the device so that a blocked one stays blocked offline. */
export interface DeviceAuthRecord extends DeviceAuthStatus {
  storeId: string;
  deviceId: string;
  message?: string;
  [answered: string]: unknown;
}

const NOTHING_REQUIRED = { requiresCode: false, requiresReclaim: false } as const;

const cacheKey = (storeId: string, deviceId: string) => `device_auth:${storeId}:${deviceId}`;

/** Whether this device may work for the outlet. */
export async function checkDeviceAuthorization(storeId: string): Promise<DeviceAuthRecord> {
  const deviceId = await getOrCreateDeviceId();
  if (!(await isOnline())) return lastKnownStatus(storeId, deviceId);

  const headers = await authorization();
  try {
    const answer = await apiClient.get(devicePath(storeId, deviceId, '/status'), headers, {
      skipSessionInvalidation: true,
    });
    await setLocalDeviceAllowlist([]);
    const answered = isRecord(answer) ? answer : {};
    const record: DeviceAuthRecord = {
      ...answered,
      isAuthorized: !deviceAuthRequiresWall(answered),
      ...NOTHING_REQUIRED,
      isExempt: Boolean(answered.isExempt),
      deviceId,
      storeId,
    };
    await secureStorage.setItem(cacheKey(storeId, deviceId), JSON.stringify(record));
    return record;
  } catch (error) {
    // A server without device rules lets every device work.
    if (error instanceof ApiError && error.statusCode === 404) {
      // A page in place of an answer may be that of a network which asks for its own sign-in: it lifts no block.
      if (error.payload) await secureStorage.removeItem(cacheKey(storeId, deviceId));
      const known = await lastKnownStatus(storeId, deviceId);
      if (!known.isAuthorized) return known;
      return { isAuthorized: true, ...NOTHING_REQUIRED, policyActive: false, status: 'unknown', storeId, deviceId };
    }
    console.error('Failed to check device authorization:', error);
    throw error;
  }
}

/** The server has refused this device in passing, as at a sync. */
export async function rememberDeviceBlock(storeId: string, reason: string): Promise<void> {
  const deviceId = await getOrCreateDeviceId();
  const record: DeviceAuthRecord = {
    isAuthorized: false,
    ...NOTHING_REQUIRED,
    policyActive: false,
    status: 'blocked',
    reason,
    storeId,
    deviceId,
  };
  await secureStorage.setItem(cacheKey(storeId, deviceId), JSON.stringify(record));
}

/** For a session that the server doesn't back: what it said last. */
export async function getKnownDeviceAuthorization(storeId: string): Promise<DeviceAuthRecord> {
  return lastKnownStatus(storeId, await getOrCreateDeviceId());
}

/** Only a known block stops a device that can't ask: otherwise it goes on selling. */
async function lastKnownStatus(storeId: string, deviceId: string): Promise<DeviceAuthRecord> {
  const cached = parseRecord(await secureStorage.getItem(cacheKey(storeId, deviceId)));
  if (cached) {
    const known = { ...cached, storeId, deviceId };
    return deviceAuthRequiresWall(cached)
      ? { isAuthorized: false, ...NOTHING_REQUIRED, ...known }
      : { ...known, isAuthorized: true, ...NOTHING_REQUIRED };
  }
  console.info('[AuthService] Offline with no blocked cache — allowing this device');
  return {
    isAuthorized: true,
    ...NOTHING_REQUIRED,
    policyActive: false,
    storeId,
    deviceId,
    message: 'Offline — this device can keep selling until it reconnects.',
  };
}

function parseRecord(text: string | null): Record<string, unknown> | null {
  if (!text) return null;
  try {
    const parsed: unknown = JSON.parse(text);
    return isRecord(parsed) ? parsed : null;
  } catch {
    return null;
  }
}

/** Takes this device back into the outlet with a code that the owner gave. */
export async function authorizeDevice(storeId: string, code: string): Promise<void> {
  try {
    const { deviceId, fingerprint, label, platformId } = await ensureDeviceLabel();
    const headers = await authorization();
    if (!deviceId || !fingerprint) throw new ApiError('Device identity is missing.');

    const answer = await apiClient.post(
      devicesPath(storeId, '/reclaim'),
      { code: code.trim().toUpperCase(), deviceId, fingerprint, label, platformId, ...getDeviceMetadata() },
      headers,
    );
    const identity = isRecord(answer) && isRecord(answer.identity) ? answer.identity : {};
    const reclaimedId = (await adoptIdentity(identity)) ?? deviceId;
    await rememberOpenStore(storeId);
    await secureStorage.setItem(
      cacheKey(storeId, reclaimedId),
      JSON.stringify({ isAuthorized: true, ...NOTHING_REQUIRED, storeId, deviceId: reclaimedId }),
    );
  } catch (error) {
    console.error('Device authorization failed:', error);
    throw error;
  }
}

/** The server may know this device from before, under an older identity. */
async function adoptIdentity({ deviceId, fingerprint, label }: Record<string, unknown>): Promise<string | null> {
  const id = typeof deviceId === 'string' && deviceId ? deviceId : null;
  if (id && typeof fingerprint === 'string' && fingerprint && typeof label === 'string' && label) {
    await secureStorage.setDeviceFingerprint(fingerprint);
    await secureStorage.setDeviceLabel(label);
    await secureStorage.setDeviceId(id);
  }
  return id;
}
