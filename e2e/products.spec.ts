/*
 * Follows prices and listings between the browser and the server's store, with the demo merchant's
 * data. Some tests change a price on the screen and then read the store, others write to the store
 * and expect the page to show it. What the browser saves may reach the store later than the
 * screen, so the first test polls for it there. The outlet's own price and the price elsewhere are
 * kept apart throughout that test.
 */
import { randomUUID } from 'node:crypto';
import { listedAt, setListed } from '../server/books/catalog/listings';
import { productsAtOutlet, unitsOf } from '../server/books/catalog/products';
import { OWNER } from '../server/demo/people';
import { DESKTOP, expect, goTo, openAddress, test } from './fixtures';
import { button, scan, tapTwice } from './selling';
import { signIn } from './sign-in';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: DESKTOP });
// Triples the time limit of the tests here.
test.slow();

const KOLA = 'Kola Star 500 ml';

test('a price changed here is the price on the tab, in the overview and at the till; the other outlet keeps its own', async ({
  till,
  server,
}) => {
  await goTo(till, `${server.url}/products`, OWNER);
  await till.getByPlaceholder('Search product name, SKU, or barcode…').fill('kola star 500');
  await button(till, `Units, prices and channels of ${KOLA}`).click();
  await button(till, 'Open product').click();
  await button(till, 'Change price').click();
  await till.getByLabel('Selling Price').fill('7.77');
  await button(till, 'Save').click();
  await button(till.getByRole('dialog').last(), 'Change price').click();
  await button(till, 'OK').click();
  await till.getByRole('tab', { name: 'Prices & discounts' }).click();
  await expect(till.getByText('Outlet price (in force)')).toBeVisible();

  await till.getByRole('button', { name: /back/i }).click();
  await expect(till.getByRole('button', { name: new RegExp(`${KOLA}.*₵7\\.77`) })).toBeVisible();
  await expect(till.getByText('₵7.77', { exact: true })).toBeVisible();

  const { store } = server;
  const kola = store.all('products').filter(({ name }) => name === KOLA);
  // Asks for the price at each outlet, in the order in which the store lists them: the 7.77 typed
  // above has to arrive as 777 at the first, while the second stays at 850.
  const pricesOnServer = () => store.all('stores').map(({ id }) => productsAtOutlet(store, id, kola)[0]?.price_cents);
  await expect.poll(pricesOnServer, { timeout: 20_000 }).toEqual([777, 850]);

  await goTo(till, `${server.url}/store`, OWNER);
  await till.getByRole('searchbox').fill('kola star 500');
  await expect(till.getByText(/7\.77/).first()).toBeVisible();
});

test('an outlet that sells nothing leads to what its catalog has, and to a new product where that is empty', async ({
  till,
  server,
}) => {
  const { store } = server;
  const outlet = store.all('stores').find(({ name }) => name.startsWith('Adom Wholesale'));
  const storeId = String(outlet?.id);
  // Takes off whatever is listed at the outlet but leaves its catalog filled, so there is still
  // something to list.
  store.change({}, (write) => setListed(write, store, { storeId, isListed: false }, listedAt(store, storeId)));
  await openAddress(till, '/products');
  await expect(button(till, 'Catalog listings')).toBeVisible();
  const own = { id: randomUUID(), merchant_id: outlet?.merchant_id, name: 'Own catalogue', is_active: true };
  // One change makes a catalog without products and gives it to the outlet. The page is not opened
  // again, so it has to take this up by itself.
  store.change({}, (write) => {
    write.put('catalogs', own);
    write.put('stores', { id: storeId, catalog_id: own.id });
  });
  await expect(button(till, 'Add a product')).toBeVisible();
});

test('each scanned code is searched for by itself', async ({ till, server }) => {
  const codes = server.store.all('products').flatMap(({ barcode }) => (barcode ? [String(barcode)] : []));
  await goTo(till, `${server.url}/products`, OWNER);
  const search = till.getByRole('searchbox');
  await search.click();
  // The field must hold the latest code alone. If a scan were added to the text before it, the
  // second round would find two codes in a row.
  for (const code of codes.slice(0, 3)) {
    await scan(till, code);
    await expect(search).toHaveValue(code);
  }
});

// Uses the plain page and signs in by hand, as the till of the other tests comes with an outlet
// that is open.
test('where no outlet is open, the Control Centre shows a pack at its new price when it is looked at again', async ({
  page,
  server,
}) => {
  await page.goto(server.url);
  await signIn(page, OWNER);
  await page.getByRole('link', { name: 'Products', exact: true }).click();
  await page.getByRole('searchbox').fill(KOLA);
  const toggle = page.getByRole('button', { name: `units, prices and channels for ${KOLA}` });
  await toggle.click();
  const [kola] = server.store.all('products').filter(({ name }) => name === KOLA);
  // A factor above 1 means that the unit holds several of the base unit, so this finds a pack and
  // not the single piece.
  const pack = unitsOf(server.store, kola?.id).find((unit) => Number(unit.conversion_factor) > 1);
  // Turns cents into the text on the page: 77777 becomes ₵777.77.
  const shows = (cents: unknown) => expect(page.getByText(`₵${(Number(cents) / 100).toFixed(2)}`)).toBeVisible();
  await shows(pack?.sell_price_cents);
  server.store.change({}, (write) => write.put('product_uom_stacks', { id: pack?.id, sell_price_cents: 77_777 }));
  // The row is open since the first press. This one closes it and the next opens it again, which
  // is the second look at the price.
  await toggle.click();
  await toggle.click();
  await shows(77_777);
});

test('no price changes before it was seen, however quickly “Preview” is tapped', async ({ till, server }) => {
  const { store } = server;
  const [kola] = store.all('products').filter(({ name }) => name === KOLA);
  const before = kola?.price_cents;
  await openAddress(till, '/merchant/price-update');
  await till.getByRole('searchbox').fill(KOLA);
  await till.getByRole('checkbox', { name: new RegExp(`^${KOLA}`) }).click();
  await button(till, 'All by one rule').click();
  await till.getByRole('textbox', { name: 'Percentage' }).fill('100');
  // The second half lands where the next page saves.
  await tapTwice(button(till, 'Preview'));
  const save = button(till, /^Save \d+ changes$/);
  await expect(save).toBeEnabled();
  // Read when the next page has come and both taps have been made: the price in the store must
  // still be the old one. Only the click below saves.
  expect(store.get('products', String(kola?.id))?.price_cents).toBe(before);
  await save.click();
  await expect(till.getByText('Price updates saved')).toBeVisible();
});
