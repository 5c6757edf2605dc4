/*
 * Binds the till's general keys: sync now, open the cash drawer and lock the session. The first
 * two go through the shortcuts a person can change, the lock through a fixed chord and a long
 * press, and they work over dialogs too.
 */
import { useEffect } from 'react';
import { useOpenCashDrawerAction } from '@/components/printing/use-open-cash-drawer';
import { eventMatchesChord } from '@/lib/shortcuts/chords';
import { watchHeldKey } from '@/platform/screen/shortcut-keys';
import { triggerForegroundSync } from '@/services/local-write/sync-calls';
import { getRealtimeChannel } from '@/services/sync/realtime/channel';
import { useSessionLockStore } from '@/stores/session-lock-store';
import { useKeyBinding, useShortcut } from './use-shortcut';

const LOCK_KEY = 'Backquote';
const HOLD_TO_LOCK_MS = 3000;

/**
 * Catches its own failures, as the shortcut doesn't wait for it and a rejection would go
 * unhandled. Without a realtime channel the sync still runs.
 */
async function forceSync(): Promise<void> {
  try {
    getRealtimeChannel()?.reconnect();
    await triggerForegroundSync('manual');
  } catch (error) {
    console.warn('[KeyboardShortcuts] Force sync failed:', error);
  }
}

function useForceSyncShortcut(): void {
  useShortcut('forceSync', () => void forceSync(), { overDialogs: true });
}

function useOpenCashDrawerShortcut(): void {
  const { openDrawer, busy } = useOpenCashDrawerAction();
  const open = () => {
    // A press while the drawer action is busy is dropped, not queued.
    if (!busy) void openDrawer();
  };
  useShortcut('openCashDrawer', open, { overDialogs: true });
}

function lock(): void {
  // Reads the state at the key press, since the held-key watch stays on under the lock and may
  // call this when the session is locked already.
  const session = useSessionLockStore.getState();
  if (!session.isLocked) session.lock();
}

function useLockShortcuts(): void {
  useKeyBinding((event) => eventMatchesChord(event, `Ctrl+${LOCK_KEY}`), lock, {
    allowInEditable: true,
    overDialogs: true,
  });
  useEffect(() => watchHeldKey(LOCK_KEY, HOLD_TO_LOCK_MS, lock), []);
}

/** The keys that do the same wherever the till is open. */
export function useTillShortcuts(): void {
  useForceSyncShortcut();
  useOpenCashDrawerShortcut();
  useLockShortcuts();
}
