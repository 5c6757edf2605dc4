/*
 * Checks that a leading sign picks a toast's type and is cut from its text, and that a newer toast
 * gets its full time. Results are read from the shared store, and fake timers let the seconds pass
 * at once.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { showToast, showWarningToast, useToastStore } from './toast';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

it.each([
  ['⚠ Choose a partner first.', 'Choose a partner first.', 'warning'],
  ['✓ Saved', 'Saved', 'success'],
  ['Synced 3 changes', 'Synced 3 changes', 'info'],
])('draws "%s" by its sign', (message, text, type) => {
  showToast(message);
  expect(useToastStore.getState()).toMatchObject({ visible: true, message: text, type });
});

it('keeps the latest toast for its whole time', () => {
  showToast('first');
  vi.advanceTimersByTime(2000);
  showWarningToast('second');
  // The first toast's timer was due 1000 ms into this stretch. Had it survived, it would have
  // hidden the second one here.
  vi.advanceTimersByTime(2999);
  expect(useToastStore.getState()).toMatchObject({ visible: true, message: 'second' });
  vi.advanceTimersByTime(1);
  expect(useToastStore.getState().visible).toBe(false);
});
