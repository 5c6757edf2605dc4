// @vitest-environment jsdom
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { ActionSheetProvider } from '@/components/overlays/ActionSheet';
import { renderOnDevice, untilRead } from '@/components/testing';
import { resolvePosUnitPriceCents } from '@/lib/pricing/unit-price';
import { setOutletBasePrice } from '@/services/catalog/outlet-price';
import { loadRegisterCatalog } from '@/services/catalog/product-service/reads';
import { saveProductPriceTiers } from '@/services/catalog/units/price-tiers';
import { withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { TINY } from '../../../../server/testing';
import { bookPrices, catalogPrices } from './editors';
import { PriceSessionPages } from './PriceSessionPages';
import { PriceSession } from './price-session';

// Vitest lifts this call above the imports, so the factory may not use variables of this file. The
// stubs let the pages be drawn without a navigator around them.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { push() {} } },
}));

/**
 * Gives a function, not the server itself: the tests call server() each time they read or write
 * its store.
 */
const server = withOpenTill();
const { storeId, merchantId, catalogId, pieceId, products } = TINY;
const [cocoa, sugar, soap] = products;

/**
 * Raises all three products through the real pages and comes back once the save is complete. The
 * button's name demands three changes, so a test that leaves one of the prices as it was would
 * wait in vain. The till isn't synced here; a test that reads its prices has to do that
 * afterwards.
 */
async function raiseAllByTenPercent() {
  const session = new PriceSession(catalogPrices(merchantId));
  // The order matters: the load works on the picks, and the review shows what the rule makes of
  // the loaded rows.
  session.pick(products.map(({ id }) => id));
  await session.load('all');
  session.setOp({ kind: 'percent', direction: 'increase', percent: 10 });
  session.review();
  renderOnDevice(
    <ActionSheetProvider>
      <PriceSessionPages session={session} title="Update prices" merchantId={merchantId} onLeave={() => {}} />
    </ActionSheetProvider>,
  );
  fireEvent.click(await screen.findByRole('button', { name: 'Save 3 changes' }));
  await screen.findByText('Complete');
}

it('“Reset all” takes back a price in whose cell a phone has left the focus', async () => {
  const session = new PriceSession(catalogPrices(merchantId));
  session.pick([cocoa.id]);
  await session.load('all');
  session.setOp({ kind: 'percent', direction: 'increase', percent: 10 });
  session.review();
  renderOnDevice(
    <PriceSessionPages session={session} title="Update prices" merchantId={merchantId} onLeave={() => {}} />,
  );
  const cell = await screen.findByLabelText<HTMLInputElement>(/^New price for/);
  // The price that the rule has given, kept before anything is typed, as this is what the reset
  // has to bring back.
  const byRule = cell.value;
  // Focus without a later blur, as on a phone where a button is pressed while the cell still has
  // it. The typed 7 is then still the focused text, which a reset of the prices alone would leave
  // in the cell.
  fireEvent.focus(cell);
  fireEvent.change(cell, { target: { value: '7' } });
  fireEvent.click(screen.getByRole('button', { name: 'Reset all' }));
  expect(cell.value).toBe(byRule);
});

it('picks all that its search shows, and no more than was meant', async () => {
  // Both names contain “oil” and the figures “25”, the second one inside “125”. A search that took
  // the words anywhere would find two, so the 1 on the button shows that it doesn't.
  server().store.change({}, (write) => {
    for (const name of ['Sunhill oil 25 l', 'Sardines in oil 125 g'])
      write.put('products', { id: name, merchant_id: merchantId, catalog_id: catalogId, name, is_active: true });
  });
  const session = new PriceSession(catalogPrices(merchantId));
  renderOnDevice(
    <PriceSessionPages session={session} title="Update prices" merchantId={merchantId} onLeave={() => {}} />,
  );
  fireEvent.change(await screen.findByPlaceholderText(/^Search product name/), { target: { value: 'oil 25' } });
  // Waiting for the number also waits for the search: before it has run, the button carries
  // another total.
  const pickAll = await screen.findByRole('button', { name: 'Pick all 1' });
  // A press in the very moment in which the name changes is still one of the former button.
  await untilRead();
  fireEvent.click(pickAll);
  await waitFor(() => expect(session.state.getState().picked).toEqual(['Sunhill oil 25 l']));
});

it('names at its end all that the till goes on selling at an old price', async () => {
  await setOutletBasePrice({ storeId, productId: cocoa.id, priceCents: 4600 });
  // A price from ten pieces upward. Together with the outlet's own price for cocoa it makes two
  // different reasons why the till may not follow the catalog.
  const fromTen = { uomId: pieceId, minQuantity: 10, maxQuantity: null, unitPriceCents: 1700 };
  await saveProductPriceTiers(sugar.id, [{ ...fromTen, channel: 'both' }]);
  // Brings both exceptions to the till before the catalog's prices are raised; the second cycle
  // below then brings the new prices.
  await runSyncCycle('manual');
  await raiseAllByTenPercent();
  // To look at a price doesn't change it.
  fireEvent.click(screen.getByRole('button', { name: 'Change Piece' }));
  await runSyncCycle('manual');
  // Collects the products that the till sells at something other than the server's new price and
  // that the page doesn't name. It checks what the till would really charge, so a further reason
  // for an old price would be caught too.
  const unsaid = (await loadRegisterCatalog(storeId)).filter((product) => {
    const { default_sell_option: sellOption, price_tiers: priceTiers } = product;
    // Ten pieces, because sugar's tier starts there; with fewer, its old price wouldn't come to
    // light.
    const { unitPriceCents } = resolvePosUnitPriceCents({ product, sellOption, priceTiers, quantity: 10 });
    const isNew = unitPriceCents === server().store.get('products', product.id)?.price_cents;
    return !isNew && !document.body.textContent.includes(product.name);
  });
  // Compared by name, so that a failure says at once which product was passed over.
  expect(unsaid.map(({ name }) => name)).toEqual([]);
});

it('lowers no outlet’s price before somebody has read from which to which', async () => {
  // After the rise, sugar and soap are dearer in the outlet than in the catalog and can be
  // lowered. Cocoa at 46.00 is below its new 49.50, so it isn't among the 2 and has to stay.
  for (const [{ id }, priceCents] of [
    [cocoa, 4600],
    [sugar, 3000],
    [soap, 3100],
  ] as const)
    await setOutletBasePrice({ storeId, productId: id, priceCents });
  await runSyncCycle('manual');
  await raiseAllByTenPercent();
  // The first press merely asks. The outlet's prices change after the second one, and the text
  // awaited between them has to show both old prices with their arrows.
  fireEvent.click(screen.getByRole('button', { name: 'Lower 2 to the catalog price' }));
  await screen.findByText(/30\.00 → .*31\.00 → /);
  fireEvent.click(screen.getByRole('button', { name: 'Lower' }));
  // Three outlet prices kept their own before; one line left means that two were lowered and cocoa
  // was not.
  await waitFor(() => expect(screen.getAllByText(/stays at/)).toHaveLength(1));
  screen.getByText(/stays at .*46\.00 \(.*49\.50 in the catalog\)/);
});

it('names the price books in use whose partners go on paying the old price', async () => {
  server().store.change({}, (write) => {
    // The two books differ in is_active alone and hold the same price for cocoa, so nothing else
    // can explain why just one of them is named.
    for (const [id, is_active] of [
      ['Retailers', true],
      ['Old friends', false],
    ] as const) {
      write.put('price_books', { id, name: id, merchant_id: merchantId, catalog_id: null, is_active });
      const unit = { price_book_id: id, product_id: cocoa.id, uom_id: pieceId };
      write.put('price_book_sell_options', { id: `${id}-cocoa`, ...unit, sell_price_cents: 4000 });
    }
  });
  await raiseAllByTenPercent();
  // getByText throws if nothing matches, so this line is the check. A string has to match the
  // whole text, so “Old friends” in the list would fail it.
  screen.getByText('Price books keep their prices: Retailers.');
});

// With no price in the book, all three units fall back on the public price and no “To look at” is
// expected. With one price, the two others stand out and are counted.
it.each([
  { book: 'a new price book', priced: [], toLookAt: undefined },
  { book: 'one with a price', priced: [cocoa], toLookAt: 'To look at (2)' },
])('names what to look at before $book is saved', async ({ priced, toLookAt }) => {
  server().store.change({}, (write) => {
    write.put('price_books', { id: 'hotels', name: 'Hotels', merchant_id: merchantId, catalog_id: catalogId });
    for (const { id } of priced) {
      const unit = { price_book_id: 'hotels', product_id: id, uom_id: pieceId };
      write.put('price_book_sell_options', { id, ...unit, sell_price_cents: 4000 });
    }
  });
  // The book's record isn't needed here, so its callback does nothing.
  const session = new PriceSession(bookPrices({ merchantId, storeId, bookId: 'hotels' }, () => {}));
  session.pick(products.map(({ id }) => id));
  await session.load('all');
  // A rule of zero percent leaves the amounts as they are, so the notes come from where the prices
  // start and not from a rise.
  session.setOp({ kind: 'percent', direction: 'increase', percent: 0 });
  session.review();
  renderOnDevice(<PriceSessionPages session={session} title="Hotels" merchantId={merchantId} onLeave={() => {}} />);
  // One badge for each unit without a price in the book: 3 for the new book, 2 for the other.
  expect(await screen.findAllByText('From the public price')).toHaveLength(3 - priced.length);
  // queryByText gives null where getByText would throw, so a missing text becomes undefined and
  // can be compared with the first case.
  expect(screen.queryByText(/^To look at/)?.textContent).toBe(toLookAt);
});
