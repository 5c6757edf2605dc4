// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { openSecondOutlet, TINY } from '../../../../server/testing';
import { StoreSelectionScreen } from './StoreSelectionScreen';

// There is no navigator around the screen here, so each hook gets an inert answer. The parameters
// are empty, which leaves the `variant` prop to decide.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: {} },
}));

const server = withSignedInCashier();

it('shows somebody who works at one outlet that another has invited them', async () => {
  const { id: store_id } = openSecondOutlet(server().store);
  // The invitation is pending and runs out 86,400,000 ms, one day, from now, so it is still open
  // while the test runs.
  server().store.change({}, (write) =>
    write.put('store_invitations', {
      ...{ id: 'invitation', store_id, invitee_user_id: TINY.cashier.id, inviter_user_id: TINY.owner.id },
      ...{ role: 'cashier', status: 'pending', expires_at: new Date(Date.now() + 86_400_000).toISOString() },
    }),
  );
  renderOnDevice(<StoreSelectionScreen variant="switch" />);
  expect(await screen.findByRole('button', { name: 'View Invitations (1)' })).toBeTruthy();
  // `emptyOutletsView` builds the same button label for an empty list. Only the outlet's name
  // proves that the list itself was shown.
  expect(screen.getByText('Tiny Shop')).toBeTruthy();
});
