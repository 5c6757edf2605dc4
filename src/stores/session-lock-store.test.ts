/*
 * Plays page loads against the session-lock store. The store decides on its first state while its
 * module is evaluated, so storage and address must be in place before the import, and each load
 * needs a fresh module registry. The map behind localStorage outlives that reset, as real storage
 * outlives a reload.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PWA_RELOAD_LOCK_KEY } from '@/lib/session/reload-lock';

const stored = new Map<string, string>();

beforeEach(() => {
  stored.clear();
  vi.resetModules();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
});
afterEach(() => vi.unstubAllGlobals());

/** The store as a freshly loaded page has it. */
async function loadPage(search = '') {
  vi.stubGlobal('window', { location: { search }, addEventListener: () => {} });
  const { useSessionLockStore } = await import('./session-lock-store');
  return useSessionLockStore.getState;
}

it('stays locked over a reload until the passcode was entered', async () => {
  const session = await loadPage();
  expect(session().isLocked).toBe(false);
  session().lock('system-lock');
  const { lockedAt } = session();
  // The first reason and time stand, yet this call still writes the flag that makes the next page
  // start locked.
  session().lock('reload');
  expect(session()).toMatchObject({ isLocked: true, reason: 'system-lock', lockedAt });

  vi.resetModules();
  const reloaded = await loadPage();
  expect(reloaded()).toMatchObject({ isLocked: true, reason: 'reload' });
  reloaded().unlock();
  expect(reloaded()).toMatchObject({ isLocked: false, reason: null, lockedAt: null });
  expect(stored.size).toBe(0);
});

it('never locks inside the staff console, and leaves the flag of the till alone', async () => {
  stored.set(PWA_RELOAD_LOCK_KEY, '1');
  const session = await loadPage('?qvStaff=1');
  session().lock();
  expect(session().isLocked).toBe(false);
  // Unlocking skips the flag here, so the stored entry remains.
  session().unlock();
  expect(stored.size).toBe(1);
});
