// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { refreshEffectivePermissions } from '@/services/access/permissions';
import { sync, withWarehouse } from '@/services/stock/workspace/testing';
import { useAuthStore } from '@/stores/auth-store';
import { rightsOfMicroRole } from '../../../server/auth/micro-roles';
import { TINY } from '../../../server/testing';
import { InventoryScreen } from './inventory/InventoryScreen';
import { StockScreen } from './list/StockScreen';
import { InventoryLowStockScreen } from './low-stock/InventoryLowStockScreen';
import { LowStockScreen } from './low-stock/LowStockScreen';
import { StockloomProvider } from './workspace';

const push = vi.hoisted(() => vi.fn());
vi.mock('expo-router', () => ({
  ...{ useSegments: () => [], useLocalSearchParams: () => ({}), usePathname: () => '/x', useSitemap: () => null },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({ push, back() {} }), router: { push, back() {}, dismissTo() {}, canGoBack: () => false } },
}));

const server = withWarehouse();
const { storeId, cashier, products } = TINY;
const [cocoa] = products;

beforeEach(async () => {
  const keeper = { id: cashier.memberId, role: 'cashier', pack_rights: rightsOfMicroRole('products') };
  server().store.change({}, (write) => {
    write.put('store_members', keeper);
    write.put('products', { id: cocoa.id, low_stock_threshold: 500 });
  });
  await sync();
  await refreshEffectivePermissions(storeId, cashier.id, { force: true });
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
});

it.each([
  ['the table of the inventory', InventoryScreen, 'Adjust Floor stock'],
  ['what runs low', InventoryLowStockScreen, null],
  ['the stock of a shop with one place', StockScreen, 'Adjust stock'],
  ['what runs low there', LowStockScreen, 'Adjust stock'],
])('a cashier who may edit products is led from %s to correct the Floor', async (_, Screen, step) => {
  renderOnDevice(
    <StockloomProvider>
      <Screen />
    </StockloomProvider>,
  );
  const row = await screen.findByText(cocoa.name);
  if (step) fireEvent.click(row);
  // Their rights may be read a moment after the rows.
  await waitFor(() => {
    fireEvent.click(step ? screen.getByRole('button', { name: step }) : row);
    expect(push).toHaveBeenLastCalledWith(`/inventory-adjust?productId=${cocoa.id}`);
  });
  expect(screen.queryByText(/read-only here/)).toBeNull();
});

it('and reads at a van no more than anywhere else that only others may add products', async () => {
  const van = { id: 'van', store_id: storeId, location_type: 'agent_bag', name: 'Van', is_active: true };
  server().store.change({}, (write) => write.put('inventory_locations', van));
  await sync();
  renderOnDevice(<InventoryScreen />);
  fireEvent.click(await screen.findByRole('button', { name: 'Location Van' }));
  await screen.findByText('Out of stock');
  expect(screen.queryByText(/read-only here/)).toBeNull();
});
