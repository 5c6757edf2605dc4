/*
 * Checks that a device makes its identity once, keeps it, and reveals its id only after it has
 * been named. The tests run on the shared secure storage, so the three device keys are removed
 * before each one.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { secureKeyStore } from '@/platform/storage/secure-key-store';
import {
  DeviceLabelRequiredError,
  ensureDeviceLabel,
  getDeviceIdentity,
  getOrCreateDeviceId,
  requireLabeledDeviceId,
  saveDeviceLabel,
} from './device-utils';
import { secureStorage } from './secure-storage';

beforeEach(async () => {
  // Spies are undone first, so the removals below run against the real key store functions.
  vi.restoreAllMocks();
  for (const key of ['device_id', 'device_fingerprint', 'device_label']) await secureStorage.removeItem(key);
});

it('makes one identity, however many ask for it first, and keeps it through a sign-out', async () => {
  // Three calls start before any has stored a value; without the per-key queue each could make its
  // own id.
  const ids = await Promise.all([getOrCreateDeviceId(), getOrCreateDeviceId(), getOrCreateDeviceId()]);
  // The id must outlive clear(), or the next call would make a fourth, different one.
  await secureStorage.clear();
  expect(new Set([...ids, await getOrCreateDeviceId()]).size).toBe(1);

  const { fingerprint, platformId } = await getDeviceIdentity();
  // The first two of the id's three parts are the fingerprint, and the second part alone is the
  // platform.
  expect(ids[0]?.split('_').slice(0, 2).join('_')).toBe(fingerprint);
  expect(fingerprint.split('_')[1]).toBe(platformId);
});

it('fails rather than become another device while the key store can’t be read', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const id = await getOrCreateDeviceId();
  // Only one read fails. The call must reject instead of taking the failure for an empty store,
  // which would replace the id; the next read finds the old one.
  vi.spyOn(secureKeyStore, 'getItem').mockRejectedValueOnce(new Error('locked'));
  await expect(getOrCreateDeviceId()).rejects.toThrow('locked');
  expect(await getOrCreateDeviceId()).toBe(id);
});

it('shows its id as an identity only once a person has named it', async () => {
  const id = await getOrCreateDeviceId();
  expect((await getDeviceIdentity()).deviceId).toBeUndefined();
  await expect(ensureDeviceLabel()).rejects.toThrow(DeviceLabelRequiredError);

  expect(await saveDeviceLabel(' Front till ')).toMatchObject({ deviceId: id, label: 'Front till' });
  expect(await requireLabeledDeviceId()).toBe(id);
});
