// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../../server/testing';
import { StorePasscodeScreen } from './StorePasscodeScreen';

// The member's id is the one parameter the screen can't do without: it would redirect instead of
// showing the keypad. The other hooks return just enough to render without a router.
vi.mock('expo-router', () => ({
  ...{ useLocalSearchParams: () => ({ memberId: TINY.cashier.memberId }), useRouter: () => ({}), router: {} },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/' },
}));

const server = withSignedInCashier();

it('tells a wrong passcode from a page that the network sends in place of the server, and from a server that is down', async () => {
  renderOnDevice(<StorePasscodeScreen />);
  const type = async () => {
    // The sixth click completes the passcode and so starts the sign-in; there is no button to
    // press after it.
    for (const digit of '000001') fireEvent.click(await screen.findByRole('button', { name: digit }));
  };
  await type();
  expect(await screen.findByText('Incorrect passcode')).toBeTruthy();
  // The same status as a wrong passcode, but without the server's JSON, so the digits must not get
  // the blame.
  server().faults.always(/store-login/, { kind: 'not-json', status: 401 });
  await type();
  expect(await screen.findByText(/^Something else answered in place of the server/)).toBeTruthy();
  // The rule for 401 covers the same path, so it goes before the one for 502 is set.
  server().faults.clear();
  server().faults.always(/store-login/, { kind: 'not-json', status: 502 });
  await type();
  expect(await screen.findByText(/^Could not reach Vesk/)).toBeTruthy();
});
