// @vitest-environment jsdom
import { fireEvent, screen, waitForElementToBeRemoved } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice } from '@/components/testing';
import { saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../../server/testing';
import { ProductDetailScreen } from '../ProductDetailScreen';

const push = vi.hoisted(() => vi.fn());
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { push, setParams() {} } },
}));

withOpenTill();
const { storeId, merchantId, pieceId, boxId, products } = TINY;

it('names the pack that a new price of the piece leaves at its old one', async () => {
  const sold = { allow_selling: true, pos_enabled: true };
  const piece = { ...sold, uom_id: pieceId, conversion_factor: 1, sell_price_cents: 4500 };
  const box = { ...sold, uom_id: boxId, conversion_factor: 12, sell_price_cents: 52_000 };
  await saveProductUomStack(products[0].id, [piece, box], pieceId);
  renderOnDevice(
    <ActionSheetProvider>
      <ProductDetailScreen productId={products[0].id} context={{ kind: 'store', storeId, merchantId }} />
    </ActionSheetProvider>,
  );
  const press = async (name: string) => {
    for (const button of (await screen.findAllByRole('button', { name })).slice(-1)) fireEvent.click(button);
  };
  await press('Change price');
  fireEvent.change(await screen.findByLabelText('Selling Price'), { target: { value: '50' } });
  await press('Save');
  await screen.findByText('Change price at this outlet?');
  await press('Change price');
  await waitForElementToBeRemoved(() => screen.queryByLabelText('Selling Price'));
  // The list of units has name and price too, but in places of their own.
  await screen.findByText(/Box .*520\.00/);
  await press('Change Box');
  expect(push).toHaveBeenCalledWith({ pathname: '/product/[id]/units', params: { id: products[0].id, unit: boxId } });
});
