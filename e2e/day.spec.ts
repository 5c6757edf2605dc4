/*
 * Follows one cash sale of ₵45.00 from the till to the server, through a day spent mostly without
 * a network. The till sells offline, shows the money as not yet synced and takes the count of the
 * drawer; only then does the network return and the cash-up upload. Each step builds on the one
 * before, so their order matters.
 */
import { TINY } from '../server/testing';
import { expect, goTo, PHONE, test } from './fixtures';
import { addToCart, button, nextCustomer, payBy, receipt } from './selling';

/** A cashier's day, from its start to the count of the drawer. */

test.use({ serviceWorkers: 'allow' });

test('a cashier starts the day, sells offline, ends it and counts', async ({ till, server, context }) => {
  await button(till, 'Start day').click();
  // An active worker need not control this page yet, so both are awaited before the network goes.
  await till.evaluate(() => navigator.serviceWorker.ready);
  await till.waitForFunction(() => navigator.serviceWorker.controller);
  await context.setOffline(true);
  await addToCart(till, TINY.products[0]);
  await payBy(till, 'Exact cash');
  await expect(receipt(till)).toBeVisible();
  await nextCustomer(till);

  await till.setViewportSize(PHONE);
  await till.getByRole('tab', { name: 'Home' }).click();
  await expect(till.getByRole('group', { name: 'My net sales ₵45.00' })).toBeVisible();
  await expect(till.getByRole('group', { name: 'My money in ₵45.00' })).toContainText('1 not yet synced');
  await button(till, 'Cash ₵45.00').click();
  await expect(till.getByText(/Cash\s· Not yet synced/)).toBeVisible();
  await till.goBack();

  await button(till, 'End day').click();
  await expect(till.getByRole('group', { name: 'Expected cash ₵45.00' })).toBeVisible();
  await till.getByLabel('Cash counted').fill('42.5');
  // 45.00 expected less 42.50 counted leaves 2.50 short.
  await expect(till.getByText('₵2.50 short')).toBeVisible();
  // Two quick presses must save one cash-up: the match below fails if the server holds a second
  // row.
  await button(till, 'Save cash up').dblclick();
  await expect(till.getByText('Saved. It will upload when you are online.')).toBeVisible();
  await till.goBack();
  await expect(button(till, 'Start day')).toBeVisible();

  await context.setOffline(false);
  // The server keeps cents, so the 42.5 that was typed arrives as 4250.
  await expect
    .poll(() => server.store.all('cash_ups'), { timeout: 20_000 })
    .toMatchObject([{ cash_counted_cents: 4250, cash_expected_cents: 4500, server_expected_cents: 4500 }]);

  for (const address of ['day-close-report', 'staff-cash-ups-report']) {
    await goTo(till, `${server.url}/${address}`, TINY.cashier);
    await expect(till.getByText('You need a manager permission to open this report.')).toBeVisible();
    await expect(till).toHaveURL(`${server.url}/reports`);
  }
});
