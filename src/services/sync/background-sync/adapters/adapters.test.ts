// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { resultWithoutWork } from '@/lib/sync/cycle/cycle-results';
import type { ElectronPowerEvent } from '@/platform/app/electron-api';
import { engineState } from '@/services/local-write/engine-state';
import { cancelTrailingSync, installSyncEngine } from '@/services/local-write/sync-calls';
import { provideRealtimeChannel } from '@/services/sync/realtime/channel';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { getSyncAdapter } from './index';

/**
 * The installed engine notes its triggers here instead of syncing. The array is emptied through
 * its length, since the engine's closure holds on to this very array.
 */
const triggers: string[] = [];
const bridge = { isElectron: true, onPowerMonitorEvent: vi.fn(), closeAllPeripherals: vi.fn(async () => {}) };
const stopPowerEvents = vi.fn();
/**
 * Replaced by the handler that the hooks register, so that a test can play the computer's power
 * events.
 */
let power = (_event: ElectronPowerEvent) => {};

beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  installSyncEngine(async (trigger) => {
    triggers.push(trigger);
    return resultWithoutWork(trigger, { status: 'success' });
  });
  bridge.onPowerMonitorEvent.mockImplementation((handler) => {
    power = handler;
    return stopPowerEvents;
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  // Engine, trailing sync, realtime channel and start time are shared module state and would reach
  // into the next test.
  installSyncEngine(null);
  cancelTrailingSync();
  provideRealtimeChannel(null);
  engineState.lastStartMs = 0;
  triggers.length = 0;
});

it('follows the window and the sleep of a desktop till, and nothing elsewhere', () => {
  expect(getSyncAdapter()).toMatchObject({ name: 'web-browser-sync-adapter' });
  expect(getSyncAdapter().attachLifecycleHooks).toBeUndefined();

  // The target is worked out at each call, so from here on the same function returns the desktop
  // adapter.
  vi.stubGlobal('electronAPI', bridge);
  const recoverFromWake = vi.fn();
  provideRealtimeChannel({
    getStoreId: () => null,
    getState: () => 'closed',
    isConnected: () => false,
    reconnect: vi.fn(),
    recoverFromWake,
    disconnect: vi.fn(),
  });
  // A printer that fails must not disturb the wake-up: were the rejection not caught in the hooks,
  // Vitest would report it as an unhandled error.
  const reconnectPrinter = vi.fn(() => Promise.reject(new Error('no paper')));
  const detach = getSyncAdapter().attachLifecycleHooks?.({ reconnectPrinter });

  // Focus and the visible document give one trigger each, the hidden document gives none, and
  // going online gives the third.
  window.dispatchEvent(new Event('focus'));
  document.dispatchEvent(new Event('visibilitychange'));
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  document.dispatchEvent(new Event('visibilitychange'));
  window.dispatchEvent(new Event('online'));
  expect(triggers).toEqual(['desktop-focus', 'desktop-focus', 'desktop-online']);

  triggers.length = 0;
  // Going to sleep closes the peripherals and locking locks the session, but neither may start a
  // cycle.
  power('suspend');
  power('lock-screen');
  expect(triggers).toEqual([]);
  expect(bridge.closeAllPeripherals).toHaveBeenCalledOnce();
  expect(useSessionLockStore.getState()).toMatchObject({ isLocked: true, reason: 'system-lock' });
  power('unlock-screen');
  expect(recoverFromWake).toHaveBeenCalledWith('electron-wake');
  expect(reconnectPrinter).toHaveBeenCalledOnce();
  expect(triggers).toEqual(['desktop-wake']);

  detach?.();
  // After detaching, the focus adds nothing: the list still holds only the wake-up.
  window.dispatchEvent(new Event('focus'));
  expect(triggers).toEqual(['desktop-wake']);
  expect(stopPowerEvents).toHaveBeenCalledOnce();
});
