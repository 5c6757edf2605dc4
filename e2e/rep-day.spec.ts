/*
 * Drives the app as a sales rep on a phone-sized screen and checks the outcome in the test
 * server's store and in a manager's report. The long test works through two shops offline and
 * compares stock, sales and credit once the network is back, so it has to take its server readings
 * before it sells. Two others step in on the server side midway: one loads stock during a count,
 * one makes uploads slow or refused. Screen steps go through till and facts come from
 * server.store; sync runs between the two, so checks that depend on it poll.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { postCredit } from '../server/books/money/credit';
import { moveStock } from '../server/books/stock/stock';
import type { Row } from '../server/data/rows';
import { MANAGER, SALES_REP } from '../server/demo/people';
import { signIn } from '../server/test-client';
import { expect, PHONE, stepsAreDone, test } from './fixtures';
import { addToCart, button, payBy, paymentSheet, placeOf, receipt, showCart } from './selling';
import { unlock } from './sign-in';

// Service workers have to be allowed here because the long test reloads the page while offline.
test.use({
  viewport: PHONE,
  shop: { merchant: 'demo', person: SALES_REP },
  serviceWorkers: 'allow',
  geolocation: { latitude: 5.5475, longitude: -0.2086 },
  permissions: ['geolocation'],
});

/** The van holds plenty of them, and one costs 10.00. */
const AIRTIME = { name: 'Airtime card GHS 10' };

const openCustomers = (page: Page) => page.getByRole('tab', { name: /^Customers/ }).click();
/**
 * Climbs from the label to its parent, so that one assertion can look for the amount that stands
 * beside the label.
 */
const figure = (page: Page, label: string) => page.getByText(label, { exact: true }).locator('..');

/**
 * Takes the way of selling as a pattern, since the same steps serve the van sale and the order.
 * The quantity is typed into the pad, which opens from the piece count next to the plus button,
 * and replaces the 0 there.
 */
async function fillCart(page: Page, way: RegExp, cards: number) {
  await button(page, way).click();
  await addToCart(page, AIRTIME);
  await button(button(page, 'Add Piece').locator('..'), 'Piece: 0 in cart').click();
  await page.getByLabel('Quantity 0').fill(String(cards));
  await button(page, 'Update').click();
  await showCart(page);
}

/**
 * Works from an open receipt and ends on the visit page, where the next step of the same visit can
 * start.
 */
async function backToVisit(page: Page) {
  await button(receipt(page), /Next customer/).click();
  await expect(page.getByText('Still at this visit?')).toBeVisible();
  await button(page, 'Continue').click();
}

test('a sales rep sells from the van, books, collects and ends the visit without a network', async ({
  till,
  server,
  context,
}) => {
  // A whole day, with a start in between.
  test.slow();
  const { store } = server;
  const rep = store.all('users').find(({ phone }) => phone === SALES_REP.phone);
  const owed = (row: Row) => Number(row.credit_balance_cents);
  // Sorted by debt, lowest first, so the first shop is the one most likely to owe nothing. If even
  // that one owes something, they all do, and its debt is paid off below.
  const [shop, closedShop] = store
    .all('customers')
    .filter((row) => row.primary_owner_id === rep?.id)
    .sort((a, b) => owed(a) - owed(b));
  // The demo data may hold sales already; these ids let the end of the test pick out the new ones.
  const before = new Set(store.all('sales').map(({ id }) => id));
  // Hides the imported placeOf inside this test. This one finds the id of a stock location: the
  // rep's own van, or the default floor of the shop's store.
  const placeOf = (type: string) =>
    store
      .all('inventory_locations')
      .find(
        (row) =>
          row.store_id === shop?.store_id && (type === 'van' ? row.assigned_user_id === rep?.id : row.is_default_floor),
      )?.id;
  const card = store.all('products').find((row) => row.name === AIRTIME.name && row.store_id === shop?.store_id);
  const held = (place: string) =>
    Number(
      store.having('inventory_balances', 'location_id', placeOf(place)).find((row) => row.product_id === card?.id)
        ?.quantity_base,
    );
  // Read before anything is sold, as the base for the stock check at the end.
  const [van, floor] = [held('van'), held('floor')];
  await till.evaluate(() => navigator.serviceWorker.ready);
  // On some days of the week each of their shops owes something.
  if (shop && owed(shop) > 0) {
    // The id is made here so that the answer which brings this payment to the till can be
    // recognised by its text.
    const payment = { id: randomUUID(), store_id: shop.store_id, customer_id: shop.id, type: 'payment' };
    // Listening starts before the change is made, or a quick answer could be missed. A body that
    // can't be read counts as no match instead of failing the test.
    const isKnown = till.waitForResponse(async (answer) => {
      const text = await answer.text().catch(() => '');
      return text.includes(payment.id);
    });
    // A payment is a negative amount: a debt of 3000 cents is posted as -3000 and leaves 0.
    store.change({}, (write) => postCredit(write, store, { ...payment, amount_cents: 0 - owed(shop) }));
    // The till has to hear of the payment before the network goes, or it would work offline with
    // the old debt.
    await isKnown;
  }
  await context.setOffline(true);

  await openCustomers(till);
  await button(till, new RegExp(`^${shop?.name}`)).click();
  await button(till, 'Start day').click();
  // Six cards at 10.00 make the 60.00 that is paid in cash and later found as 6000 cents.
  await fillCart(till, /^Sell from van/, 6);
  await payBy(till, 'Cash');
  await till.getByLabel('Amount received').fill('60');
  await button(paymentSheet(till), 'Complete sale').click();
  await backToVisit(till);
  await expect(figure(till, 'Van sales')).toContainText('60.00');

  await stepsAreDone(till);
  // With the network off, the reload can only be answered from what the device holds, and the
  // visit has to be still open afterwards.
  await till.reload();
  await unlock(till, SALES_REP);
  await openCustomers(till);
  // Twenty cards make 200.00. They are booked and not handed over, so they must not show up in the
  // van sales.
  await fillCart(till, /^Take order/, 20);
  await payBy(till, 'CoD');
  await button(paymentSheet(till), 'Book order').click();
  await backToVisit(till);

  await button(till, /^Collect/).click();
  await till.getByLabel('Payment amount').fill('50');
  await button(till, 'Continue').click();
  await button(till, 'Confirm payment').click();
  await button(till, 'Done').click();
  for (const [label, amount] of [
    ['Van sales', '60.00'],
    ['Booked', '200.00'],
    ['Collected', '50.00'],
  ] as const)
    await expect(figure(till, label)).toContainText(amount);

  // The dialog that follows has a button of the same name, so the second click is limited to the
  // dialog.
  await button(till, 'End visit').last().click();
  await button(till.getByRole('dialog'), 'End visit').click();
  await expect(till).toHaveURL(/\/home$/);

  await openCustomers(till);
  await button(till, new RegExp(`^${closedShop?.name}`)).click();
  await button(till, 'End visit').last().click();
  await till.getByRole('dialog').getByText('Owner absent').click();
  await button(till.getByRole('dialog'), 'End visit').click();
  // Two visits have ended and one of them sold something: 1 of 2 is 50%.
  await expect(till.getByRole('group', { name: 'Strike rate 50%' })).toBeVisible();

  await context.setOffline(false);
  // Reads the store anew at every call, which is what lets the poll below see sales arrive.
  const sold = () => store.all('sales').filter(({ id }) => !before.has(id));
  await expect.poll(() => sold().length, { timeout: 60_000 }).toBe(2);
  // Both sales must carry this id, so it may be taken from whichever came first.
  const visitId = sold()[0]?.visit_id;
  await expect.poll(() => store.get('agent_visits', String(visitId))?.status).toBe('ended');
  // The order counts here: the van sale was made first and must also be first in the store.
  expect(sold().map((sale) => [sale.visit_id, sale.total_cents, sale.fulfillment_status])).toEqual([
    [visitId, 6000, 'not_required'],
    [visitId, 20_000, 'placed'],
  ]);
  await expect
    .poll(() => store.all('credit_transactions').filter((row) => row.visit_id === visitId && row.type === 'payment'))
    .toMatchObject([{ amount_cents: -5000 }]);
  // The van is short of the six cards sold from it. The twenty booked ones have left neither the
  // van nor the floor.
  expect([held('van'), held('floor')]).toEqual([van - 6, floor]);

  const manager = await signIn(server, MANAGER, { storeId: String(shop?.store_id) });
  const path = `/merchants/${store.get('stores', String(shop?.store_id))?.merchant_id}/reports/field_agent_run/data`;
  // The report must reach the same three amounts in cents as the rep saw on the phone: 60.00,
  // 200.00 and 50.00.
  const { rows } = await manager.get(`${path}?preset=today&agent_id=${rep?.id}`);
  expect(rows).toContainEqual(
    expect.objectContaining({ id: visitId, van_sale_cents: 6000, booked_cents: 20_000, collected_cents: 5000 }),
  );
});

test.describe('by touch', () => {
  // Playwright's touchscreen refuses to tap in a context without touch.
  test.use({ hasTouch: true });

  test('five taps at one place on “+” are five pieces, also when they open the van’s last carton', async ({
    till,
    server: { store },
  }) => {
    const rep = store.all('users').find(({ phone }) => phone === SALES_REP.phone);
    const shop = store.all('customers').find((row) => row.primary_owner_id === rep?.id && !row.deleted_at);
    await openCustomers(till);
    await button(till, new RegExp(`^${shop?.name}`)).click();
    await button(till, 'Start day').click();
    await button(till, /^Sell from van/).click();
    await till.getByRole('searchbox', { name: 'Search products' }).fill('red palm oil');
    await addToCart(till, { name: 'Red palm oil 1 l' });
    const plus = button(till, 'Increase Piece');
    // Hovering scrolls the button into view. A raw tap at coordinates does not do that by itself.
    await plus.hover();
    // The place is measured once and used for five taps, so a button that moves away under the
    // finger would lose taps and fail the test.
    const { x, y } = await placeOf(plus);
    for (let taps = 0; taps < 5; taps += 1) await till.touchscreen.tap(x, y);
    // Five pieces in the cart and seven left make twelve, one carton; with seven left, a full
    // carton can no longer be sold.
    await expect(till.getByText('Only 7 pcs in stock, need 12 for Carton')).toBeVisible();
    await expect(button(till, 'Piece: 5 in cart')).toBeVisible();
  });
});

test('goods that are loaded while the van is counted are counted again', async ({ till, server }) => {
  const { store } = server;
  const rep = store.all('users').find(({ phone }) => phone === SALES_REP.phone);
  const van = store.all('inventory_locations').find((row) => row.assigned_user_id === rep?.id);
  const [storeId, locationId] = [String(van?.store_id), String(van?.id)];
  await button(till, 'Render account').click();
  const sheet = till.getByRole('dialog', { name: 'Count the van' });
  const counted = (name = '') => sheet.getByLabel(`${name}, counted`);
  await expect(counted(AIRTIME.name)).toBeVisible();
  // Lines with nothing in stock are left out. What remains is the quantity before the load, and
  // the later sums rely on that.
  const held = store
    .having('inventory_balances', 'location_id', locationId)
    .flatMap(({ product_id, quantity_base }) => {
      const product = store.get('products', String(product_id));
      return quantity_base ? [{ productId: String(product_id), name: String(product?.name), held: quantity_base }] : [];
    });
  // Every line is counted exactly as the books have it, so the load is the one cause for a second
  // count.
  for (const line of held) await counted(line.name).fill(String(line.held));
  await sheet.getByLabel(/^Cash counted/).fill('0');
  const card = held.find(({ name }) => name === AIRTIME.name);
  const what = { storeId, locationId, productId: String(card?.productId), type: 'transfer', id: 'a colleague' };
  // Comes after the fields are filled and before the count is sent, so the typed number is out of
  // date by 30.
  store.change({}, (write) => moveStock(write, store, { ...what, change: 30 }));

  await button(sheet, 'Send count').click();
  await expect(sheet.getByText(`Count again: ${AIRTIME.name}.`)).toBeVisible();
  await expect(sheet.getByText('30 were loaded meanwhile')).toBeVisible();
  await expect(counted(AIRTIME.name)).toHaveValue('');
  // The old quantity plus the load: a van that held 40 now counts 70.
  await counted(AIRTIME.name).fill(String(Number(card?.held) + 30));
  await button(sheet, 'Send count').click();
  await expect(sheet).toBeHidden();
  // Earlier settlements may have lines for this product too, so the last one is taken. Zero means
  // the recount agreed with the books.
  await expect
    .poll(() =>
      store
        .all('van_settlement_lines')
        .filter((line) => line.product_id === card?.productId)
        .at(-1),
    )
    .toMatchObject({ variance: 0 });
});

test('a photo that is still being sent holds up no feedback, and one that failed is sent again', async ({
  till,
  server,
}) => {
  const { store, faults } = server;
  const rep = store.all('users').find(({ phone }) => phone === SALES_REP.phone);
  const shop = store.all('customers').find((row) => row.primary_owner_id === rep?.id && !row.deleted_at);
  // The picture is a screenshot of the page itself. The preview has to appear without waiting for
  // the server, as the first upload below is held back.
  const takePhoto = async () => {
    await button(till, 'Add photo').click();
    const chooser = till.waitForEvent('filechooser');
    await button(till, 'Choose from device').click();
    const buffer = await till.screenshot({ type: 'jpeg', quality: 30 });
    await (await chooser).setFiles({ name: 'shop.jpg', mimeType: 'image/jpeg', buffer });
    await expect(till.getByLabel('Photo 1', { exact: true })).toBeVisible();
  };
  await openCustomers(till);
  await button(till, new RegExp(`^${shop?.name}`)).click();
  await button(till, 'Start day').click();
  await button(till, /^Feedback/).click();
  const save = button(till, 'Save feedback');

  // Ten minutes is far beyond this test, so if saving becomes possible again, it is because the
  // photo was removed and not because it arrived.
  faults.next(/\/uploads$/, { kind: 'slow', ms: 600_000 });
  await takePhoto();
  await expect(save).toBeDisabled();
  await button(till, 'Remove photo 1').click();
  await expect(save).toBeEnabled();

  // Applies to the next upload alone, so the retry gets through.
  faults.next(/\/uploads$/, { kind: 'status', status: 400, body: { error: 'Not now' } });
  await takePhoto();
  await button(till, 'OK').click();
  await button(till, 'Try again').click();
  await expect(button(till, 'Try again')).toBeHidden();
  await till.getByText('Customer closed').click();
  await save.click();
  // The list must have exactly one address in it: the retried photo, without the removed one.
  await expect
    .poll(() => store.all('agent_visit_activities').at(-1)?.payload)
    .toMatchObject({ photo_urls: [expect.stringContaining('http')] });
});
