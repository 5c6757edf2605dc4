import { expect, it, vi } from 'vitest';
import {
  type RefreshOptions,
  refreshCustomerDebtsBeforePayment,
  refreshThenRead,
  staleBalanceNote,
} from './pre-payment-refresh';

const NOW = new Date(2026, 2, 5, 9, 30);
const THROTTLED = { status: 'skipped', errorMessage: 'Throttled' } as const;
const ago = (ms: number) => () => NOW.getTime() - ms;
const refresh = (options: Partial<RefreshOptions>) =>
  refreshCustomerDebtsBeforePayment({
    isOnline: async () => true,
    sync: async () => THROTTLED,
    now: ago(0),
    ...options,
  });

it.each<[string, Partial<RefreshOptions>, string | null]>([
  ['a pull just now', { sync: async () => ({ status: 'success', pullSuccess: true }) }, null],
  ['a sync within the throttle', { lastSyncAtMs: ago(10_000) }, null],
  ['one before it', { lastSyncAtMs: ago(20_000) }, 'Balance as of last sync 09:29'],
  [
    'a download that an open sale puts off',
    { sync: async () => ({ status: 'success', pullSuccess: true, pullRan: false }), lastSyncAtMs: ago(20_000) },
    'Balance as of last sync 09:29',
  ],
  [
    'a failing sync',
    { sync: () => Promise.reject(new Error()), lastSyncAtMs: ago(86_400_000) },
    'Balance as of last sync 2026-03-04 09:30',
  ],
  [
    'no network, ever',
    { isOnline: async () => false, lastSyncAtMs: () => 0 },
    'Balance from this phone (not synced yet)',
  ],
])('says how old the balance is after %s', async (_, options, note) => {
  expect(staleBalanceNote(await refresh(options), NOW)).toBe(note);
});

it.each([
  [false, ['first', 'late']],
  [true, ['first']],
])('reads again after a slow sync unless the payment is being taken (%s)', async (isBusy, phases) => {
  let endSync = () => {};
  const sync: RefreshOptions['sync'] = () =>
    new Promise((resolve) => {
      endSync = () => resolve({ status: 'success', pullSuccess: true });
    });
  const applied: string[] = [];
  const askBusy = vi.fn(() => isBusy);
  await refreshThenRead({
    refresh: () => refresh({ sync, timeoutMs: 1 }),
    read: async () => null,
    apply: (_, phase) => applied.push(phase),
    setNote: () => {},
    isCancelled: () => false,
    isBusy: askBusy,
  });
  endSync();
  await vi.waitFor(() => expect(askBusy).toHaveBeenCalled());
  expect(applied).toEqual(phases);
});
