/*
 * Checks which runtime may run a sync cycle, with a stubbed page standing for the browser and a
 * replaced election deciding between tabs.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { resetSingleInstanceManager, SingleInstanceManager } from '@/platform/tabs/tab-leader';
import { getSyncLeaderState, getSyncLeaderStatusSnapshot, SECONDARY_TAB_SYNC_MESSAGE } from './sync-leader';

// Stubbed globals and spies would otherwise carry over, and a case that expects no browser would
// find one.
afterEach(() => {
  resetSingleInstanceManager();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/**
 * These two globals are enough for the runtime to count as a browser. The search text decides
 * whether the page counts as a staff embed.
 */
function openBrowserPage(search = '') {
  vi.stubGlobal('document', {});
  vi.stubGlobal('window', { location: { search }, addEventListener: () => {} });
}

it('lets every target but the browser sync, without an election', async () => {
  const elect = vi.spyOn(SingleInstanceManager.prototype, 'initialize');
  expect(await getSyncLeaderState()).toEqual({ canRunSync: true, status: 'not_applicable', reason: null });
  openBrowserPage('?qvStaff=1');
  // The module is loaded afresh while the query is present, and then the page loses it. The tab
  // must still be refused, so the answer may not depend on the query staying in the address.
  vi.resetModules();
  const framed = await import('./sync-leader');
  openBrowserPage();
  expect(await framed.getSyncLeaderState()).toMatchObject({ canRunSync: false, status: 'secondary' });
  expect(elect).not.toHaveBeenCalled();
});

// An election that fails lets the tab sync as primary: the last row rejects and still expects
// permission.
it.each([
  [async () => 'primary' as const, { canRunSync: true, status: 'primary', reason: null }],
  [async () => 'secondary' as const, { canRunSync: false, status: 'secondary', reason: SECONDARY_TAB_SYNC_MESSAGE }],
  [() => Promise.reject(new Error('no locks')), { canRunSync: true, status: 'primary', reason: null }],
])('asks the election in a browser', async (initialize, expected) => {
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockReturnValue();
  vi.spyOn(SingleInstanceManager.prototype, 'initialize').mockImplementation(initialize);
  openBrowserPage();
  // The snapshot comes first and must leave the status at checking, because only then does the
  // next call run the election.
  expect(getSyncLeaderStatusSnapshot()).toBe('checking');
  expect(await getSyncLeaderState()).toEqual(expected);
});
