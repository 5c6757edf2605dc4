/*
 * Tests where somebody without an open session is led, and how the open outlet is found. The tests
 * share one database, the device's storage and the auth store, with a navigation stub that
 * collects the visited paths, so everything they leave there is cleared after each one.
 */
import { afterAll, afterEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { useTestDb } from '@/db/testing';
import { secureStorage } from '@/lib/access/secure-storage';
import { keyValueStore } from '@/platform/storage/key-value';
import {
  ensureStoreSelected,
  getStoreId,
  requireStoreId,
  StoreContextError,
} from '@/services/access/store-context-guard';
import { useAuthStore } from '@/stores/auth-store';
import { provideNavigation } from '@/stores/navigation';
import {
  getCachedUnauthenticatedLanding,
  navigateToUnauthenticatedLanding,
  resetUnauthenticatedLandingCache,
  resolveUnauthenticatedLanding,
  resolveWelcomeCtaHierarchy,
} from './unauthenticated-landing';

useTestDb();
const visited: string[] = [];
const stopNavigation = provideNavigation((path) => visited.push(path));
afterAll(stopNavigation);

afterEach(async () => {
  resetUnauthenticatedLandingCache();
  await keyValueStore.multiRemove(await keyValueStore.getAllKeys());
  await secureStorage.clear();
  useAuthStore.setState({ currentStoreId: null, selectedStore: null });
  // Emptied in place, because the navigation stub keeps pushing into this same array.
  visited.length = 0;
});

it('says hello on a new device, and asks for the passcode once it is set up', async () => {
  expect(await resolveUnauthenticatedLanding()).toBe('/auth/welcome');
  // Not awaited yet, so that the user's row goes in while the answer is still being sought.
  const settingUp = resolveUnauthenticatedLanding();
  const db = await getLocalDb();
  // The database may get its first rows while the application starts.
  await db.runAsync("INSERT INTO users (id, username) VALUES ('u', 'kofi')");
  expect(await settingUp).toBe('/auth/login');
  // Even with no user left the answer stays at signing in: a device once set up is remembered
  // until the cache is reset.
  await db.runAsync('DELETE FROM users');
  expect(await resolveUnauthenticatedLanding()).toBe('/auth/login');
  expect(getCachedUnauthenticatedLanding()).toBe('/auth/login');
  resetUnauthenticatedLandingCache();
  expect(getCachedUnauthenticatedLanding()).toBe('/auth/welcome');
});

// Both calls start before either has finished, and together they may add just one path.
it('is led to once, although two ask at the start', async () => {
  await Promise.all([navigateToUnauthenticatedLanding(), navigateToUnauthenticatedLanding()]);
  expect(visited).toEqual(['/auth/welcome']);
});

it('leads with signing up once, and with signing in ever after', async () => {
  expect([await resolveWelcomeCtaHierarchy(), await resolveWelcomeCtaHierarchy()]).toEqual([
    'signup-primary',
    'login-primary',
  ]);
});

it('knows the open outlet, or asks for one', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(await getStoreId()).toBeNull();
  await expect(requireStoreId()).rejects.toThrow('No store selected. Please select a store first.');
  await expect(ensureStoreSelected()).rejects.toBeInstanceOf(StoreContextError);
  // Three calls found no outlet, yet the person is sent to the selection a single time.
  expect(visited).toEqual(['/(auth)/store-selection']);

  await secureStorage.setCurrentStoreId('remembered');
  expect(await ensureStoreSelected()).toBe('remembered');
  // The remembered id served while the session had none; now both exist, and the session's wins.
  useAuthStore.setState({ currentStoreId: 'open' });
  expect(await getStoreId()).toBe('open');
});
