/*
 * Exercises the secure storage together with the key-value store beneath it, where its entries
 * show up under a prefix. The tests cover the stored form of keys, the open outlet of each user,
 * the list of cached outlets and sign-out. Several make a single call of the key store fail, to
 * show that no list is lost and that the error still reaches the caller.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { keyValueStore } from '@/platform/storage/key-value';
import { secureKeyStore } from '@/platform/storage/secure-key-store';
import { STORAGE_KEYS, secureStorage } from './secure-storage';

beforeEach(async () => {
  vi.restoreAllMocks();
  // Empties the secure store as well, since its entries lie in this store here. Without it, the
  // outlets of one test would turn up in the next, and the exact key counts would fail.
  await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
});

it('keeps keys with colons in a form that every key store allows', async () => {
  await secureStorage.setItem('device_auth:store-1:device-1', 'yes');
  // Reads past secureStorage to see the stored key itself, in which each colon has become two
  // underscores.
  expect(await secureKeyStore.getItem('device_auth__store-1__device-1')).toBe('yes');
  expect(await secureStorage.getItem('device_auth:store-1:device-1')).toBe('yes');
  await secureStorage.removeItem('device_auth:store-1:device-1');
  expect(await keyValueStore.getAllKeys()).toEqual([]);
});

it('keeps what other browser tabs watch under its fixed names', async () => {
  await secureStorage.setUserId('ama');
  await secureStorage.setAuthToken('token');
  expect(await keyValueStore.getItem('qivo_secure_user_id')).toBe('ama');
  expect(await keyValueStore.getItem('qivo_secure_auth_token')).toBe('token');
});

describe('the open outlet', () => {
  it('is one for each user, and a global one only while nobody is known', async () => {
    await secureStorage.setCurrentStoreId('store-0');
    expect(await secureStorage.getCurrentStoreId()).toBe('store-0');

    await secureStorage.setUserId('ama');
    await secureStorage.setCurrentStoreId('store-1');
    expect(await secureStorage.getCurrentStoreId()).toBe('store-1');
    expect(await secureStorage.getCurrentStoreIdForUser('kofi')).toBeNull();
    // Writing for a known user also removes the global entry, so store-0 is gone. That is why
    // kofi, who has no entry of his own, was offered nothing.
    expect(await secureStorage.getItem(STORAGE_KEYS.CURRENT_STORE_ID)).toBeNull();
  });

  it.each([
    ['adopts the legacy outlet when it is one of the user’s own', ['store-1'], 'store-1'],
    ['never hands a user the outlet of somebody else', ['store-2'], null],
  ])('%s', async (_name, own, expected) => {
    // The list of own outlets decides the case. With store-1 in it, the global entry moves to
    // ama's key; with only store-2, it is removed and nobody gets it. Either way the global key
    // ends up empty.
    for (const id of own) await secureStorage.addStoreIdForUser('ama', id);
    await secureStorage.setItem(STORAGE_KEYS.CURRENT_STORE_ID, 'store-1');
    expect(await secureStorage.getCurrentStoreIdForUser('ama')).toBe(expected);
    expect(await secureStorage.getItem('current_store_id__ama')).toBe(expected);
    expect(await secureStorage.getItem(STORAGE_KEYS.CURRENT_STORE_ID)).toBeNull();
  });
});

describe('the cached outlets of a user', () => {
  it('loses none when several are added at once', async () => {
    // The second "b" finds the id already there and changes nothing. Without the queue for each
    // key, the additions would read the same empty list and the last write would win.
    const ids = ['a', 'b', 'c', 'b'];
    await Promise.all(ids.map((id) => secureStorage.addStoreIdForUser('ama', id)));
    expect(await secureStorage.getStoreIdsForUser('ama')).toEqual(['a', 'b', 'c']);

    await Promise.all(['a', 'b', 'c'].map((id) => secureStorage.removeStoreIdForUser('ama', id)));
    // Removing the last id deletes the entry instead of storing an empty list.
    expect(await secureStorage.getItem(secureStorage.getStoreIdsKey('ama'))).toBeNull();
  });

  it('are not replaced by a single one when the key store can’t be read for a moment', async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    await secureStorage.addStoreIdForUser('ama', 'a');
    // The update must fail along with its reading. Were the failed read taken for a missing list,
    // "b" would be written as the only outlet and "a" would be lost.
    vi.spyOn(secureKeyStore, 'getItem').mockRejectedValueOnce(new Error('locked'));
    await expect(secureStorage.addStoreIdForUser('ama', 'b')).rejects.toThrow('locked');
    expect(await secureStorage.getStoreIdsForUser('ama')).toEqual(['a']);
  });

  // Entries that aren't strings are dropped one by one, while JSON that isn't a list, or can't be
  // parsed, reads as no outlets.
  it.each([
    ['["a",1,null,"b"]', ['a', 'b']],
    ['{"a":1}', []],
    ['[broken', []],
  ])('read %s as %j', async (stored, expected) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    await secureStorage.setItem(secureStorage.getStoreIdsKey('ama'), stored);
    expect(await secureStorage.getStoreIdsForUser('ama')).toEqual(expected);
  });
});

it('signs out without losing the device or the users’ outlets, past a removal that fails', async () => {
  const kept = ['device_id', 'device_fingerprint', 'device_label', 'current_store_id__ama', 'current_store_ids_ama'];
  const session = ['auth_token', 'refresh_token', 'auth_session_id', 'user_id', 'username', 'device_auth_code'];
  for (const key of [...kept, ...session]) await secureStorage.setItem(key, 'x');

  vi.spyOn(console, 'error').mockReturnValue();
  // Only the first removal fails, so exactly one session key is left beside the kept ones, which
  // shows that the other removals still ran. The second sign-out then takes that one too.
  vi.spyOn(secureKeyStore, 'removeItem').mockRejectedValueOnce(new Error('busy'));
  await expect(secureStorage.clear()).rejects.toThrow('busy');
  expect(await keyValueStore.getAllKeys()).toHaveLength(kept.length + 1);

  await secureStorage.clear();
  expect(await keyValueStore.getAllKeys()).toEqual(kept.map((key) => `qivo_secure_${key}`));
});
