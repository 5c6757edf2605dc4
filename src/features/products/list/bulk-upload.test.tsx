// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withOpenTill } from '@/services/sales/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { StoreProductsScreen } from './StoreProductsScreen';

/**
 * The expo-router mock below is hoisted above ordinary constants, and its factory reads this spy
 * as soon as it builds the router object. Without vi.hoisted the spy would not exist yet.
 */
const push = vi.hoisted(() => vi.fn());
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => ({ children: [{ href: '/merchant/bulk', children: [] }] }), useSegments: () => [] },
  ...{ usePathname: () => '/', useLocalSearchParams: () => ({}), useIsFocused: () => true },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }) },
  ...{ useRouter: () => ({ push }), router: { push } },
}));

const server = withOpenTill();

it('adds many products to the catalog that this outlet sells from', async () => {
  // The cashier's membership is rewritten as an owner's before the screen is rendered.
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'owner' }));
  const selectedStore = { id: TINY.storeId, name: 'Kiosk', merchant_id: TINY.merchantId, is_active: true };
  useAuthStore.setState({ selectedStore: { ...selectedStore, catalog_id: 'wholesale' } });
  renderOnDevice(<StoreProductsScreen />);
  fireEvent.click(await screen.findByRole('button', { name: 'More actions' }));
  fireEvent.click(await screen.findByText('Bulk upload'));
  // The calls are searched as one string, so the check holds whether the catalog's id was pushed
  // inside a path or in an object of params.
  expect(JSON.stringify(push.mock.calls)).toContain('wholesale');
});
