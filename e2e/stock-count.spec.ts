/*
 * Checks that what is done on the count and isolation screens arrives as the right balance on the
 * server. Both tests work on one product of the demo shop and read its floor and isolation stock
 * straight from the server's store, through `stockOn`. One posts a count with a double tap; the
 * other takes damaged goods off the floor, writes part of them off and releases the rest.
 */
import { balanceAt, floorOf, isolationOf } from '../server/books/stock/stock';
import { OWNER } from '../server/demo/people';
import type { TestServer } from '../server/testing';
import { expect, goTo, test } from './fixtures';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' } });

const NAME = 'Kola Star 500 ml';

function stockOn({ store }: TestServer) {
  const storeId = String(store.all('stores').find(({ name }) => name.startsWith('Adom Wholesale'))?.id);
  const productId = String(store.all('products').find(({ name }) => name === NAME)?.id);
  const at = (placeId = '') => balanceAt(store, storeId, productId, placeId);
  // `floor` and `depot` are functions, so each call reads the balance as it is then and
  // `expect.poll` can ask again.
  return { productId, floor: () => at(floorOf(store, storeId)), depot: () => at(isolationOf(store, storeId)) };
}

test('a count posted with a double tap ends at what was counted', async ({ till, server }) => {
  const stock = stockOn(server);
  await goTo(till, `${server.url}/stockloom/count`, OWNER);
  await till.getByRole('button', { name: 'Product row 1' }).click();
  await till.getByRole('searchbox', { name: 'Name, SKU, or barcode' }).fill(NAME);
  await till.keyboard.press('Enter');
  await till.getByLabel(`Counted ${NAME} pc`).fill('7');
  await expect(till.getByText(/^Variance: .* short/)).toBeVisible();
  // Both taps reach for the same button, and the count still has to be booked as one: the floor
  // ends at 7, the number counted.
  await till.getByRole('button', { name: 'Post Stock Reconciliation' }).dblclick();
  await expect(till.getByRole('status').filter({ hasText: 'Count posted' })).toContainText(
    '1 short · 0 over · 0 matched',
  );
  await expect.poll(stock.floor).toBe(7);
});

test('damaged goods go to isolation, and are written off or released', async ({ till, server }) => {
  // A dialog's confirming button can have the name of the one that opened it, as with 'Release to
  // Floor' below. `last` takes the one further down in the document.
  const press = (name: string) => till.getByRole('button', { name, exact: true }).last().click();
  const stock = stockOn(server);
  const before = stock.floor();
  await goTo(till, `${server.url}/inventory-adjust?productId=${stock.productId}`, OWNER);
  await till.getByLabel('Quantity in Piece').fill('5');
  await press('Damaged');
  await press('Move to isolation');
  await expect(till.getByText('Stock removed from floor and moved to Isolation Depot')).toBeVisible();
  await expect.poll(stock.depot).toBe(5);

  await goTo(till, `${server.url}/inventory-isolation`, OWNER);
  const row = till.getByRole('button', { name: NAME }).locator('..');
  await row.getByRole('button', { name: 'Write off' }).click();
  await till.getByLabel('Quantity', { exact: true }).fill('3');
  await press('Write off');
  await press('OK');
  await expect(row).toContainText('2 units');
  await row.getByRole('button', { name: 'Release to Floor' }).click();
  await press('Release to Floor');
  await expect(till.getByText('Successfully released 2 unit(s) to floor stock.')).toBeVisible();
  // Five pieces left the floor, three were written off and two came back: before − 5 + 2 is before
  // − 3, and the depot holds 5 − 3 − 2 = 0.
  expect([stock.floor(), stock.depot()]).toEqual([before - 3, 0]);
});
