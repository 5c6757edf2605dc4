// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { useAuthStore } from '@/stores/auth-store';
import { usePermissionDeniedStore } from '@/stores/permission-denied-store';
import { TINY } from '../../../../server/testing';
import { ReportHubScreen } from './ReportHubScreen';

// Stands in for the router's hooks and for a `router` without `push`, so the test can't navigate.
vi.mock('expo-router', () => ({
  // Names the valuation report's route, as the hub leaves out entries whose screen doesn't exist.
  useSitemap: () => ({ href: '/inventory-valuation-report', children: [] }),
  ...{ useSegments: () => [], usePathname: () => '/x', useLocalSearchParams: () => ({}), useIsFocused: () => true },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useRouter: () => ({}) },
  router: { canGoBack: () => false },
}));

const server = withSignedInCashier();

// The role and the open store are set before rendering, because the hub works out its entries from
// both. `findByRole` waits, since the entries are null at first. Pressing the locked card must
// then leave the right to edit products in the shared notice.
it('a supervisor reads which right “Stock valuation” asks for, before it is opened', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'supervisor' }));
  useAuthStore.setState({ selectedStore: { id: TINY.storeId, name: 'Tiny', is_active: true } });
  renderOnDevice(<ReportHubScreen />);
  fireEvent.click(await screen.findByRole('button', { name: 'Stock valuation, locked' }));
  expect(usePermissionDeniedStore.getState()).toMatchObject({ permission: 'products:update' });
});
