// @vitest-environment jsdom
import { act, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { buildQuitConfirmReasons } from '@/lib/session/quit-confirm';
import { useElectronQuitConfirmStore } from '@/stores/electron-quit-confirm-store';
import { provideTill } from '@/stores/till';
import { IDLE_TILL } from '../../../../test/till';
import { ElectronQuitConfirmModal } from './ElectronQuitConfirmModal';
import { isPendingSaleGuardActive, useElectronSaleGuard } from './use-electron-sale-guard';

/**
 * Each call rejects, so the dialog has to appear and take its answer even when this notification
 * fails.
 */
const notifyCloseGuardReady = vi.fn(() => Promise.reject(new Error('the shell is old')));

// Has to be in place before a test renders, because the guard hook looks for the shell once, in
// its mount effect.
beforeEach(() => vi.stubGlobal('electronAPI', { isElectron: true, notifyCloseGuardReady }));
afterEach(() => {
  provideTill(null);
  vi.unstubAllGlobals();
  // Drops the recorded calls, which toHaveBeenCalledOnce counts, but keeps the rejecting
  // implementation for the next test.
  notifyCloseGuardReady.mockClear();
});

function Desktop() {
  useElectronSaleGuard();
  return <ElectronQuitConfirmModal />;
}

const ask = () => {
  const { open } = useElectronQuitConfirmStore.getState();
  let answer: Promise<boolean> | undefined;
  // The braces keep the callback from returning the promise: act would then turn asynchronous and
  // want to be awaited, while the answer comes only later.
  act(() => {
    answer = open({ reasons: buildQuitConfirmReasons({ salePending: true }) });
  });
  return answer;
};

it('guards a sale from its first line to its last, also in a cart that loads later', () => {
  renderOnDevice(<Desktop />);
  expect(isPendingSaleGuardActive()).toBe(false);

  let sale = { lines: 1, isPaying: false };
  let tell = () => {};
  // The till arrives after the hook has mounted, and the guard must be active before the till has
  // called its listener even once.
  provideTill({
    ...IDLE_TILL,
    hasLines: () => sale.lines > 0,
    isMidSale: () => sale.isPaying,
    subscribe: (listener) => {
      tell = listener;
      return () => {};
    },
  });
  expect(isPendingSaleGuardActive()).toBe(true);
  // hasLines and isMidSale read the variable when they are called, so the new sale must be set
  // before the listener runs.
  const change = (next: typeof sale) => {
    sale = next;
    tell();
    return isPendingSaleGuardActive();
  };
  expect(change({ lines: 0, isPaying: false })).toBe(false);
  // No lines are left, but a payment is under way, and that alone keeps the guard up.
  expect(change({ lines: 0, isPaying: true })).toBe(true);
  expect(change({ lines: 0, isPaying: false })).toBe(false);
});

it('asks before the window closes, and asks again the next time', async () => {
  renderOnDevice(<Desktop />);
  const first = ask();
  expect(notifyCloseGuardReady).toHaveBeenCalledOnce();
  expect(await screen.findByText('Active sale in progress')).toBeTruthy();
  // Whoever presses Enter without looking keeps the sale.
  expect(document.activeElement?.textContent).toBe('Stay and finish');
  fireEvent.keyDown(document.body, { key: 'Escape' });
  await expect(first).resolves.toBe(false);
  await waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull());

  // The first question is settled, so this one needs a promise and a dialog of its own.
  const second = ask();
  fireEvent.click(await screen.findByRole('button', { name: 'Quit anyway' }));
  await expect(second).resolves.toBe(true);
});

it('lets the window close when the screens are gone before somebody answers', async () => {
  const { unmount } = renderOnDevice(<Desktop />);
  const answer = ask();
  // Nobody can answer once the dialog is gone, so unmounting has to settle the open promise, or
  // the closing would wait for ever.
  unmount();
  await expect(answer).resolves.toBe(true);
});

it('is nothing outside the desktop shell', () => {
  vi.unstubAllGlobals();
  // The till has lines, so the inactive guard below is due to the absent shell and not to an empty
  // cart.
  provideTill({ ...IDLE_TILL, hasLines: () => true });
  renderOnDevice(<Desktop />);
  void ask();
  expect(screen.queryByRole('alertdialog')).toBeNull();
  expect(isPendingSaleGuardActive()).toBe(false);
});
