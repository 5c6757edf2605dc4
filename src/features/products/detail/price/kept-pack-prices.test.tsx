// @vitest-environment jsdom
import { cleanup, fireEvent, screen, waitFor, waitForElementToBeRemoved } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice } from '@/components/testing';
import { saveProductPriceTiers } from '@/services/catalog/units/price-tiers';
import { saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { withOpenTill } from '@/services/sales/testing';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../../server/testing';
import { ProductUnitsRoute } from '../../units/ProductUnitsRoute';
import { ProductDetailScreen } from '../ProductDetailScreen';

const { storeId, merchantId, pieceId, boxId, products } = TINY;
const { id } = products[0];
const route = vi.hoisted(() => ({ params: {} }));
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/' },
  ...{ useLocalSearchParams: () => route.params },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}) },
  router: {
    push: (to: { params: object }) => Object.assign(route, to),
    setParams() {},
    canGoBack: () => true,
    back() {},
  },
}));

withOpenTill();

function open(page: 'product' | 'units') {
  cleanup();
  renderOnDevice(
    <ActionSheetProvider>
      {page === 'units' ? (
        <ProductUnitsRoute />
      ) : (
        <ProductDetailScreen productId={id} context={{ kind: 'store', storeId, merchantId }} />
      )}
    </ActionSheetProvider>,
  );
}

const press = async (name: string | RegExp) => {
  for (const button of (await screen.findAllByRole('button', { name })).slice(-1)) fireEvent.click(button);
};
const type = async (label: string, value: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value } });

it('names what a new price leaves at an old one, until that is changed too', async () => {
  const sold = { allow_selling: true, allow_buying: true, pos_enabled: true };
  const piece = { ...sold, uom_id: pieceId, conversion_factor: 1, sell_price_cents: 4500, buy_cost_cents: 3800 };
  const box = { ...sold, uom_id: boxId, conversion_factor: 12, sell_price_cents: 52_000, buy_cost_cents: 45_600 };
  await saveProductUomStack(id, [piece, box], pieceId);
  const fromTen = { uomId: boxId, minQuantity: 10, maxQuantity: null, unitPriceCents: 50_000 };
  await saveProductPriceTiers(id, [{ ...fromTen, channel: 'both' }]);

  useAuthStore.setState({ selectedStore: { id: storeId, is_active: true, merchant_id: merchantId } });

  // A price rise begins with a new cost.
  Object.assign(route, { params: { id, unit: boxId } });
  open('units');
  await type('Cost of one Box', '480');
  await press('Save units');
  await screen.findByText('Unit settings saved successfully.');

  open('product');
  await press('Change price');
  await type('Selling Price', '50');
  await press('Save');
  await screen.findByText('Change price at this outlet?');
  await press('Change price');
  await waitForElementToBeRemoved(() => screen.queryByLabelText('Selling Price'));
  await screen.findByText(/Box stays at .*520\.00/);
  await press('Change Box');
  expect(route.params).toEqual({ id, unit: boxId });

  open('units');
  await type('Sell price of one Box', '580');
  await press('Save units');
  await screen.findByText('Change the price everywhere?');
  await press('Change price');
  await screen.findByText(/Box from 10 stays at .*500\.00/);
  expect(screen.queryByText(/Box stays|Piece stays/)).toBeNull();

  open('product');
  await press('Change Box');
  open('units');
  await type('Box tier 1 price', '560');
  open('product');
  await screen.findByText(/Box from 10 stays at .*500\.00/);
  open('units');
  await type('Box tier 1 price', '560');
  await press('Save units');
  await waitFor(() => expect(screen.queryByText(/stays at/)).toBeNull());
});
