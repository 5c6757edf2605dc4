/*
 * Gives the cashier another role in the server's store and opens the till's address, to see where
 * such a person lands and what they may do. The role is written before the page is opened, so that
 * it holds from the first look.
 */
import { TINY } from '../server/testing';
import { expect, goTo, PHONE, test } from './fixtures';
import { addToCart, button, paymentSheet, salesOf, showCart } from './selling';

test.use({ viewport: PHONE });

const [COCOA] = TINY.products;

test('a storekeeper lands on the till, hears that they may not sell, and finds no locked door in the bar', async ({
  till,
  server,
}) => {
  server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'storekeeper' }));
  await goTo(till, `${server.url}/store`, TINY.cashier);
  await expect(till.getByRole('tab', { name: /^(Orders|Customers)/ })).toHaveCount(0);
  await expect(till.getByRole('tab').first()).toBeVisible();
  // A hand that is quicker than the till's look at the rights gets goods into the cart, and no further.
  await addToCart(till, COCOA);
  // If the refusal is already on the screen, its OK button is visible and the cart needn't be
  // opened. Otherwise opening the cart has to bring the message.
  if (await button(till, 'OK').isHidden()) await showCart(till);
  await expect(till.getByText(/Your job here doesn’t include selling/).first()).toBeVisible();
  await till.screenshot({ path: test.info().outputPath('storekeeper.png') });
  await expect(paymentSheet(till)).toBeHidden();
  // The server's records are asked too: a hidden payment sheet alone wouldn't prove that nothing
  // was sold.
  expect(salesOf(server)).toEqual([]);
});

test('somebody without a job opens what a role pack adds, and lands on Home from the till', async ({
  till,
  server,
}) => {
  // The rights come from the pack alone and concern orders, so the till's address has to lead to
  // Home.
  const withoutJob = { role: 'team_member', invited_by: TINY.owner.id, pack_rights: ['orders:read', 'orders:fulfill'] };
  server.store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, ...withoutJob }));
  await goTo(till, `${server.url}/store`, TINY.cashier);
  await expect(till).toHaveURL(/\/home$/);
  await till.getByRole('tab', { name: /^Orders/ }).click();
  await expect(till.getByRole('heading', { name: 'Orders', exact: true })).toBeVisible();
});
