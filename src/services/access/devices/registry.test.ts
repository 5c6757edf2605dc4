/*
 * Runs deviceService against a test server and checks both what the server answers and what the
 * local cache then holds. Before each test one automatic device is registered and listed, so its
 * row is cached as active. Tests that must be allowed to govern devices first make the cashier a
 * manager.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { saveDeviceLabel } from '@/lib/access/device-utils';
import { merchantDeviceTitle } from '@/lib/devices/device-texts';
import { withSignedInCashier } from '@/services/session/testing';
import { registerDevice } from '../../../../server/books/devices';
import { TINY } from '../../../../server/testing';
import { announceDeviceName } from './announce-name';
import { deviceService } from './index';

const { storeId, cashier } = TINY;
/**
 * The slash and the question mark would break a path that doesn't encode the id, so each call for
 * this phone tests that too.
 */
const PHONE = 'k7f2_android_TILL/1?';
const server = withSignedInCashier();
/**
 * Looks in the cache alone, so undefined means that the row is gone there, whatever the server
 * holds.
 */
const cached = async () => (await deviceService.listCachedDevices(storeId)).find(({ deviceId }) => deviceId === PHONE);
const promote = () =>
  server().store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role: 'manager' }));

beforeEach(async () => {
  registerDevice(server().store, storeId, PHONE, cashier.id, { is_auto: true });
  // Listing fills the cache. Without it, the later updates would find no row to change.
  await deviceService.listDevices(storeId);
});

test('the owner finds a device under the name that it was given before the sign-in', async () => {
  await saveDeviceLabel('Bakery counter');
  // The returned stop function runs when the test ends, so its subscriptions don't reach into the
  // next test.
  onTestFinished(announceDeviceName());
  // The name is sent in the background and nothing can be awaited for it, so the list is asked
  // again until the title shows up.
  await vi.waitFor(async () =>
    expect((await deviceService.listDevices(storeId)).map(merchantDeviceTitle)).toContain('Bakery counter'),
  );
});

test('a cashier governs no device', async () => {
  await expect(deviceService.updateStatus(storeId, PHONE, 'blocked')).rejects.toMatchObject({ statusCode: 403 });
  await expect(deviceService.setUploadsPaused(storeId, PHONE, true)).rejects.toMatchObject({ statusCode: 403 });
  expect(await cached()).toMatchObject({ status: 'active' });
});

test('the kept list follows what the server has done', async () => {
  promote();
  await deviceService.renameDevice(storeId, PHONE, 'Front counter');
  expect(await cached()).toMatchObject({ deviceName: 'Front counter' });
  await deviceService.removeDevice(storeId, PHONE);
  expect(await cached()).toBeUndefined();
});

test('a block or a removal answered with 404 has failed, and the kept list stays', async () => {
  promote();
  // The fault covers the listing as well as the block and the removal.
  server().faults.always(/\/devices/, { kind: 'status', status: 404 });
  await expect(deviceService.updateStatus(storeId, PHONE, 'blocked')).rejects.toMatchObject({ statusCode: 404 });
  await expect(deviceService.removeDevice(storeId, PHONE)).rejects.toMatchObject({ statusCode: 404 });
  // The 404 gives an empty list without saving it, which is why the row is still found below.
  expect(await deviceService.listDevices(storeId)).toEqual([]);
  expect(await cached()).toMatchObject({ status: 'active' });
});

test('no removal lifts a block', async () => {
  promote();
  await deviceService.updateStatus(storeId, PHONE, 'blocked');
  expect(await cached()).toMatchObject({ status: 'blocked' });
  await expect(deviceService.removeDevice(storeId, PHONE)).rejects.toMatchObject({ statusCode: 409 });
  // The phone was registered as automatic, so the clean-up could take it if its block didn't hold
  // it back.
  await deviceService.cleanupAutoDevices(storeId);
  expect(await deviceService.listDevices(storeId)).toContainEqual(
    expect.objectContaining({ deviceId: PHONE, status: 'blocked' }),
  );
});
