/*
 * Takes three demo orders through the whole fulfilment at one till and cancels one of them while
 * it is being packed. The orders are picked from the server's data and found on the page by their
 * customers' names. At the end the stages and stock moves are read from the server, and a manager
 * in a separate browser context looks for the same outcome in the list. The array of orders keeps
 * the sequence online, paid, unwanted, and the later comparisons rely on it.
 */
import type { Page } from '@playwright/test';
import { MANAGER, OWNER } from '../server/demo/people';
import { DESKTOP, expect, goTo, openAddress, owesNothingElse, packAsTeam, test } from './fixtures';
import { button, choice } from './selling';
import { enterOutlet } from './sign-in';

const outlet = 'Adom Wholesale';
test.use({ shop: { merchant: 'demo', person: OWNER, outlet }, viewport: DESKTOP });

/**
 * The label has to begin with the customer and end with the stage, so the same order no longer
 * matches once it has moved on.
 */
const row = (page: Page, customer: string, stage: string) => button(page, new RegExp(`^${customer}, .*, ${stage}$`));

test('a team batches, picks, packs and delivers three orders, of which one is cancelled on the way', async ({
  till,
  server,
  browser,
}) => {
  // Triples the time limit of the test, as it goes through many screens one after the other.
  test.slow();
  till.setDefaultTimeout(20_000);
  const { store } = server;
  const fresh = store
    .all('sales')
    .filter((sale) => sale.fulfillment_status === 'placed' || sale.fulfillment_status === 'pending')
    .filter((sale) => owesNothingElse(store, sale));
  // The three conditions exclude one another by platform or payment method, so no sale can be
  // chosen twice.
  const orders = [
    fresh.findLast((sale) => sale.origin_platform === 'marketplace' && sale.payment_method === 'mobile_money'),
    fresh.findLast((sale) => sale.origin_platform === 'pos' && sale.payment_method === 'cash'),
    fresh.findLast((sale) => sale.origin_platform === 'pos' && sale.payment_method === 'cod'),
  ];
  const [online = '', paid = '', unwanted = ''] = orders.map((sale) =>
    String(store.get('customers', String(sale?.customer_id))?.name),
  );
  const dialog = till.getByRole('dialog');
  const select = async (...customers: string[]) => {
    for (const customer of customers)
      await till.getByRole('checkbox', { name: `Select the order of ${customer}` }).click();
  };

  await packAsTeam(till);
  await openAddress(till, '/orders');
  await select(online, paid, unwanted);
  await button(till, 'Batch & assign (3)').click();
  await button(dialog, 'Create batch').click();
  await button(till, 'Stay here').click();
  // A click toggles a checkbox. Selecting the same orders again works only because the selection
  // is empty after the batch has been made.
  await select(online, paid, unwanted);
  await button(till, 'Mark picked').click();
  await expect(dialog.getByText(/^Qty /).first()).toBeVisible();
  await button(dialog, 'Confirm picked').click();

  // The order is cancelled after picking was confirmed but before the batch is packed, so the
  // batch has to shrink from three orders to two.
  await row(till, unwanted, 'Packing').click();
  await button(till, 'Undo sale').click();
  await choice(dialog, /^Cancel the whole order/).click();
  await button(dialog, 'Next').click();
  await expect(dialog.getByText('No stock was taken for this order')).toBeVisible();
  await button(dialog, 'Next').click();
  await choice(dialog, /^Changed mind/).click();
  await expect(till.getByText(/^PIN of /)).toBeVisible();
  // The passcode goes to the keyboard and not into a field, so the prompt must be on the screen
  // first or the keys would be lost.
  await till.keyboard.type(OWNER.passcode);
  await expect(till.getByText("Here's what will happen")).toBeVisible();
  await button(dialog, /^Cancel order/).click();
  await button(dialog, 'Done').click();
  await expect(row(till, unwanted, 'Packing')).toHaveCount(0);

  await goTo(till, `${server.url}/warehouse-list-report`, OWNER);
  await expect(till.getByText('2 orders · Ama Owusu').first()).toBeVisible();
  await button(till, 'Mark packed').click();
  await expect(till.getByText('Batch packed')).toBeVisible();

  await openAddress(till, '/orders');
  await select(online, paid);
  await button(till, 'Lock delivery').click();
  await button(dialog, 'Confirm & lock').click();
  await expect(row(till, paid, 'Out for delivery')).toBeVisible();
  await select(online, paid);
  await button(till, 'Mark delivered').click();
  // The confirmation has the same label as the button that opened it, and last() takes the one
  // further down in the document.
  await button(till, 'Mark delivered').last().click();
  await expect(till.getByText('Marked 2 delivered')).toBeVisible();

  // Looks the orders up again at each poll, by the ids of the sales found at the start.
  const stages = () => orders.map((sale) => store.get('sales', String(sale?.id))?.fulfillment_status);
  await expect.poll(stages, { timeout: 30_000 }).toEqual(['delivered', 'delivered', 'cancelled']);
  const movesOf = (id: unknown) => store.all('inventory_adjustments').filter((move) => move.reference_id === id).length;
  const linesOf = (id: unknown) => store.all('sale_items').filter((line) => line.sale_id === id).length;
  // Each delivered order has one stock move per line, so three lines need exactly three moves.
  // More would mean that stock was taken twice. The cancelled order must have none.
  expect(orders.map((sale) => movesOf(sale?.id))).toEqual([linesOf(orders[0]?.id), linesOf(orders[1]?.id), 0]);

  // A new context shares no storage with the till, so what the manager sees has to come from the
  // server.
  const other = await (await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block' })).newPage();
  await other.goto(server.url);
  await enterOutlet(other, MANAGER);
  await openAddress(other, '/orders');
  // Delivered and cancelled orders are looked for next, so the list must not hide the settled
  // ones.
  await other.getByRole('switch', { name: /^Hide settled/ }).click();
  // The list draws no more rows than are in sight.
  for (const [customer, stage] of [
    [online, 'Delivered'],
    [paid, 'Delivered'],
    [unwanted, 'Cancelled'],
  ] as const) {
    await other.getByRole('searchbox').fill(customer);
    // They may have another of the same stage.
    await expect(row(other, customer, stage).first()).toBeVisible();
  }
});
