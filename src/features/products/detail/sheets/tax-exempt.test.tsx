// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { productService } from '@/services/catalog/product-service';
import { withOpenTill } from '@/services/sales/testing';
import { startCatalogPricing } from '@/services/sales/till/catalog-pricing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useCartStore } from '@/stores/cart';
import { TINY } from '../../../../../server/testing';
import { ProductDetailScreen } from '../ProductDetailScreen';

// The screen is rendered without a router around it, so the hooks it reads get fixed answers and
// navigation does nothing. The focus hooks say true, as for a screen in front.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { push() {}, setParams() {} } },
}));

const server = withOpenTill();
const { storeId, merchantId, products } = TINY;

it('takes the tax off goods that have been sold with it, also in the open cart', async () => {
  const { id } = products[0];
  // The cart is filled before the edit, with the product still as the register loads it, so the
  // change has an existing line to reach.
  const [product] = await productService.loadRegisterCatalog(storeId, [id]);
  useCartStore.getState().setStoreId(storeId);
  if (product) useCartStore.getState().addToCart({ product });
  // Starts the repricing of the open cart and hands what it returns to the test's cleanup, so it
  // does not outlive this test.
  onTestFinished(startCatalogPricing());
  renderOnDevice(<ProductDetailScreen productId={id} context={{ kind: 'store', storeId, merchantId }} />);
  fireEvent.click(await screen.findByRole('button', { name: 'Edit details' }));
  fireEvent.click(await screen.findByRole('switch', { name: /^Tax exempt/ }));
  fireEvent.click(screen.getByRole('button', { name: 'Save' }));
  // The sync runs inside the retried block, so an attempt made before the save has landed is
  // simply followed by another. Server and cart must both show the exemption in the same attempt.
  await waitFor(async () => {
    await runSyncCycle('manual');
    expect(server().store.get('products', id)?.tax_exempt).toBe(true);
    expect(useCartStore.getState().items).toMatchObject([{ product_id: id, tax_exempt: true }]);
  });
});
