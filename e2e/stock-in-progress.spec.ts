import type { Page } from '@playwright/test';
import { balanceAt, floorOf } from '../server/books/stock/stock';
import { MANAGER } from '../server/demo/people';
import type { TestServer } from '../server/testing';
import { expect, goTo, test } from './fixtures';
import { button, scan } from './selling';

test.use({ shop: { merchant: 'demo', person: MANAGER } });

const NAME = 'Kola Star 300 ml';
const product = ({ store }: TestServer, name = NAME) => store.all('products').find((row) => row.name === name) ?? {};
const onFloor = (server: TestServer, name = NAME) => {
  const { id, store_id } = product(server, name);
  return balanceAt(server.store, String(store_id), String(id), String(floorOf(server.store, String(store_id))));
};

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
  await crates.fill('2.5');
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText(/moves in whole units only/).first()).toBeVisible();
  expect(onFloor(server)).toBe(before);
  await crates.fill('2');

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

  server.faults.always(/receive$/, { kind: 'answer-lost' });
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText(/^Could not reach Vesk/)).toBeVisible({ timeout: 20_000 });
  server.faults.clear();
  await crates.fill('3');
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText(/^Received at \d\d:\d\d: 1 line$/)).toBeVisible();
  await expect(crates).toHaveValue('1');
  expect(onFloor(server)).toBe(before + 48);
  await button(till, 'Accept Delivery & Stock In').click();
  await expect(till.getByText('Goods received')).toBeVisible();
  expect(onFloor(server)).toBe(before + 72);
});

test('a transfer that stands in two tabs moves its goods once', async ({ till, server }) => {
  const before = onFloor(server);
  await goTo(till, `${server.url}/stockloom/transfer`, MANAGER);
  await pick(till, 'Product row 1', NAME);
  await till.getByLabel(`Transfer ${NAME} crate`).fill('2');
  // What is typed is written a moment later.
  await till.waitForTimeout(1500);
  const second = await till.context().newPage();
  await goTo(second, `${server.url}/stockloom/transfer`, MANAGER);
  await expect(second.getByLabel(`Transfer ${NAME} crate`)).toHaveValue('2');
  for (const tab of [till, second]) {
    await tab.bringToFront();
    await button(tab, 'Move stock').click();
    await expect(tab.getByText(/^Transfer .* saved$/)).toBeVisible();
    expect(onFloor(server)).toBe(before + 48);
  }
});

test('products are received by scanner alone', async ({ till, server }) => {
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
    await till.keyboard.type('4');
    await till.waitForTimeout(120);
  }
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
  await till.context().setOffline(true);
  await button(till, 'Product row 1').click();
  await till.getByRole('searchbox', { name: 'Name, SKU, or barcode' }).fill(NAME);
  await till.keyboard.press('Enter');
  await till.getByLabel(`Counted ${NAME} pc`).fill('7');
  await expect(till.getByText(/^Variance: /)).toBeVisible();
  // What is typed is written a moment later.
  await till.waitForTimeout(1500);
  await till.context().setOffline(false);
  await goTo(till, `${server.url}/stockloom/count`, MANAGER);
  await expect(till.getByLabel(`Counted ${NAME} pc`)).toHaveValue('7');
  server.faults.next('/inventory/adjust', { kind: 'answer-lost' });
  await button(till, 'Post Stock Reconciliation').click();
  await expect(till.getByRole('status').filter({ hasText: 'Count posted' })).toContainText('Tema Warehouse', {
    timeout: 20_000,
  });
  expect([inDepot(), onFloor(server)]).toEqual([7, floor]);
});
