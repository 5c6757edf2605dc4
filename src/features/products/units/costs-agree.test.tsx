// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { getProductUomStack, saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { unitsOf } from '../../../../server/books/catalog/products';
import { TINY } from '../../../../server/testing';
import { ProductDetailScreen } from '../detail/ProductDetailScreen';
import { ProductUnitsRoute } from './ProductUnitsRoute';

const { storeId, merchantId, pieceId, boxId, products } = TINY;
const { id } = products[0];
// The id is read when the hook is called, not when the mock is set up, so an ordinary constant
// will do here.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({ id }) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { push() {}, setParams() {} } },
}));
const server = withOpenTill();

// The piece is changed on the product's page and the box on the units page. Both inputs mean the
// same cost: 40 a piece is 4000 cents, and 480 a box of 12 is 48,000 cents, again 4000 a piece.
// The last case starts without any cost.
it.each([
  ['piece', 3800, 'Change price', 'Cost Price', '40', 'Save'],
  ['box', 3800, /^Box, /, 'Cost of one Box', '480', 'Save units'],
  ['box', null, /^Box, /, 'Cost of one Box', '480', 'Save units'],
])('a new cost of the %s, %s before, is the other unit’s too', async (unit, before, open, field, cost, save) => {
  const piece = { uom_id: pieceId, conversion_factor: 1, sell_price_cents: 4500, buy_cost_cents: before };
  // A cost of 3800 makes the box 45,600, in step with the piece from the start; null stays null
  // instead of turning into 0.
  const box = { uom_id: boxId, conversion_factor: 12, sell_price_cents: 52_000, buy_cost_cents: before && before * 12 };
  const sold = { allow_selling: true, allow_buying: true, pos_enabled: true };
  const units = [piece, box].map((unit) => ({ ...sold, ...unit }));
  // Stored before rendering, so the screens open on these units.
  await saveProductUomStack(id, units, pieceId);
  const context = { kind: 'store', storeId, merchantId } as const;
  renderOnDevice(unit === 'box' ? <ProductUnitsRoute /> : <ProductDetailScreen productId={id} context={context} />);
  fireEvent.click(await screen.findByRole('button', { name: open }));
  fireEvent.change(await screen.findByLabelText(field), { target: { value: cost } });
  fireEvent.click(screen.getByRole('button', { name: save }));
  // The press doesn't wait for the save, so the local rows are read again until they agree.
  await waitFor(async () => {
    const costs = (await getProductUomStack(id)).map(({ buy_cost_cents }) => buy_cost_cents);
    // The order is the product's own row, then the piece, then the box. Comparing them as one
    // array means they must be right at the same moment.
    expect([(await readRow('products', `id = '${id}'`))?.cost_cents, ...costs]).toEqual([4000, 4000, 48_000]);
  });
  // The sync runs after the local check, so a failure shows whether the cost went wrong on the
  // device or on its way to the server.
  await runSyncCycle('manual');
  const { store } = server();
  const costs = unitsOf(store, id).map(({ buy_cost_cents }) => buy_cost_cents);
  // The same three numbers are expected from the server's store, where the box must again be
  // twelve times the piece.
  expect([store.get('products', id)?.cost_cents, ...costs]).toEqual([4000, 4000, 48_000]);
});
