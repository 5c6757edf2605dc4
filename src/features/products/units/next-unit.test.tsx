// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice } from '@/components/testing';
import { getProductUomStack, saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { watchKeptPrices } from '@/services/catalog/workspace/kept-prices';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { ProductUnitsRoute } from './ProductUnitsRoute';

const { storeId, merchantId, pieceId, boxId, products } = TINY;
const { id } = products[0];
// Vitest hoists this above the constants. That works because id and TINY are read inside
// useLocalSearchParams, which runs when the screen renders. The route opens on the box, the larger
// of the two packs.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/' },
  ...{ useLocalSearchParams: () => ({ id, unit: TINY.boxId }) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { push() {}, setParams() {}, canGoBack: () => true, back() {} } },
}));

const server = withOpenTill();

const press = async (name: string | RegExp) => {
  // Takes the last match in document order, so a button in a dialog rendered after the screen wins
  // over one of the same name behind it. findAllByRole waits for the button and fails the test if
  // none appears.
  for (const button of (await screen.findAllByRole('button', { name })).slice(-1)) fireEvent.click(button);
};
const type = async (label: string, value: string) =>
  fireEvent.change(await screen.findByLabelText(label), { target: { value } });

it('the prices of two packs that stayed are typed one after the other, and saved together', async () => {
  const halfId = 'half-box';
  const { store } = server();
  // The second pack is a copy of the box's unit row under its own id, written to the server's
  // store; the sync below has to run before the device works with it.
  store.change({}, (write) =>
    write.put('global_units', { ...store.get('global_units', boxId), id: halfId, name: 'Half box' }),
  );
  await runSyncCycle('manual');
  useAuthStore.setState({ selectedStore: { id: storeId, is_active: true, merchant_id: merchantId } });
  // Only the price of the piece varies. Both packs are saved with the same price each time, which
  // makes them the ones that stayed: at 5000 a piece, six cost 30,000 while the half box is still
  // 26,500.
  const save = (pieceCents: number) => {
    const sold = { allow_selling: true, allow_buying: true, pos_enabled: true };
    const piece = { ...sold, uom_id: pieceId, conversion_factor: 1, sell_price_cents: pieceCents };
    const half = { ...sold, uom_id: halfId, conversion_factor: 6, sell_price_cents: 26_500 };
    const box = { ...sold, uom_id: boxId, conversion_factor: 12, sell_price_cents: 52_000 };
    return saveProductUomStack(id, [piece, half, box], pieceId);
  };
  await save(4500);
  // The watch has to start between the two saves, as it compares the prices before the second save
  // with those after it; sinceSave ends it.
  const sinceSave = await watchKeptPrices({ kind: 'store', storeId, merchantId }, id);
  await save(5000);
  await sinceSave();

  renderOnDevice(
    <ActionSheetProvider>
      <ProductUnitsRoute />
    </ActionSheetProvider>,
  );
  // Removed there, it can only be changed in a form that is opened anew.
  await press(/^Half box,/);
  await press('Remove Half box');
  await press('Change Half box');
  // Leaving drops the unsaved removal, so the half box is still among the three prices expected at
  // the end.
  await press('Leave');
  await type('Sell price of one Half box', '295');
  await press('Change Box');
  const box = await screen.findByLabelText('Sell price of one Box');
  // Moving on to the box puts the cursor in its price field, while the 295 typed just before must
  // not be lost.
  expect(document.activeElement).toBe(box);
  await type('Sell price of one Box', '580');
  // Its card stands open already.
  await press('Change Half box');
  await waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText('Sell price of one Half box')));
  await press('Save units');
  await press('Change price');
  // Saving goes on after the click, so the stored prices are read again until they match: 295 and
  // 580 as cents, with the piece left at 5000.
  await waitFor(async () => {
    const prices = (await getProductUomStack(id)).map(({ sell_price_cents }) => sell_price_cents);
    expect(prices).toEqual([5000, 29_500, 58_000]);
  });
});
