/*
 * Runs the quick-fix store together with the sync-attention store, because trouble reported to one
 * opens and closes the assistant of the other. Both keep their state from test to test, so every
 * test relies on the reset before it. The clock is faked, since the cooldown compares Date.now()
 * with a remembered moment.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openQuickFixAssistant, QUICK_FIX_AUTO_COOLDOWN_MS, useQuickFixStore } from './quick-fix-store';
import {
  clearSchemaDriftAfterPassingHandshake,
  getPendingPullUserMessage,
  openDeviceSyncRecoveryWizard,
  resolveSyncAttentionPriority,
  shouldClearResolvedSyncAttention,
  useSyncAttentionStore,
} from './sync-attention-store';
import { provideTill } from './till';

const fix = () => useQuickFixStore.getState();
const attention = () => useSyncAttentionStore.getState();

// The cooldowns sit in a map of the module that resetAutoEpisode leaves alone, and an open without
// auto deletes the entry of its own kind only, hence one call per kind. The reset comes after them
// because they leave the assistant visible.
beforeEach(() => {
  vi.useFakeTimers();
  fix().open('update_app'); // a tap ends what earlier tests held off
  fix().open('repair_device');
  fix().resetAutoEpisode();
  attention().clearPendingPull();
});

// Without this, the till of one test would go on reporting a sale and hold back fixes in the next.
afterEach(() => {
  provideTill(null);
  vi.useRealTimers();
});

it('opens by itself for a device that must be mended, and closes when it is', () => {
  attention().markPendingPull('schema_drift', '  ');
  expect(fix()).toMatchObject({ visible: true, kind: 'repair_device', openedAuto: true });
  expect(getPendingPullUserMessage(attention().reason, attention().upgradeMessage)).toBe(
    'Tap here to repair this device.',
  );
  // A passing handshake is not enough while the baseline is breached: the first call changes
  // nothing, the second clears the attention and with it the assistant that opened by itself.
  const handshake = { ok: true, effectiveRecommendedAction: 'none' };
  expect(clearSchemaDriftAfterPassingHandshake(handshake, { baselineBreached: true })).toBe(false);
  expect(clearSchemaDriftAfterPassingHandshake(handshake, { baselineBreached: false })).toBe(true);
  expect(fix().visible).toBe(false);
  expect(attention().hasPendingPull).toBe(false);
});

it('raises other reasons without opening anything', () => {
  attention().markPendingPull();
  expect(attention()).toMatchObject({ hasPendingPull: true, reason: 'unknown', upgradeMessage: null });
  expect(fix().visible).toBe(false);
  expect(openDeviceSyncRecoveryWizard()).toBe(false);
});

it('never interrupts a sale', () => {
  openQuickFixAssistant('repair_device', { auto: true });
  provideTill({
    storeId: () => null,
    setStoreId: () => {},
    hasLines: () => true,
    isMidSale: () => true,
    subscribe: () => () => {},
    park: async () => {},
    repointCustomer: () => {},
    flush: async () => {},
  });
  // The fix opened before the sale began, so open() had no reason to hold it back; this call moves
  // it from the screen to pendingAutoKind.
  fix().holdBackIfMidSale();
  expect(fix()).toMatchObject({ visible: false, pendingAutoKind: 'repair_device' });
  // Being held back is not a dismissal, so autoDismissed is still false and the newer kind
  // replaces the pending one.
  openQuickFixAssistant('update_app', { auto: true });
  expect(fix()).toMatchObject({ visible: false, pendingAutoKind: 'update_app' });
  // A tap sets openedAuto to false, which is why the hold-back that follows leaves the assistant
  // open in mid-sale.
  openQuickFixAssistant('update_app');
  fix().holdBackIfMidSale();
  expect(fix()).toMatchObject({ visible: true, pendingAutoKind: null });
});

it('knows for which outlet a fix is that was put off', () => {
  openQuickFixAssistant('download_failed', { auto: true, storeId: 'makola' });
  fix().dismiss();
  // Returns early because autoDismissed is set, before it could overwrite the storeId. The tap
  // after it names no outlet but matches pendingAutoKind, and so takes over "makola".
  openQuickFixAssistant('repair_device', { auto: true });
  openQuickFixAssistant('download_failed');
  expect(fix()).toMatchObject({ visible: true, storeId: 'makola' });
  // The tap before has emptied pendingAutoKind, so no kind matches and the outlet is dropped.
  openQuickFixAssistant('repair_device');
  expect(fix().storeId).toBeUndefined();
});

it('stays away for half an hour after it was closed, unless somebody taps', () => {
  openQuickFixAssistant('update_app', { auto: true });
  fix().dismiss();
  expect(fix()).toMatchObject({ visible: false, autoDismissed: true, pendingAutoKind: 'update_app' });
  openQuickFixAssistant('repair_device', { auto: true });
  expect(fix().visible).toBe(false);

  // Lifts autoDismissed, which had blocked every kind, but not the cooldown of update_app: the
  // next automatic request becomes pending instead of visible.
  fix().resetAutoEpisode();
  openQuickFixAssistant('update_app', { auto: true });
  expect(fix()).toMatchObject({ visible: false, pendingAutoKind: 'update_app' });
  // Lands exactly on the stored moment, 1,800,000 ms after the dismissal; the comparison is a
  // strict "greater than", so the hold is over.
  vi.advanceTimersByTime(QUICK_FIX_AUTO_COOLDOWN_MS);
  openQuickFixAssistant('update_app', { auto: true });
  expect(fix().visible).toBe(true);
});

it('leaves an assistant open that somebody opened', () => {
  openQuickFixAssistant();
  attention().clearPendingPull();
  expect(fix().visible).toBe(true);
});

it('counts the failed cycles of one outlet at a time', () => {
  attention().recordCatchUpCycle('a', 'failed');
  attention().recordCatchUpCycle('a', 'failed');
  // A skipped cycle moves lastCycleAt to 5 but leaves the count at 2.
  attention().recordCatchUpCycle('a', 'skipped', 5);
  expect(attention().catchUp).toEqual({ storeId: 'a', failedCycles: 2, lastCycleAt: 5 });
  // Another outlet starts over at 1 and does not continue to 3.
  attention().recordCatchUpCycle('b', 'failed');
  expect(attention().catchUp?.failedCycles).toBe(1);
});

it('takes attention back only after a real pull with nothing left to send', () => {
  const cycle = { status: 'success', pullSuccess: true, pullRan: true };
  const empty = { pending: 0, processing: 0, failed: 0, needsReview: 0 };
  expect(shouldClearResolvedSyncAttention(cycle, empty)).toBe(true);
  expect(shouldClearResolvedSyncAttention(cycle, { ...empty, processing: 1 })).toBe(false);
  // A cycle that reports success without saying that a pull ran proves nothing.
  expect(shouldClearResolvedSyncAttention({ ...cycle, pullRan: undefined }, empty)).toBe(false);
});

it('shows the most urgent attention', () => {
  expect(resolveSyncAttentionPriority({ failedUploads: true, authRequired: true })).toBe('auth');
  expect(resolveSyncAttentionPriority({})).toBeNull();
});
