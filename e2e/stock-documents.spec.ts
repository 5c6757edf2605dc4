/*
 * Follows deliveries and transfers from the form to the server's stock, and for some of them to
 * the printed page. The tests fill in the screens as the manager, lose answers on purpose through
 * `server.faults`, and compare balances read from the store before and after, so goods booked
 * twice show up as a wrong sum. Where a colleague matters, that person acts through a signed-in
 * client or a direct write to the store while the till's page is open. Several sums rest on the
 * demo product's crate of 24 pieces.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { balanceAt, floorOf } from '../server/books/stock/stock';
import { MANAGER, OWNER } from '../server/demo/people';
import { signIn } from '../server/test-client';
import { expect, goTo, openAddress, PHONE, test } from './fixtures';
import { button } from './selling';

test.use({ shop: { merchant: 'demo', person: MANAGER } });

/**
 * Both names are matched from their start, because the button's name can go on: the picker shows
 * what was chosen, and an option may have more details behind it. The search comes first, so that
 * the option is in the list when it is pressed.
 */
async function pick(page: Page, picker: string, option: string): Promise<void> {
  await button(page, new RegExp(`^${picker}`)).click();
  await page.getByRole('dialog').getByRole('searchbox').fill(option);
  await button(page.getByRole('dialog'), new RegExp(`^${option}`)).click();
}

/** The words of the page that goes to the printer. */
async function printA4(page: Page): Promise<string> {
  // The wait starts before the press; started after it, a frame that is attached quickly would be
  // missed.
  const printed = page.waitForEvent('frameattached');
  await button(page, 'Print A4').click();
  const frame = await printed;
  // Waits until the heading is in the frame's document, not until it is visible, as a frame made
  // for printing need not be shown.
  await frame.getByRole('heading').waitFor({ state: 'attached' });
  // Runs of white space become one space. The checks join the parts with `.*`, which doesn't match
  // across a line break.
  return (await frame.locator('body').innerText()).replace(/\s+/g, ' ');
}

test('crates and pieces come into the warehouse and onto the Floor once, though answers are lost', async ({
  till,
  server,
}) => {
  const { store, faults } = server;
  const product = store.all('products').find(({ name }) => name === 'Kola Star 300 ml') ?? {};
  const [name, storeId] = [String(product.name), String(product.store_id)];
  const warehouse = store.all('inventory_locations').find((place) => place.name === 'Tema Warehouse');
  // Gives the pieces in the warehouse first and on the Floor second, read anew at each call. The
  // checks below list their sums in the same order.
  const held = () =>
    [warehouse?.id, floorOf(store, storeId)].map((id) => balanceAt(store, storeId, String(product.id), String(id)));
  const [inWarehouse = 0, onFloor = 0] = held();

  await goTo(till, `${server.url}/stockloom/receive`, MANAGER);
  await pick(till, 'Supplier', 'Densu Beverages');
  await till.getByLabel('Delivery Waybill').fill('WB-77');
  await pick(till, 'Destination', 'Tema Warehouse');
  await pick(till, 'Product row 1', name);
  await till.getByLabel(`Receive ${name} crate`).fill('3');
  await button(till, 'Receive more pack sizes').click();
  await till.getByLabel(`Pack ${name} pc`).fill('5');
  await button(till, 'Done').click();
  // Set before the press, since it hits the next call whose address ends in 'receive'. The double
  // click on top of it gives the delivery two ways to be booked twice.
  faults.next(/receive$/, { kind: 'answer-lost' });
  await button(till, 'Accept Delivery & Stock In').dblclick();

  await expect(till.getByText('3 crates · 5 pc (77 pc)')).toBeVisible();
  // Three crates of 24 and five pieces are 77. A delivery booked twice would stand at 154 more
  // than before.
  expect(held()).toEqual([inWarehouse + 77, onFloor]);
  // The total is read from the screen and then looked for on the paper, so the two have to agree
  // whatever the product costs.
  const total = await till.getByText(/^₵/).last().innerText();
  expect(await printA4(till)).toMatch(
    new RegExp(`WB-77.*Densu Beverages.*Tema Warehouse.*5 pc.*3 crates.*Total ${total}`),
  );

  await goTo(till, `${server.url}/stockloom/transfer?productId=${product.id}`, MANAGER);
  await till.getByLabel(`Transfer ${name} crate`).fill('2');
  // Choosing single pieces here leaves the two crates in the transfer. The five typed next come on
  // top of them: 2 × 24 + 5 = 53.
  await button(till, /^Pack row 1/).click();
  await button(till, 'pc ×1').click();
  await till.getByLabel(`Transfer ${name} pc`).fill('5');
  // `always` spoils repeated calls too, so the till can't finish by trying again and has to say
  // that the transfer is open.
  faults.always(/ship$/, { kind: 'answer-lost' });
  await button(till, 'Move stock').click();
  await expect(till.getByText('Transfer TR-0003 is not finished')).toBeVisible();
  faults.clear();
  // The second press goes on with TR-0003 and doesn't begin another transfer, which the same
  // number in the next message shows.
  await button(till, 'Move stock').click();

  await expect(till.getByText('Transfer TR-0003 saved')).toBeVisible();
  // Of the 77 that came in, 53 have moved on: 24 stay in the warehouse and 53 are on the Floor.
  // Shipping twice would take 106.
  expect(held()).toEqual([inWarehouse + 24, onFloor + 53]);
  expect(await printA4(till)).toMatch(/TR-0003.*Tema Warehouse.*Floor.*2 crates · 5 pc · 53 pc 53 53/);
  await button(till, 'Product row 1').click();
  await till.getByRole('dialog').getByRole('searchbox').fill(name);
  // The picker writes thousands with a comma, so the expected number is put in the same form.
  await expect(button(till, `${name}, ${(inWarehouse + 24).toLocaleString('en-US')} in source`)).toBeVisible();
});

test('a delivery is entered at its cost, and part of it sent to the other shop', async ({ till, server }) => {
  const { store, faults } = server;
  const product = store.all('products').find(({ name }) => name === 'Kola Star 300 ml') ?? {};
  const [name, storeId] = [String(product.name), String(product.store_id)];
  const warehouse = store.all('inventory_locations').find((place) => place.name === 'Tema Warehouse');
  const held = () => balanceAt(store, storeId, String(product.id), String(warehouse?.id));
  const before = held();

  await goTo(till, `${server.url}/warehouse/stock-receive/new`, MANAGER);
  await pick(till, 'Supplier', 'Densu Beverages');
  await pick(till, 'Product row 1', name);
  await till.getByLabel('Quantity row 1').fill('3');
  // The cost is typed with a comma for the thousands and counts for one crate: 3 × 1,100.50 gives
  // the 3,301.50 looked for in the list.
  await till.getByLabel('Cost row 1').fill('1,100.50');
  faults.next(/receive$/, { kind: 'answer-lost' });
  await button(till, 'Save and post').dblclick();
  await expect(till.getByText(`The cost of ${name}`)).toContainText('stays at');
  await button(till, 'OK').click();
  await expect(button(till, /^Densu Beverages, PO - .*₵3,301\.50, Received/)).toBeVisible();
  expect(held()).toBe(before + 72);

  await openAddress(till, '/warehouse/transfers/new');
  await pick(till, 'Destination outlet', 'Adom Corner Shop');
  await pick(till, 'Product row 1', name);
  await till.getByLabel(`Transfer ${name} crate`).fill('2');
  await button(till, 'Create transfer').dblclick();
  await expect(till.getByText(/^Transfer created: Tema Warehouse → Adom Corner Shop/)).toBeVisible();
  await button(till, /TR-0003/).click();
  await button(till, 'Ship').click();
  await button(till.getByRole('alertdialog'), 'Ship').click();
  await expect(till.getByText('Transfer shipped successfully')).toBeVisible();
  // The goods leave the warehouse with the shipping, before the other shop has received them: 72
  // came in and 2 × 24 = 48 went out, which leaves 24.
  expect(held()).toBe(before + 24);
  await button(till, 'OK').click();

  // Whoever cancels it sees first what a colleague has done meanwhile.
  const transfer = store.all('stock_transfers').at(-1);
  // The colleague signs in at the shop the transfer goes to, and receives it there while the
  // till's page still offers to cancel it.
  const colleague = await signIn(server, OWNER, { storeId: String(transfer?.destination_store_id) });
  await colleague.post(`/warehouse/transfers/${transfer?.id}/receive`);
  await button(till, 'Cancel transfer').click();
  await expect(till.getByText('This transfer is received now')).toBeVisible();
});

test('goods that were counted before their waybill is entered are added only where nobody says they are there', async ({
  till,
  server,
}) => {
  const { store } = server;
  const product = store.all('products').find(({ name }) => name === 'Kola Star 300 ml') ?? {};
  const [name, storeId] = [String(product.name), String(product.store_id)];
  const place = { product_id: String(product.id), location_id: floorOf(store, storeId) };
  const held = () => balanceAt(store, storeId, place.product_id, String(place.location_id));
  const office = await signIn(server, OWNER, { storeId });
  // Raises the floor stock by 24 as a recount, dated now. The delivery entered below is dated the
  // day before, which is why the till has to ask whether the goods were already counted.
  await office.post('/inventory/adjust', { ...place, adjustment_type: 'recount', quantity_change: 24 });
  const counted = held();
  // One day is 86,400,000 milliseconds. The first ten characters of the ISO text are the date, in
  // UTC.
  const yesterday = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10);

  await openAddress(till, '/stockloom/receive');
  await pick(till, 'Supplier', 'Densu Beverages');
  await till.getByLabel('Receiving date').fill(yesterday);
  await pick(till, 'Product row 1', name);
  await till.getByLabel(`Receive ${name} crate`).fill('1');
  await button(till, 'Accept Delivery & Stock In').click();
  // A locator is looked up again at each use, so this one also finds the second question further
  // down.
  const question = till.getByRole('alertdialog', { name: 'Are these goods in the stock already?' });
  await expect(question).toContainText(name);
  await button(question, "Yes, don't add them again").click();
  await expect(till.getByText('1 crate (24 pc)')).toBeVisible();
  // The delivery is recorded, but its 24 pieces are not added to a count that had them already.
  expect(held()).toBe(counted);

  const [{ supplier_id }] = await office.get('/warehouse/consignments');
  // Entered by the office and not yet received, so that the same question is also met when a
  // waiting delivery is posted from the list.
  await office.post('/warehouse/consignments', {
    ...{ supplier_id, reference_number: 'WB-78', expected_delivery_date: yesterday },
    destination_location_id: place.location_id,
    items: [{ product_id: place.product_id, uom_id: product.base_uom_id, quantity_ordered: 5 }],
  });
  await openAddress(till, '/warehouse/stock-receive');
  await button(till, /WB-78/).click();
  await button(till, 'Post Entry').click();
  await expect(question).toContainText(name);
  // Closing the question is not a yes: the delivery is posted all the same and its five pieces are
  // added.
  await till.keyboard.press('Escape');
  await expect(till.getByText('WB-78 is in the warehouse.')).toBeVisible();
  expect(held()).toBe(counted + 5);
});

test('on a phone a delivery asks for one thing after the other', async ({ till }) => {
  await till.setViewportSize(PHONE);
  await openAddress(till, '/stockloom/receive');
  await pick(till, 'Supplier', 'Densu Beverages');
  const choose = (product: string) => button(till.getByRole('dialog'), new RegExp(`^${product}`)).click();
  // No button is pressed to open the list: it has to come up by itself once the supplier is
  // chosen.
  await choose('Aburi spring water 1.5 l');
  // Typed without choosing a field, so this passes if the quantity of the product just chosen has
  // the focus.
  await till.keyboard.type('5');
  await button(till, 'Add line item').click();
  await choose('Aburi spring water 19 l');
  await till.keyboard.type('7');
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText('5 packs')).toBeVisible();
  await expect(till.getByText('7 pc')).toBeVisible();
});

test('a shop’s first suppliers are added from its first delivery, which goes on with them', async ({
  till,
  server,
}) => {
  const { store } = server;
  const now = new Date().toISOString();
  // Marks the suppliers as deleted, so that the shop looks like one that has none yet.
  store.change({}, (write) => {
    for (const { id } of store.all('suppliers')) write.put('suppliers', { id, deleted_at: now });
  });
  await openAddress(till, '/stockloom/receive');
  // The second round shows that a supplier can still be added when there is one already, and that
  // the newest is the one chosen.
  for (const name of ['Nana Traders', 'Volta Mills']) {
    await button(till, 'New supplier').click();
    await till.getByLabel('Supplier name').fill(name);
    await button(till, 'Add supplier').click();
    await expect(button(till, /^Supplier/)).toContainText(name);
  }
  // Who adds none goes on with theirs, also when a colleague adds one later.
  await button(till, 'New supplier').click();
  // The wait begins before going back and is finished after it, so an answer that comes at once
  // isn't missed.
  const asked = till.waitForResponse(/warehouse\/suppliers/);
  await till.goBack();
  await asked;
  const known = store.all('suppliers').find(({ name }) => name === 'Volta Mills');
  const place = store.all('inventory_locations').find(({ name }) => name === 'Tema Warehouse');
  const askedAgain = till.waitForResponse(/warehouse\/suppliers/);
  // Written straight into the store, as a colleague's work would arrive. The copied supplier gets
  // an id of its own; the place keeps its id and gets another name.
  store.change({}, (write) => {
    write.put('suppliers', { ...known, id: randomUUID(), name: 'Keta Salt' });
    write.put('inventory_locations', { id: place?.id, name: 'Tema Depot' });
  });
  await askedAgain;
  await button(till, /^Supplier/).click();
  await expect(button(till.getByRole('dialog'), /^Keta Salt/)).toBeVisible();
  await till.keyboard.press('Escape');
  // The new supplier is on offer, but the choice made before it came still stands after the list
  // was opened and closed.
  await expect(button(till, /^Supplier/)).toContainText('Volta Mills');
});
