/*
 * Works through a return, a stock count and a price change mostly by keyboard, and checks where
 * the focus stands after each step. It runs over the demo wholesale outlet in a window low enough
 * to make lists scroll. Besides reaching a control, the tests check that focus survives a button
 * that runs out, a menu that leads to another page, and typing that is faster than the page.
 */
import type { Locator } from '@playwright/test';
import { OWNER } from '../server/demo/people';
import { expect, goTo, openAddress, test } from './fixtures';
import { button } from './selling';

// A low window, where most texts scroll.
test.use({
  shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' },
  viewport: { width: 1440, height: 520 },
});

test('goods are taken back without a mouse', async ({ till, server }) => {
  // Stops at the control, or after 60 presses so that an unreachable one cannot loop forever; the
  // expectation at the end then fails.
  const tabTo = async (control: Locator) => {
    const isThere = () => control.evaluate((element) => element === document.activeElement);
    for (let presses = 0; presses < 60 && !(await isThere()); presses += 1) await till.keyboard.press('Tab');
    await expect(control).toBeFocused();
  };
  const outletId = server.store.all('stores').find(({ name }) => String(name).startsWith('Adom Wholesale'))?.id;
  // The latest row in the store's order that was paid in cash, needs no fulfilment and has a total
  // above zero.
  const sale = server.store
    .ofOutlet('sales', String(outletId))
    .findLast(
      (row) =>
        row.fulfillment_status === 'not_required' &&
        row.payment_method === 'cash' &&
        row.buyer_payment_status === 'paid' &&
        Number(row.total_cents) > 0,
    );
  await goTo(till, `${server.url}/order-history-report?saleId=${sale?.id}`, OWNER);
  await button(till, 'Undo sale').press('Enter');
  await tabTo(till.getByRole('radio', { name: 'Return some items' }));
  await till.keyboard.press('Enter');
  // The choice is gone with its step, so the focus must have moved to the heading of the next one.
  await expect(till.getByRole('heading', { name: 'Pick items & quantity' })).toBeFocused();

  const more = till.getByRole('button', { name: /^Increase / }).first();
  await tabTo(more);
  // Raises the quantity to its limit, at which the button counts as disabled. It must keep the
  // focus even so, and one more Enter must leave the quantity alone.
  while (await more.isEnabled()) await till.keyboard.press('Enter');
  await expect(more).toBeFocused();
  const quantity = till.getByRole('textbox', { name: /^Quantity for / }).first();
  const all = await quantity.inputValue();
  await till.keyboard.press('Enter');
  await expect(quantity).toHaveValue(all);
  await tabTo(button(till, 'Next'));
});

test('the products of a count scroll, and a menu over the page leads into it', async ({ till }) => {
  await openAddress(till, '/stockloom/count');
  await button(till, 'Product row 1').press('Enter');
  const first = till.getByRole('dialog').getByRole('button', { name: /^Aburi spring water 1\.5 l/ });
  await expect(first).toBeInViewport();
  // The wheel turns whatever lies under the pointer, so the pointer has to be over the list first.
  await first.hover();
  await till.mouse.wheel(0, 2000);
  await expect(first).not.toBeInViewport();
  await till.keyboard.press('Escape');

  await button(till.getByRole('navigation'), 'Inventory').press('Enter');
  await button(till.getByRole('dialog', { name: 'Inventory' }), 'Stock').press('Enter');
  await expect(till).toHaveURL(/\/stockloom$/);
  // The page as a whole: Tab goes on to its first control, and past none of the menu's.
  await expect(till.locator(':focus').getByRole('heading', { name: 'Stock', exact: true })).toBeVisible();
});

test('a price has every digit that is typed, the first right after Tab too', async ({ till }) => {
  const kola = 'Kola Star 500 ml';
  await openAddress(till, '/merchant/price-update');
  await till.getByRole('searchbox').fill(kola);
  await till.getByRole('checkbox', { name: new RegExp(`^${kola}`) }).click();
  await button(till, 'One by one').click();
  // Starts one field before the sell price, so that Tab is what leads into it.
  await till.getByRole('textbox', { name: `${kola} Piece buy cost` }).focus();
  // As on a busy machine, the first digit comes before the page's own timers.
  await till.clock.install();
  // From here the page's timers stand still until runFor moves them on. The 9 is typed before any
  // of them fires and 500 after 100 ms of them. A timer that selected the field's text late would
  // let 500 replace the 9, and the field would not read 9500.
  await till.clock.pauseAt(Date.now() + 60_000);
  await till.keyboard.press('Tab');
  await till.keyboard.press('9');
  await till.clock.runFor(100);
  await till.keyboard.type('500');
  await expect(till.getByRole('textbox', { name: `${kola} Piece sell price` })).toHaveValue('9500');
});
