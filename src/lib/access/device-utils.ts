import { APP_VERSION } from '@/constants/version';
import { createKeyedQueue } from '@/lib/async/keyed-queue';
import { newId } from '@/lib/ids';
import { readDeviceInfo } from '@/platform/app/device-info';
import { getRuntimeTarget } from '@/platform/app/runtime';
import { STORAGE_KEYS, secureStorage } from './secure-storage';

/**
 * A device id reads "<random>_<platform>_<own part>". Its first two parts are the fingerprint, and the server takes
 * the platform from it. Once made, both stay the same until a person clears the device or reclaims another one's.
 */
export interface DeviceIdentity {
  /** Missing while nobody has given the device a name. */
  deviceId?: string;
  fingerprint: string;
  label: string | null;
  platformId: string;
}

export type LabeledDeviceIdentity = DeviceIdentity & { deviceId: string; label: string };

export interface DeviceMetadata {
  platform: string;
  runtime: string;
  osName: string | null;
  osVersion: string | null;
  deviceType: string | null;
  brand: string | null;
  modelName: string | null;
  deviceName: string | null;
  appVersion: string;
}

export class DeviceLabelRequiredError extends Error {
  override readonly name = 'DeviceLabelRequiredError';

  constructor() {
    super('Give this device a name first.');
  }
}

const inTurn = createKeyedQueue();

/** Two first calls at the same moment must end with one identity, so the value is made inside the key's turn. */
function readOrCreate(key: string, create: () => string | Promise<string>): Promise<string> {
  return inTurn(key, async () => {
    const stored = await secureStorage.readItem(key);
    if (stored) return stored;
    const created = await create();
    await secureStorage.setItem(key, created);
    return created;
  });
}

const randomPart = (length: number) => newId().replaceAll('-', '').slice(0, length);

export function ensureDeviceFingerprint(): Promise<string> {
  return readOrCreate(STORAGE_KEYS.DEVICE_FINGERPRINT, () => `${randomPart(12)}_${readDeviceInfo().os}`);
}

export function getOrCreateDeviceId(): Promise<string> {
  return readOrCreate(
    STORAGE_KEYS.DEVICE_ID,
    async () => `${await ensureDeviceFingerprint()}_${randomPart(6).toUpperCase()}`,
  );
}

export async function getDeviceIdentity(): Promise<DeviceIdentity> {
  const deviceId = await getOrCreateDeviceId();
  const fingerprint = await ensureDeviceFingerprint();
  const label = (await secureStorage.getDeviceLabel()) || null;
  const platformId = fingerprint.split('_')[1] || readDeviceInfo().os;
  return { ...(label && { deviceId }), fingerprint, label, platformId };
}

export async function saveDeviceLabel(label: string): Promise<DeviceIdentity> {
  await secureStorage.setDeviceLabel(label.trim());
  return getDeviceIdentity();
}

export async function ensureDeviceLabel(): Promise<LabeledDeviceIdentity> {
  const { deviceId, label, ...identity } = await getDeviceIdentity();
  if (!deviceId || !label) throw new DeviceLabelRequiredError();
  return { ...identity, deviceId, label };
}

export async function requireLabeledDeviceId(): Promise<string> {
  return (await ensureDeviceLabel()).deviceId;
}

/** Describes the device to the server, with registrations and pushes. */
export function getDeviceMetadata(): DeviceMetadata {
  const { os, osName, osVersion, deviceType, brand, modelName, deviceName } = readDeviceInfo();
  const runtime = getRuntimeTarget();
  return {
    platform: os,
    runtime,
    osName,
    osVersion,
    deviceType,
    brand,
    modelName,
    deviceName,
    appVersion: APP_VERSION,
  };
}
