/*
 * Checks that stock work which is half done survives what can happen to it: leaving the screen, a
 * reload, a second tab, a dead line, a lost answer or a colleague's sale. The tests type into the
 * receive, transfer, count and opening screens, disturb them through the browser context,
 * `server.faults` or a write to the store, and then read the balances on the server. Goods have to
 * move once, and what is still open has to be there when the person returns. The sums count in
 * pieces, with 24 to a crate of the main product.
 */
import type { Page } from '@playwright/test';
import { setServedOutlets } from '../server/books/stock/serving';
import { balanceAt, floorOf, moveStock } from '../server/books/stock/stock';
import { MANAGER } from '../server/demo/people';
import type { TestServer } from '../server/testing';
import { expect, goTo, openAddress, PHONE, test } from './fixtures';
import { button, scan, tapTwice } from './selling';

test.use({ shop: { merchant: 'demo', person: MANAGER } });

const NAME = 'Kola Star 300 ml';
/**
 * An unknown name gives an empty row and not an error, so a misspelt one shows up later, as text
 * or a balance that doesn't fit.
 */
const product = ({ store }: TestServer, name = NAME) => store.all('products').find((row) => row.name === name) ?? {};
/**
 * The pieces on the floor of the product's own store, read from the server and not from the
 * screen.
 */
const onFloor = (server: TestServer, name = NAME) => {
  const { id, store_id } = product(server, name);
  return balanceAt(server.store, String(store_id), String(id), String(floorOf(server.store, String(store_id))));
};

/**
 * Matches from the start of each name, as a picker's name goes on with what is chosen and an
 * option's with its details.
 */
async function pick(page: Page, picker: string, option: string): Promise<void> {
  await button(page, new RegExp(`^${picker}`)).click();
  await page.getByRole('dialog').getByRole('searchbox').fill(option);
  await button(page.getByRole('dialog'), new RegExp(`^${option}`)).click();
}

test('a delivery outlasts its screen, and is stocked once though it was changed after a lost answer', async ({
  till,
  server,
}) => {
  const before = onFloor(server);
  await goTo(till, `${server.url}/stockloom/receive`, MANAGER);
  await pick(till, 'Supplier', 'Densu Beverages');
  await pick(till, 'Product row 1', NAME);
  const crates = till.getByLabel(`Receive ${NAME} crate`);
  // Half a crate is refused even though 2.5 × 24 would be 60 whole pieces, and nothing may be
  // booked by the attempt.
  await crates.fill('2.5');
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText(/moves in whole units only/).first()).toBeVisible();
  expect(onFloor(server)).toBe(before);
  await crates.fill('2');

  // Goes to another screen through the menu and comes back. 'Receive' has to be the last stop,
  // because the checks below read that form.
  for (const place of ['Movements', 'Receive']) {
    await button(till, 'Inventory').click();
    await till.getByText(place, { exact: true }).last().click();
    await expect(till).toHaveURL(new RegExp(place.toLowerCase()));
  }
  await expect(crates).toHaveValue('2');
  // The menu goes back to a screen that is there already.
  await expect(till.getByRole('heading', { name: 'Receive Stock', includeHidden: true })).toHaveCount(1);
  // The last digit isn't in the database yet when the page goes.
  await crates.fill('4');
  await goTo(till, `${server.url}/stockloom/receive`, MANAGER);
  await expect(crates).toHaveValue('4');
  await crates.fill('2');

  // Repeated calls lose their answers too, so the till gives up and says so. The server has booked
  // the two crates by then, which the person can't know.
  server.faults.always(/receive$/, { kind: 'answer-lost' });
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText(/^Could not reach Vesk/)).toBeVisible({ timeout: 20_000 });
  server.faults.clear();
  // The form now asks for more than was sent. The next press has to find out that two crates are
  // in already and must not send three on top.
  await crates.fill('3');
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText(/^Received at \d\d:\d\d: 1 line$/)).toBeVisible();
  // Three wanted less two received leaves one crate in the form.
  await expect(crates).toHaveValue('1');
  // Only the first two crates are in so far: 2 × 24 = 48. The one left over needs a press of its
  // own, which brings the sum to 3 × 24 = 72.
  expect(onFloor(server)).toBe(before + 48);
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText('Goods received')).toBeVisible();
  expect(onFloor(server)).toBe(before + 72);
});

test('a transfer that stands in two tabs moves its goods once', async ({ till, server }) => {
  const before = onFloor(server);
  const crates = (tab: Page) => tab.getByLabel(`Transfer ${NAME} crate`);
  await goTo(till, `${server.url}/stockloom/transfer`, MANAGER);
  await pick(till, 'Product row 1', NAME);
  // A page of the same context shares its storage with the first tab, so both show one and the
  // same transfer.
  const second = await till.context().newPage();
  await goTo(second, `${server.url}/stockloom/transfer`, MANAGER);
  await crates(till).fill('2');
  await expect(crates(second)).toHaveValue('2');
  await button(second, 'Move stock').click();
  await expect(second.getByText(/^Transfer .* saved$/)).toBeVisible();
  await till.bringToFront();
  // Once the second tab has moved the goods, the first has no row left and its button is off, so
  // it can't send them again.
  await expect(crates(till)).toHaveCount(0);
  await expect(button(till, 'Move stock')).toBeDisabled();
  expect(onFloor(server)).toBe(before + 48);
});

test('products are received by scanner alone', async ({ till, server }) => {
  // Takes products that have a barcode and belong to the main product's store, as others could not
  // be scanned in here.
  const coded = server.store
    .all('products')
    .filter(({ barcode, store_id }) => barcode && store_id === product(server).store_id);
  const some = coded.slice(0, 12);
  await goTo(till, `${server.url}/stockloom/receive`, MANAGER);
  await pick(till, 'Supplier', 'Densu Beverages');
  await till.keyboard.press('Escape');
  for (const { barcode } of some) {
    await scan(till, String(barcode));
    // No person types as fast as the scanner did.
    await till.waitForTimeout(120);
    // Typed without choosing a field: the scan has to put the focus into the quantity of the
    // product it has just named.
    await till.keyboard.type('4');
    await till.waitForTimeout(120);
  }
  // Full stops and brackets in a name become `.`, which matches any one character, so they don't
  // act as signs of the pattern. The `\S+` at the end stands for the unit, which differs from
  // product to product.
  for (const { name } of some)
    await expect(
      till.getByLabel(new RegExp(`^Receive ${String(name).replace(/[.()]/g, '.')} \\S+$`)).first(),
    ).toHaveValue('4');
});

test('a warehouse counted offline is posted onto the warehouse, once, on a bad line', async ({ till, server }) => {
  const depot = server.store.all('inventory_locations').find((place) => place.name === 'Tema Warehouse')?.id;
  const { id, store_id } = product(server);
  const inDepot = () => balanceAt(server.store, String(store_id), String(id), String(depot));
  const floor = onFloor(server);
  await goTo(till, `${server.url}/stockloom/count`, MANAGER);
  await button(till, /^Count on/).click();
  await till.getByText('Tema Warehouse').last().click();
  // The line goes only after the page and the place are there. From here the product has to be
  // found and counted with what the till already holds.
  await till.context().setOffline(true);
  await button(till, 'Product row 1').click();
  await till.getByRole('searchbox', { name: 'Name, SKU, or barcode' }).fill(NAME);
  await till.keyboard.press('Enter');
  await till.getByLabel(`Counted ${NAME} pc`).fill('7');
  await expect(till.getByText(/^Variance: /)).toBeVisible();
  // What is typed is written a moment later.
  await till.waitForTimeout(1500);
  await till.context().setOffline(false);
  // Opens the page anew, so the 7 can only come from what the browser kept.
  await goTo(till, `${server.url}/stockloom/count`, MANAGER);
  await expect(till.getByLabel(`Counted ${NAME} pc`)).toHaveValue('7');
  server.faults.next('/inventory/adjust', { kind: 'answer-lost' });
  await button(till, 'Post Stock Reconciliation').click();
  await expect(till.getByRole('status').filter({ hasText: 'Count posted' })).toContainText('Tema Warehouse', {
    timeout: 20_000,
  });
  // The count sets the warehouse to 7 whatever was there before, and leaves the floor alone
  // although it holds the same product.
  expect([inDepot(), onFloor(server)]).toEqual([7, floor]);
});

test.describe('by scanner, on a phone', () => {
  test.use({ viewport: PHONE });

  const choosePack = async (page: Page, pack: string) => {
    await button(page, /^Pack row 1/).click();
    await button(page, pack).click();
  };

  test('a scan names the goods, and what is typed next is how many there are', async ({ till, server }) => {
    const { store } = server;
    const { id, barcode, store_id } = product(server);
    const depot = store.all('inventory_locations').find((place) => place.name === 'Tema Warehouse')?.id;
    const inDepot = () => balanceAt(store, String(store_id), String(id), String(depot));
    // Scans right after the page opens, with no field chosen first, so the scan alone has to bring
    // the product into the form.
    const scanOn = async (path: string) => {
      await goTo(till, `${server.url}${path}`, MANAGER);
      await scan(till, String(barcode));
    };

    await scanOn('/stockloom/count');
    // Two crates set the floor to 48. The sums further down start from this number, so the parts
    // of this test can't change places.
    await till.getByLabel(`Counted ${NAME} crate`).fill('2');
    await button(till, 'Post Stock Reconciliation').click();
    await expect(till.getByText('Count posted')).toBeVisible();
    await expect.poll(() => onFloor(server)).toBe(48);

    await scanOn('/stockloom/receive');
    await button(till, 'Receive more pack sizes').click();
    await till.getByLabel(`Pack ${NAME} pc`).fill('5');
    await button(till, 'Done').click();
    await pick(till, 'Supplier', 'Densu Beverages');
    // The second half lands where the receipt has “New receive”.
    await tapTwice(button(till, 'Accept Delivery & Stock In'));
    await expect(till.getByText('Goods received')).toBeVisible();
    // Nobody typed a number of crates: the scan itself stands for one, and five pieces were added,
    // so 48 + 24 + 5 = 77. The second tap must not add another 29.
    expect(onFloor(server)).toBe(48 + 24 + 5);

    const before = inDepot();
    await scanOn('/stockloom/transfer');
    // The first has put the focus into the quantity, where the others go.
    for (let more = 0; more < 2; more++) await scan(till, String(barcode));
    await choosePack(till, 'pc ×1');
    // One scan opened the row and two more raised it to 3. The number stays when the row changes
    // from crates to pieces.
    await expect(till.getByLabel(`Transfer ${NAME} pc`)).toHaveValue('3');
    await till.getByLabel(`Transfer ${NAME} pc`).fill('5');
    await button(till, 'Move stock').click();
    await expect(till.getByText(/^Transfer .* saved$/)).toBeVisible();
    // Five pieces went from the warehouse to the floor: 77 + 5 = 82.
    expect([inDepot(), onFloor(server)]).toEqual([before - 5, 82]);

    await scanOn('/warehouse/transfers/new');
    // The five are typed as crates and then turned into pieces. The transfer has to ask for 5
    // pieces, not for the 120 that five crates would be.
    await till.getByLabel(`Transfer ${NAME} crate`).fill('5');
    await choosePack(till, 'pc ×1');
    await expect(till.getByLabel(`Transfer ${NAME} pc`)).toHaveValue('5');
    await button(till, 'Create transfer').click();
    await expect(till.getByText(/^Transfer created/)).toBeVisible();
    expect(store.all('stock_transfers').at(-1)?.items).toMatchObject([{ base_quantity_ordered: 5 }]);
  });
});

test('a delivery into the warehouse is typed without a line, outlasts a reload, and shows in every tab', async ({
  till,
  server,
}) => {
  const { barcode } = product(server);
  const form = `${server.url}/warehouse/stock-receive/new`;
  await goTo(till, form, MANAGER);
  await pick(till, 'Supplier', 'Densu Beverages');
  await till.context().setOffline(true);
  // Without a line each scan of the same code adds one to the same row, so three scans make 3.
  for (let scans = 0; scans < 3; scans++) await scan(till, String(barcode));
  const quantity = (page: Page) => page.getByLabel('Quantity row 1');
  await expect(quantity(till)).toHaveValue('3');
  await till.context().setOffline(false);
  await goTo(till, form, MANAGER);
  await expect(quantity(till)).toHaveValue('3');

  // From here two tabs show the same delivery. What is typed in the second appears in the first,
  // and once it is posted the first has no row left to post again.
  const second = await till.context().newPage();
  await goTo(second, form, MANAGER);
  await quantity(second).fill('4');
  await expect(quantity(till)).toHaveValue('4');
  await button(second, 'Save and post').click();
  await expect(button(second, /^Densu Beverages, /).first()).toBeVisible();
  await expect(quantity(till)).toHaveCount(0);
});

test('goods that are added to a transfer that broke off move once, as does the rest', async ({ till, server }) => {
  const other = 'Kola Star 500 ml';
  const before = [onFloor(server), onFloor(server, other)] as const;
  await goTo(till, `${server.url}/stockloom/transfer`, MANAGER);
  await pick(till, 'Product row 1', NAME);
  await till.getByLabel(`Transfer ${NAME} crate`).fill('2');
  // The transfer breaks off at its second half: the goods have left the warehouse, and the till
  // doesn't hear that they arrived.
  server.faults.always(/receive$/, { kind: 'answer-lost' });
  await button(till, 'Move stock').click();
  await expect(till.getByText(/is not finished$/)).toBeVisible({ timeout: 20_000 });
  server.faults.clear();
  // What has left one place and never reached the other is still told after a restart.
  await goTo(till, `${server.url}/stockloom/transfer`, MANAGER);
  await expect(till.getByText(/is not finished$/)).toBeVisible();
  // Added while the first transfer is still open, to see that the new product neither joins what
  // was already sent nor gets lost.
  await button(till, 'Add line item').click();
  await till.getByRole('dialog').getByRole('searchbox').fill(other);
  await button(till.getByRole('dialog'), new RegExp(`^${other}`)).click();
  await till.getByLabel(`Transfer ${other} pack`).fill('1');
  await button(till, 'Finish transfer').click();
  await expect(till.getByText(/^Transfer .* saved$/)).toBeVisible();
  // 'Finish transfer' has closed just what broke off. The added pack stays in the form and is
  // moved by the next press, as a transfer of its own.
  await expect(till.getByLabel(`Transfer ${NAME} crate`)).toHaveCount(0);
  await button(till, 'Move stock').click();
  // Two crates are 48 pieces and the one pack is 12. Goods moved twice would stand at 96 or 24.
  await expect.poll(() => [onFloor(server), onFloor(server, other)]).toEqual([before[0] + 48, before[1] + 12]);
});

test('what is sold while a count waits stays sold, and who counts a warehouse goes on there by scanner', async ({
  till,
  server,
}) => {
  const { store } = server;
  const [{ id }, looked] = [product(server), product(server, 'Kola Star 500 ml')];
  const lookedAt = onFloor(server, String(looked.name));
  // Opens a row for a product that nobody then counts. An empty row must not be posted as zero,
  // which the check of `lookedAt` at the end of this part shows.
  await goTo(till, `${server.url}/stockloom/count?productId=${looked.id}`, MANAGER);
  await expect(button(till, 'Product row 1: Kola Star 500 ml')).toBeVisible();
  await goTo(till, `${server.url}/stockloom/count?productId=${id}`, MANAGER);
  await till.getByLabel(`Counted ${NAME} pc`).fill('40');
  const storeId = String(product(server).store_id);
  const what = { storeId, productId: String(id), locationId: floorOf(store, storeId), type: 'sale' };
  // Leaves the count waiting and opens a list that shows the stock at the floor, so the test can
  // see when the sale has reached this till.
  await openAddress(till, `/stockloom/transfer?fromPlaceId=${what.locationId}`);
  await button(till, 'Product row 1').click();
  await till.getByRole('dialog').getByRole('searchbox').fill(NAME);
  // A sale of 15 that this till didn't make, booked straight into the server's store after the 40
  // were counted.
  store.change({}, (write) => moveStock(write, store, { ...what, id: 'a colleague', change: -15 }));
  // The person goes on once this till has heard of it.
  await expect(button(till, `${NAME}, ${onFloor(server)} in source`)).toBeVisible();
  await goTo(till, `${server.url}/stockloom/count`, MANAGER);
  await button(till, 'Post Stock Reconciliation').click();
  await expect(till.getByText('Count posted')).toBeVisible();
  // Counted 40, sold 15 since: 25 is right. Setting the floor to the 40 would bring the sold goods
  // back.
  await expect.poll(() => onFloor(server)).toBe(25);
  expect(onFloor(server, String(looked.name))).toBe(lookedAt);

  await button(till, 'New count').click();
  await button(till, /^Count on/).click();
  await till.getByText('Tema Warehouse').last().click();
  await pick(till, 'Product row 1', NAME);
  await till.getByLabel(`Counted ${NAME} pc`).fill('30');
  await button(till, 'Post Stock Reconciliation').click();
  await expect(till.getByText('Count posted')).toBeVisible();
  // A scan after posting starts the next count at 1 and doesn't add to the 30 just posted. The
  // place stays the warehouse, or the next goods would be counted onto the floor.
  await scan(till, String(product(server).barcode));
  await expect(till.getByLabel(`Counted ${NAME} pc`)).toHaveValue('1');
  await expect(button(till, 'Count on')).toContainText('Tema Warehouse');
  await button(till, 'Discard').click();
  await button(till.getByRole('alertdialog'), 'Discard').click();
  await expect(till.getByLabel(`Counted ${NAME} pc`)).toHaveCount(0);
  // Discarding throws away the rows but not the place.
  await expect(button(till, 'Count on')).toContainText('Tema Warehouse');
});

test('who looks at another warehouse meanwhile is asked before a delivery gives way to one for that', async ({
  till,
  server,
}) => {
  const { store } = server;
  const { store_id } = product(server);
  const room = String(store.all('inventory_locations').find(({ name }) => name === 'Osu Store Room')?.id);
  // Has the store room serve the product's shop before the first page opens, so that the test can
  // choose between two warehouses.
  setServedOutlets(store, 'warehouse', room, [String(store_id)]);
  // Takes the way a person would: choose the warehouse on the overview, then press 'Receive
  // stock'. Coming to the form this way with another warehouse is what raises the question.
  const receiveAt = async (warehouse: string) => {
    await openAddress(till, '/warehouse');
    await button(till, /^Warehouse: /).click();
    await till.getByText(warehouse, { exact: true }).last().click();
    await button(till, /^Receive stock/).click();
  };
  const into = (warehouse: string) => button(till, `Destination warehouse: ${warehouse}`);
  await receiveAt('Osu Store Room');
  await expect(into('Osu Store Room')).toBeVisible();
  await pick(till, 'Product row 1', NAME);
  // The delivery needs a line in it before it is worth asking about; the question names it as
  // 'with 1 line'.
  await till.getByLabel('Quantity row 1').fill('2');
  await receiveAt('Tema Warehouse');
  await expect(till.getByText('Into Osu Store Room, with 1 line. Receiving into Tema Warehouse')).toBeVisible();
  await button(till, 'Go on with it').click();
  // Going on keeps the delivery's own warehouse, although the person was looking at Tema Warehouse
  // when the form opened.
  await expect(into('Osu Store Room')).toBeVisible();
  await expect(till.getByLabel('Quantity row 1')).toHaveValue('2');
  // It isn't asked again.
  await goTo(till, till.url(), MANAGER);
  await expect(into('Osu Store Room')).toBeVisible();
  // Choosing the other warehouse again asks again. This time the old delivery is thrown away, and
  // the form starts empty for Tema Warehouse.
  await receiveAt('Tema Warehouse');
  await button(till, 'Discard it').click();
  await expect(into('Tema Warehouse')).toBeVisible();
  await expect(till.getByLabel('Quantity row 1')).toHaveCount(0);
});

test('opening stock is typed for several products, and saved in one go', async ({ till, server }) => {
  const { store } = server;
  const storeId = String(product(server).store_id);
  const names = ['Opened first', 'Opened second'];
  // Leaves out the id, so that copies of the row can be stored as products of their own.
  const { id: _, ...like } = product(server);
  store.change({}, (write) => {
    for (const name of names) {
      // The name serves as id and SKU too, and `onFloor` finds the copies by it. The barcode is
      // cleared, or all of them would answer to one code.
      write.put('products', { ...like, id: name, name, sku: name, barcode: null });
      // Puts the copy on sale in this shop, beside the product row itself.
      write.put('store_products', { store_id: storeId, product_id: name, is_active: true });
    }
  });
  await goTo(till, `${server.url}/stockloom/opening`, MANAGER);
  const search = till.getByRole('searchbox');
  // The second search takes the place of the first, so the quantity typed before has to outlast
  // its row leaving the list. The 2 on the save button shows that both are still counted.
  for (const name of names) {
    await search.fill(name);
    await till
      .getByLabel(new RegExp(`^Opening ${name} `))
      .first()
      .fill('3');
  }
  await button(till, 'Save opening · 2').click();
  await expect.poll(() => names.map((name) => onFloor(server, name))).toEqual([3, 3]);
});

test.describe('on a phone', () => {
  // `tap` needs a context with touch, which the viewport alone doesn't give.
  test.use({ viewport: PHONE, hasTouch: true, isMobile: true });

  test('the opening quantity stays in sight beside the keyboard', async ({ till, server }) => {
    await goTo(till, `${server.url}/stockloom/opening`, MANAGER);
    const name = 'Aburi spring water 19 l';
    await till.getByRole('searchbox').fill(name);
    const quantity = till.getByLabel(`Opening ${name} pc`);
    await quantity.tap();
    // Shrinks the page to the height that a keyboard on the screen would leave, after the tap has
    // put the focus into the field.
    await till.setViewportSize({ width: PHONE.width, height: 300 });
    await quantity.scrollIntoViewIfNeeded();
    // Nine tenths of the field have to be inside the small screen, so a field half hidden under a
    // bar at the edge fails.
    await expect(quantity).toBeInViewport({ ratio: 0.9 });
  });
});
