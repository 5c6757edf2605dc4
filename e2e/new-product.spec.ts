/*
 * Makes and edits products through the forms and then looks into the server's store, at the till
 * or at a second outlet to see what came of it. Tests that begin with an open till use one page,
 * and those that need an owner without an outlet sign in by themselves on a bare one. What is
 * saved may reach the server later, so its records are polled for. Several tests leave a form
 * halfway, to see that typed values stay or go as the person chose.
 */
import type { Page } from '@playwright/test';
import { balanceAt } from '../server/books/stock/stock';
import { openSecondOutlet, TINY } from '../server/testing';
import { DESKTOP, expect, goTo, openAddress, stepsAreDone, test } from './fixtures';
import { button, scan } from './selling';
import { enterOutlet, signIn } from './sign-in';

const NAME = 'Ginger beer 330 ml';

test.use({
  shop: { person: TINY.owner, outlet: 'Tiny Shop' },
  actionTimeout: 20_000,
  viewport: DESKTOP,
  serviceWorkers: 'allow',
});

const field = (page: Page, label: string) => page.getByLabel(label, { exact: true });

/** One piece at 5.00, and two crates at their bulk price of 100.00. */
async function ringUp(page: Page): Promise<void> {
  // The first crate costs 108.00, so 5.00 + 108.00 = 113.00. With the second one the bulk price
  // holds for both: 5.00 + 2 × 100.00 = 205.00.
  for (const [unit, total] of [
    ['Piece', '5.00'],
    ['Crate', '113.00'],
    ['Crate', '205.00'],
  ] as const) {
    await button(page, `Add ${NAME}`).click();
    await button(page.getByRole('dialog'), new RegExp(`^Add ${unit}`)).click();
    // Waiting for the total here keeps the next round from clicking before the goods are in the
    // cart.
    await expect(page.getByTestId('cart-total')).toContainText(`₵${total}`);
  }
}

test('a product made offline with a crate, a tier, a photo and stock sells here and, after a sync, next door', async ({
  till,
  server,
  browser,
}) => {
  test.slow();
  // The worker must control the page before the network goes: from then on it has to serve what
  // the page loads. The null is the function's unused argument, since the options come third.
  await till.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 60_000 });
  await goTo(till, `${server.url}/product/create`, TINY.owner);
  await button(till, 'Skip to About').click();
  await field(till, 'Product name').fill(NAME);
  // Everything from here to the sale at this till happens without a network, the way to the
  // store's page included.
  await till.context().setOffline(true);

  await button(till, 'Add photo').click();
  // The wait begins before the click and is awaited after it, else the event could be gone by the
  // time anybody listens.
  const chooser = till.waitForEvent('filechooser');
  await button(till, 'Choose from Device').click();
  await (await chooser).setFiles('docs/register.png');
  await expect(button(till, 'Change photo')).toBeVisible();
  await button(till, 'Next: Price').click();

  await button(till, 'Piece').click();
  await field(till, 'Sell price (GH₵)').fill('5');
  // The second click of an impatient hand must not skip the step that comes next.
  await button(till, 'Next: Ways to sell').dblclick();

  await button(till, 'I sell this in different ways').click();
  await button(till, 'Add Crate').click();
  await field(till, 'Pieces in one Crate').fill('24');
  await field(till, 'Sell price of one Crate').fill('108');
  // The button's name carries its present setting, so this also shows that no bulk price was set
  // before.
  await button(till, 'Bulk prices, None').click();
  await till.getByRole('switch', { name: 'Cheaper in bulk' }).click();
  await field(till, 'Crate tier 1 price').fill('100');
  await button(till, 'Continue').click();

  await field(till, 'Crates of 24').fill('3');
  await field(till, 'Pieces').fill('5');
  // Three crates of 24 and 5 loose pieces are 72 + 5 = 77.
  await expect(till.getByText('Total: 77 Pieces')).toBeVisible();
  // Two clicks may save one product at most, which the count after the sync confirms.
  await button(till, 'Save and finish').dblclick();
  await expect(till).not.toHaveURL(/product\/create/);

  await goTo(till, `${server.url}/store`, TINY.owner);
  await ringUp(till);

  await till.context().setOffline(false);
  // These are functions because the product reaches the server with the sync. Until then there is
  // no id, and the text "undefined" stands in its place.
  const made = () => server.store.all('products').filter(({ name }) => name === NAME);
  const id = () => String(made()[0]?.id);
  const photos = () => server.store.all('product_images').filter(({ product_id }) => product_id === id());
  // The stock is kept in pieces, so the server's balance is the same 77 that the form showed.
  await expect.poll(() => balanceAt(server.store, TINY.storeId, id(), TINY.floorId), { timeout: 30_000 }).toBe(77);
  await expect.poll(() => photos().length, { timeout: 30_000 }).toBe(1);
  expect(made()).toHaveLength(1);

  // A new context shares no storage with the first, so what the neighbour shows has come by way of
  // the server.
  const nextDoor = await (await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block' })).newPage();
  await nextDoor.goto(server.url);
  await enterOutlet(nextDoor, TINY.cashier);
  await expect(nextDoor.getByLabel('Stock for 3 crates 5 pcs')).toBeVisible();
  // The picture may be shown from its uploaded address or from a copy that the browser holds, and
  // either will do, but there must be exactly one.
  await expect(nextDoor.locator('img[src*="/media/uploads/"], img[src^="blob:"]')).toHaveCount(1);
  await ringUp(nextDoor);
  expect(photos()).toHaveLength(1);
  await nextDoor.context().close();
});

test('an owner with no outlet open scans a new product for the second one, and no Back drops it', async ({
  page,
  server,
}) => {
  test.slow();
  // The second outlet's own values are spread last, so that its id wins over the one copied from
  // the first outlet.
  const kiosk = openSecondOutlet(server.store);
  // It is set up as the first.
  server.store.change({}, (write) => write.put('stores', { ...server.store.get('stores', TINY.storeId), ...kiosk }));
  const code = '6001234567890';
  await page.goto(server.url);
  await signIn(page, TINY.owner);
  await page.getByRole('link', { name: 'Create product' }).click();
  await button(page, /^Tiny Kiosk/).click();
  await button(page, 'Skip to About').click();
  // The empty name has the focus.
  await expect(field(page, 'Product name')).toBeFocused();
  // Each box names its own batch.
  const boxOf = (batch: string) => `(01)0${code}(17)291231(10)${batch}`;
  // The 13 digits get a leading 0 to fill the 14 places after (01). After (17) comes the expiry
  // date, 31 December 2029, and after (10) the batch. The barcode field is later expected to hold
  // the 13 digits alone.
  await scan(page, boxOf('B12'));
  await field(page, 'Product name').fill(NAME);
  await button(page, 'Next: Price').click();
  await field(page, 'Sell price (GH₵)').fill('5');

  const heading = (name: string) => page.getByRole('heading', { name });
  // From the price step, Back goes through the form step by step. Each heading is awaited first,
  // so that two quick steps back don't run into one another.
  for (const step of ['About this product', 'Capture · optional']) {
    await page.goBack();
    await expect(heading(step)).toBeVisible();
    await stepsAreDone(page);
  }
  // There is no earlier step left, so this Back would leave the form and has to ask.
  await page.goBack();
  await button(page, 'Stay').click();
  await button(page, 'Skip to About').click();
  await expect(field(page, 'Product name')).toHaveValue(NAME);
  await expect(field(page, 'Barcode')).toHaveValue(code);
  await button(page, 'Next: Price').click();
  await button(page, 'Next: Ways to sell').click();
  await button(page, 'I only sell one size').click();
  await field(page, 'Units').fill('12');
  await button(page, 'Save and finish').click();

  const made = () => server.store.all('products').find(({ barcode }) => barcode === code);
  const lies = () => server.store.having('inventory_balances', 'product_id', made()?.id);
  // The array has one element, so a second balance, such as one at the first outlet, would fail
  // this as well.
  await expect.poll(lies, { timeout: 30_000 }).toMatchObject([{ store_id: kiosk.id, quantity_base: 12 }]);
  await goTo(page, `${server.url}/store`, TINY.owner);
  await expect(button(page, `Add ${NAME}`)).toBeVisible();
  // The box has another batch but the same product code, so it must find the product that was made
  // from the first box.
  await scan(page, boxOf('C7'));
  await expect(page.getByTestId('cart-total')).toContainText('₵5.00');
});

test('a personal store’s 21st product stays typed while its owner adds a photo ID', async ({ page, server }) => {
  test.slow();
  const { store } = server;
  // Twenty products are written straight into the store, as typing them would take long. Each copy
  // gets its own id, name and sku, and no barcode, so that they don't all share the first
  // product's.
  store.change({}, (write) => {
    write.put('users', { id: TINY.owner.id, account_kind: 'personal' });
    for (let number = 1; number <= 20; number++) {
      const product = { ...store.get('products', TINY.products[0].id), id: `own-${number}`, name: `Own ${number}` };
      write.put('products', { ...product, sku: `own-${number}`, barcode: null });
      write.put('store_products', { store_id: TINY.storeId, product_id: product.id, is_active: true });
    }
  });
  await page.goto(server.url);
  await enterOutlet(page, TINY.owner, 'Tiny Shop');
  await openAddress(page, '/product/create');
  await button(page, 'Skip to About').click();
  await field(page, 'Product name').fill(NAME);
  await button(page, 'Next: Price').click();
  await field(page, 'Sell price (GH₵)').fill('5');
  await button(page, 'Next: Ways to sell').click();
  // The request for a photo ID comes where the next step was expected, with the new product still
  // unsaved.
  await button(page, 'Add photo ID').click();
  const chooser = page.waitForEvent('filechooser');
  await button(page, 'Upload photo ID').click();
  await (await chooser).setFiles('docs/register.png');
  await expect(page.getByText('Your photo ID is on file')).toBeVisible();
  // Back returns to the price step, and the 5 typed there has to be waiting.
  await page.goBack();
  await expect(field(page, 'Sell price (GH₵)')).toHaveValue('5');
  await button(page, 'Next: Ways to sell').click();
  await expect(button(page, 'I only sell one size')).toBeVisible();
});

// A till is open here, yet the way out must follow where the form was opened from, not the till.
test('the form that the Control Centre’s menu opens ends at the catalog, though a till is open', async ({ till }) => {
  await till.getByRole('link', { name: 'Control Centre' }).click();
  await till.getByRole('link', { name: 'Create product' }).click();
  await button(till, 'Back to catalog').click();
  await expect(till).toHaveURL(/\/merchant\/catalogs\//);
});

test('the photos of a product that was dropped don’t go to the next one', async ({ till, server }) => {
  await goTo(till, `${server.url}/product/create`, TINY.owner);
  const chooser = till.waitForEvent('filechooser');
  await button(till, 'Choose photos').click();
  await (await chooser).setFiles('docs/register.png');
  await expect(till.getByRole('img', { name: 'Captured photo 1' })).toBeVisible();
  await button(till, 'Continue to About').click();
  await button(till, 'Back to catalog').click();
  await button(till, 'Drop changes').click();
  await expect(till).not.toHaveURL(/product\/create/);
  await goTo(till, `${server.url}/product/create`, TINY.owner);
  // With a photo taken the button read "Continue to About". That it offers to skip again shows
  // that the new form holds none.
  await expect(button(till, 'Skip to About')).toBeVisible();
});

test('leaving edited units asks first, and staying keeps them for the save', async ({ till, server }) => {
  const [cocoa] = TINY.products;
  await goTo(till, `${server.url}/product/${cocoa.id}/units`, TINY.owner);
  await field(till, 'Sell price of one Piece').fill('1,250');
  await button(till, 'Go back').click();
  await button(till, 'Stay').click();
  // The browser's own question is awaited from before the reload. The reload itself is not
  // awaited, because it hangs on the answer, and dismissing the question keeps the page.
  const asked = till.waitForEvent('dialog');
  void till.evaluate(() => location.reload());
  await (await asked).dismiss();
  // A second tab in the same context shares the sign-in, so signing out there would also hit the
  // units typed in the first.
  const other = await till.context().newPage();
  await goTo(other, `${server.url}/merchant/outlets`, TINY.owner);
  await field(other, 'Outlet Display Name').fill('Depot');
  await other.getByRole('link', { name: 'Sign out' }).click();
  await button(other.getByRole('alertdialog', { name: 'Sign Out' }), 'Sign Out').click();
  // Before what was typed here is dropped.
  const question = other.getByRole('alertdialog', { name: 'Leave without saving?' });
  await expect(question).toContainText('another browser tab');
  await button(question, 'Stay').click();
  await other.close();
  await button(till, 'Save units').click();
  await expect(till.getByText('This changes the price at every outlet')).toBeVisible();
  await button(till, 'Change price').click();
  await expect(till.getByText('Unit settings saved successfully.')).toBeVisible();
  await button(till, 'OK').click();
  await expect(till).not.toHaveURL(/\/units/);
  await expect(button(till, 'Save units')).toBeHidden();
  // The comma separates thousands: 1,250 is 1250.00, kept as 125,000 hundredths. That it arrives
  // shows that the edit outlasted all three attempts to leave.
  await expect.poll(() => server.store.get('products', cocoa.id)?.price_cents, { timeout: 20_000 }).toBe(125_000);
});

test.describe('a cashier', () => {
  test.use({ shop: { person: TINY.cashier } });

  test('gets neither screen by its address', async ({ till, server }) => {
    // Both addresses are opened directly, without a link or button that a cashier might not be
    // shown.
    for (const path of ['create', `${TINY.products[0].id}/units`]) {
      await goTo(till, `${server.url}/product/${path}`, TINY.cashier);
      await expect(till.getByText(/^Ask a manager to/)).toBeVisible();
    }
  });
});

test('a product for the shop in Abidjan is priced in francs while one in Accra is open', async ({ till, server }) => {
  const { id } = openSecondOutlet(server.store);
  server.store.change({}, (write) => {
    write.put('catalogs', { id: 'abidjan', merchant_id: TINY.merchantId, name: 'Abidjan', is_active: true });
    write.put('stores', { id, catalog_id: 'abidjan', currency_code: 'XOF' });
  });
  // The address names the catalog, so the form should take its currency from there and not from
  // the open outlet.
  const address = new URLSearchParams({ mode: 'master', merchantId: TINY.merchantId, catalogId: 'abidjan' });
  await goTo(till, `${server.url}/product/create?${address}`, TINY.owner);
  await button(till, 'Skip to About').click();
  await field(till, 'Product name').fill('Savon');
  await button(till, 'Next: Price').click();
  await field(till, 'Sell price (CFA)').fill('54.500');
  await button(till, 'Next: Ways to sell').click();
  // In this currency the dot separates thousands: 54.500 is 54,500 francs, kept as 5,450,000
  // hundredths. Read as a decimal point it would give 5,450.
  await expect.poll(() => server.store.having('products', 'name', 'Savon')).toMatchObject([{ price_cents: 5_450_000 }]);
});

test('a product that is added in a catalog is in that one, also where no outlet is open', async ({ page, server }) => {
  const kiosk = openSecondOutlet(server.store);
  server.store.change({}, (write) => {
    write.put('stores', { ...server.store.get('stores', TINY.storeId), ...kiosk });
    write.put('catalogs', { id: 'bazaar', merchant_id: TINY.merchantId, name: 'Bazaar range', is_active: true });
  });
  await page.goto(server.url);
  await signIn(page, TINY.owner);
  // The test waits for the Control Centre, so that signing in has finished before another address
  // is opened.
  await page.waitForURL(/\/merchant/);
  await openAddress(page, '/merchant/catalogs/bazaar');
  await button(page, 'Add product').click();
  await button(page, /^Tiny Kiosk/).click();
  await button(page, 'Skip to About').click();
  await field(page, 'Product name').fill('Bazaar soap');
  await button(page, 'Next: Price').click();
  await field(page, 'Sell price (GH₵)').fill('5');
  await button(page, 'Next: Ways to sell').click();
  // The product is on the server before the last step is done, so its catalog can be checked here
  // already.
  await expect
    .poll(() => server.store.having('products', 'name', 'Bazaar soap'))
    .toMatchObject([{ catalog_id: 'bazaar' }]);
  await button(page, /^I only sell one size/).click();
  // Being in the catalog doesn't put the product on sale, so the form ends by offering the choice
  // of outlets.
  await expect(page.getByText('No outlet sells it yet.')).toBeVisible();
  await button(page, 'Choose outlets').click();
  await expect(page.getByText('Bazaar soap').last()).toBeVisible();
});
