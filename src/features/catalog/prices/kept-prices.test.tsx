// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { resolvePosUnitPriceCents } from '@/lib/pricing/unit-price';
import { setOutletBasePrice } from '@/services/catalog/outlet-price';
import { loadRegisterCatalog } from '@/services/catalog/product-service/reads';
import { saveProductPriceTiers } from '@/services/catalog/units/price-tiers';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../../server/testing';
import { catalogPrices } from './editors';
import { PriceSessionPages } from './PriceSessionPages';
import { PriceSession } from './price-session';

vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { push() {} } },
}));

const server = withOpenTill();
const { storeId, merchantId, pieceId, products } = TINY;
const [cocoa, sugar] = products;

it('names at its end all that the till goes on selling at an old price', async () => {
  await setOutletBasePrice({ storeId, productId: cocoa.id, priceCents: 4600 });
  const fromTen = { uomId: pieceId, minQuantity: 10, maxQuantity: null, unitPriceCents: 1700 };
  await saveProductPriceTiers(sugar.id, [{ ...fromTen, channel: 'both' }]);
  await runSyncCycle('manual');
  const session = new PriceSession(catalogPrices(merchantId));
  session.pick(products.map(({ id }) => id));
  await session.load('all');
  session.setOp({ kind: 'percent', direction: 'increase', percent: 10 });
  session.review();
  renderOnDevice(
    <PriceSessionPages session={session} title="Update prices" merchantId={merchantId} onLeave={() => {}} />,
  );
  fireEvent.click(await screen.findByRole('button', { name: 'Save 3 changes' }));
  await screen.findByText('Complete');
  await runSyncCycle('manual');
  const unsaid = (await loadRegisterCatalog(storeId)).filter((product) => {
    const { default_sell_option: sellOption, price_tiers: priceTiers } = product;
    const { unitPriceCents } = resolvePosUnitPriceCents({ product, sellOption, priceTiers, quantity: 10 });
    const isNew = unitPriceCents === server().store.get('products', product.id)?.price_cents;
    return !isNew && !document.body.textContent.includes(product.name);
  });
  expect(unsaid.map(({ name }) => name)).toEqual([]);
});
