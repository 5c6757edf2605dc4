/*
 * Turns the events of a desktop window and of the computer's power into sync cycles, all through
 * one throttle. Suspending and locking only close the peripherals or lock the session; resuming
 * and unlocking restore the realtime channel and the printer and then ask for a cycle. The
 * listeners stay until the returned function is called. Nothing here is awaited, so a slow or
 * failing printer holds up no cycle.
 */
import { addObservabilityBreadcrumb } from '@/lib/diagnostics/error-reporting';
import type { SyncTrigger } from '@/lib/sync/cycle/cycle-result';
import type { ElectronPowerEvent } from '@/platform/app/electron-api';
import { getElectronApi } from '@/platform/app/runtime';
import { triggerThrottledSync } from '@/services/local-write/sync-calls';
import { getRealtimeChannel } from '@/services/sync/realtime/channel';
import { useSessionLockStore } from '@/stores/session-lock-store';

/** Focus and visibility come together when a window is restored: one cycle answers both. */
const WAKE_THROTTLE_MS = 5000;

export interface DesktopHookActions {
  /** The printer loses its connection while the computer sleeps. */
  reconnectPrinter?(): Promise<unknown>;
}

/** Brings the till up to date whenever somebody comes back to it. The returned function ends that. */
export function attachDesktopHooks(actions: DesktopHookActions = {}): () => void {
  // Without a window there is nothing to follow; the caller still gets a function that it may
  // call.
  if (typeof window === 'undefined' || typeof document === 'undefined') return () => {};
  // The handlers are kept in constants because `removeEventListener` only finds the very function
  // that was added.
  const onFocus = () => wakeSync('desktop-focus');
  const onOnline = () => {
    addObservabilityBreadcrumb({ category: 'network', message: 'electron-online' });
    wakeSync('desktop-online');
  };
  const onVisibilityChange = () => {
    // The event also fires when the window is hidden, which is no reason to sync.
    if (document.visibilityState === 'visible') wakeSync('desktop-focus');
  };
  // Without the bridge this is undefined, and the window's events work all the same.
  const stopPowerEvents = getElectronApi()?.onPowerMonitorEvent?.((event) => onPowerEvent(event, actions));
  window.addEventListener('focus', onFocus);
  window.addEventListener('online', onOnline);
  document.addEventListener('visibilitychange', onVisibilityChange);
  return () => {
    window.removeEventListener('focus', onFocus);
    window.removeEventListener('online', onOnline);
    document.removeEventListener('visibilitychange', onVisibilityChange);
    stopPowerEvents?.();
  };
}

function wakeSync(trigger: SyncTrigger): void {
  void triggerThrottledSync(WAKE_THROTTLE_MS, trigger);
}

function onPowerEvent(event: ElectronPowerEvent, actions: DesktopHookActions): void {
  console.log('[SyncAdapter] Power monitor event:', event);
  addObservabilityBreadcrumb({ category: 'lifecycle', message: `electron-${event}` });
  if (event === 'suspend') closePeripherals();
  if (event === 'lock-screen') useSessionLockStore.getState().lock('system-lock');
  // A locked computer that wakes may report both events. The recovery then runs for each, while
  // its cycles pass through the throttle.
  if (event === 'resume' || event === 'unlock-screen') recoverFromSleep(actions);
}

function closePeripherals(): void {
  getElectronApi()
    ?.closeAllPeripherals?.()
    .catch(() => {
      // The computer sleeps either way.
    });
}

function recoverFromSleep({ reconnectPrinter }: DesktopHookActions): void {
  getRealtimeChannel()?.recoverFromWake('electron-wake');
  reconnectPrinter?.().catch((error) => {
    console.warn('[SyncAdapter] Printer reconnect after wake failed:', error);
  });
  wakeSync('desktop-wake');
}
