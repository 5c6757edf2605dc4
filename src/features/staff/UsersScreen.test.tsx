// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice, untilRead } from '@/components/testing';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { UsersScreen } from './UsersScreen';

// No navigator is mounted in these tests, so the router's hooks get fixed answers: the screen
// counts as focused and listeners are accepted but not called.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { dismissTo() {} } },
}));

const { storeId, cashier, rep } = TINY;
const server = withOpenTill();

/**
 * Swaps the roles on the server, making the rep a cashier and the usual cashier the owner, then
 * opens the rep's details.
 */
async function openTeam() {
  server().store.change({}, (write) => {
    write.put('store_members', { id: rep.memberId, role: 'cashier' });
    write.put('store_members', { id: cashier.memberId, role: 'owner' });
  });
  // The sync has to come before the render, so that the device already holds the new roles when
  // the screen asks for permissions.
  await runSyncCycle('manual');
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  renderOnDevice(
    <ActionSheetProvider>
      <UsersScreen />
    </ActionSheetProvider>,
  );
  fireEvent.click(await screen.findByText('Esi Quaye'));
}

/**
 * A pattern is looked for among radio options, plain text among buttons. The last match is
 * clicked, because a question can repeat the name of the button that opened it, as the second
 * press of "Remove" below relies on.
 */
async function press(name: string | RegExp) {
  const controls = await screen.findAllByRole(name instanceof RegExp ? 'radio' : 'button', { name });
  await untilRead();
  fireEvent.click(controls.at(-1) ?? expect.unreachable());
}

it.each([
  ['removed', ['Remove']],
  ['suspended', ['Suspend access']],
  ['given another job', ['Change job', /^Manager/, 'Save']],
])(
  'says what a cashier still has to count before they are %s, since nobody can count it afterwards',
  async (_, presses) => {
    // Amounts are in hundredths: 74,000 here is the 740.00 expected in the message.
    const id = await sell(cocoaFor(74_000, 'cash'));
    await runSyncCycle('manual');
    // The sale is put in the rep's name once it has been synced, and the sync in `openTeam`
    // follows that change.
    server().store.change({}, (write) => write.put('sales', { id, recorded_by: rep.id }));
    await openTeam();
    for (const name of presses) await press(name);
    await screen.findByText(/740\.00 of their cash isn’t counted yet/);
    // The presses get no further than the warning, so the server still has the old role.
    expect(server().store.get('store_members', rep.memberId)?.role).toBe('cashier');
  },
);

it('lists a colleague who was removed under "Revoked", and opens nobody', async () => {
  await openTeam();
  await press('Remove');
  await screen.findByText(/Remove Esi Quaye from your store/);
  await press('Remove');
  await waitFor(() => expect(screen.queryByText('Esi Quaye')).toBeNull());
  await untilRead();
  fireEvent.click(screen.getByText('Revoked'));
  await screen.findByText('Esi Quaye');
  expect(screen.queryByRole('button', { name: 'Restore' })).toBeNull();
});
