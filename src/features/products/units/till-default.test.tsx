// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { loadRegisterCatalog } from '@/services/catalog/product-service/reads';
import { saveProductUomStack } from '@/services/catalog/units/unit-stacks';
import { withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { ProductUnitsRoute } from './ProductUnitsRoute';

const { storeId, pieceId, boxId, products } = TINY;
const { id } = products[0];
// This call is moved above the constants when the test runs. The product id is therefore read
// inside a function, which runs only once the screen asks for it.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/' },
  ...{ useLocalSearchParams: () => ({ id, unit: TINY.boxId }) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { push() {}, setParams() {} } },
}));
// Prepares the open till before the test reads the register's catalog.
withOpenTill();

it('a scan of its barcode can sell the whole box', async () => {
  const sold = { allow_selling: true, allow_buying: true, pos_enabled: true };
  // Neither unit is saved with a till default, so the register has to choose one by itself at
  // first.
  const piece = { ...sold, uom_id: pieceId, conversion_factor: 1, sell_price_cents: 4500 };
  const box = { ...sold, uom_id: boxId, conversion_factor: 12, sell_price_cents: 52_000 };
  await saveProductUomStack(id, [piece, box], pieceId);
  // Loads the register's catalog anew each time, so it shows what the till would sell after a save
  // and not what the screen holds.
  const scanned = async () => {
    const product = (await loadRegisterCatalog(storeId)).find((one) => one.id === id);
    return product?.default_sell_option?.uom_id;
  };
  // Without this the last check would prove little: the piece has to be the choice before the
  // switch is pressed.
  expect(await scanned()).toBe(pieceId);
  renderOnDevice(<ProductUnitsRoute />);
  fireEvent.click(await screen.findByRole('button', { name: /^Where it sells/ }));
  // The route names the box as its unit, so this is the box's switch.
  fireEvent.click(screen.getByRole('switch', { name: 'Till default' }));
  fireEvent.click(screen.getByRole('button', { name: 'Save units' }));
  // The click doesn't wait for the save, so the catalog is asked again until the box turns up.
  await waitFor(async () => expect(await scanned()).toBe(boxId));
});
