// @vitest-environment jsdom
import { act, fireEvent, renderHook, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { useAuthStore } from '@/stores/auth-store';
import { offerOnlineReconnect } from '@/stores/online-reconnect-store';
import { provideTill } from '@/stores/till';
import { getWeakSignInPasscode, noteSignInPasscode } from '@/stores/weak-passcode-hint-store';
import { IDLE_TILL } from '../../../../test/till';
import { useOnlineOffer } from './use-online-offer';
import { WeakPasscodeNotice } from './WeakPasscodeNotice';

// The till, the offer and the sign-in live in modules and not in the rendered tree, so what one
// test sets would reach the next.
afterEach(() => {
  provideTill(null);
  offerOnlineReconnect(false);
  useAuthStore.setState({ isAuthenticated: false });
});

it('neither offers to go online nor moves anything while a sale is under way', () => {
  let isSelling = false;
  let tell = () => {};
  // Changes the answer before telling the listener, because the hook asks isMidSale again at that
  // moment.
  const sell = (selling: boolean) => {
    isSelling = selling;
    act(tell);
  };
  provideTill({
    ...IDLE_TILL,
    isMidSale: () => isSelling,
    // Keeps the latest listener alone. The hook subscribes anew for each path or offer, so the
    // last one belongs to the effect now in force.
    subscribe: (listener) => {
      tell = listener;
      return () => {};
    },
  });
  const { result, rerender } = renderHook(useOnlineOffer, { initialProps: '/home' });
  const offer = (isOffered: boolean) => act(() => offerOnlineReconnect(isOffered));

  // The sale comes first, so the effect of the new offer finds it under way and holds the line
  // back. The end of the sale then reaches the listener, which lets it show.
  sell(true);
  offer(true);
  expect(result.current).toBe(false);
  sell(false);
  expect(result.current).toBe(true);
  // A sale begins on the screen that shows the line: it stays where it is until the next screen.
  sell(true);
  expect(result.current).toBe(true);
  // The new path runs the effect again. It finds the sale still going and takes the line away.
  rerender('/checkout');
  expect(result.current).toBe(false);
  sell(false);
  offer(false);
  expect(result.current).toBe(false);
});

it('tells about a weak passcode once a sign-in, and forgets it with the note', async () => {
  // Noted while nobody is signed in: the notice has to wait for the sign-in below.
  noteSignInPasscode('123456');
  renderOnDevice(<WeakPasscodeNotice />);
  expect(screen.queryByRole('alert')).toBeNull();
  act(() => useAuthStore.setState({ isAuthenticated: true }));

  fireEvent.click(screen.getByRole('link', { name: /^Weak passcode detected/ }));
  expect(await screen.findByLabelText('New passcode')).toBeTruthy();
  expect(screen.queryByLabelText('Current passcode')).toBeNull();
  fireEvent.click(screen.getByRole('button', { name: 'Not now' }));
  // "Not now" closes the dialog alone; the notice stays until it is dismissed.
  expect(screen.getByRole('alert')).toBeTruthy();

  fireEvent.click(screen.getByRole('button', { name: 'Dismiss weak passcode notice' }));
  expect(screen.queryByRole('alert')).toBeNull();
  // Dismissing has to drop the kept passcode as well, not just hide the notice.
  expect(getWeakSignInPasscode()).toBeNull();
});
