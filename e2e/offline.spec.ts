/*
 * Cuts a till off from its server in several ways and checks that selling goes on: the server is
 * stopped, the browser is set offline, requests are held back or given foreign answers. Tests that
 * reload or sign in without the server first wait for the service worker, since it then has to
 * serve the application by itself. The faults are set on the running test server, and the results
 * are read from the page or from the sales that reach the server. The test of the renewed session
 * starts a server of its own, because it needs a clock that it can move.
 */
import type { Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, TINY } from '../server/testing';
import { expect, stepsAreDone, test } from './fixtures';
import { addToCart, button, nextCustomer, payBy, salesOf } from './selling';
import { locked, signIn, signOut, unlock } from './sign-in';

/** A till that has been online once goes on without its server, and takes it up again when it is back. */

test.use({ serviceWorkers: 'allow' });

const { cashier, owner } = TINY;

/** From now on the whole application is on the device. */
const isInstalled = (page: Page) => page.evaluate(() => navigator.serviceWorker.ready);

/**
 * A name given as a string matches any part of the accessible name, whatever its case, so a dialog
 * with a longer title is found too.
 */
const dialog = (page: Page, name: string) => page.getByRole('alertdialog', { name });

test('after a reload without the server the passcode opens the till with all it holds', async ({
  till: page,
  server,
}) => {
  await isInstalled(page);
  // Stopping comes after the installation: the reload below has nothing but the service worker to
  // answer it.
  await server.stop();
  await page.reload();
  await expect(locked(page)).toContainText(cashier.first);
  await page.keyboard.type(cashier.passcode);
  await expect(locked(page)).toBeHidden();
  // A product on sale shows that the catalogue was kept on the device, not only the name and the
  // passcode.
  await expect(page.getByRole('button', { name: `Add ${TINY.products[0].name}` })).toBeVisible();
});

test('without a network the passcode signs in, and the third wrong one locks for a minute', async ({ till: page }) => {
  await isInstalled(page);
  await page.context().setOffline(true);
  await signOut(page);
  await signIn(page, cashier);
  await expect(page).toHaveURL(/\/store$/);
  await signOut(page);
  // The first wrong passcode is one that does belong to somebody, only not to this cashier. The
  // loop adds the second and the third.
  await signIn(page, { ...cashier, passcode: owner.passcode });
  for (const passcode of ['111111', '222222']) {
    // Each turn waits for the refusal of the passcode before it: 111111 is typed after the first
    // refusal and 222222 after the second, so the lock shows up only after the loop.
    await expect(dialog(page, 'Incorrect Passcode')).toBeVisible();
    await page.getByRole('button', { name: 'OK' }).click();
    await page.keyboard.type(passcode);
  }
  await expect(dialog(page, 'Too Many Attempts')).toContainText('try again in 1 minute');
  await page.getByRole('button', { name: 'OK' }).click();
  // During the lock even the right passcode is refused, with the same message.
  await page.keyboard.type(cashier.passcode);
  await expect(dialog(page, 'Too Many Attempts')).toBeVisible();
});

test('the browser’s Back signs nobody out who works offline, not even to a page from before a reload', async ({
  till: page,
}) => {
  await isInstalled(page);
  await page.getByRole('link', { name: 'Customers' }).click();
  await expect(page).toHaveURL(/customers/);
  await page.reload();
  await unlock(page, cashier);
  await page.context().setOffline(true);
  await signOut(page);
  await signIn(page, cashier);
  await expect(page).toHaveURL(/\/store$/);
  await stepsAreDone(page);
  await page.goBack();
  // The click waits for a button that can be pressed, so a lock or a sign-in page after Back would
  // fail here, whatever the address says.
  await page.getByRole('button', { name: `Add ${TINY.products[0].name}` }).click();
  await expect(page).toHaveURL(/\/store$/);
});

test.describe('before the application is on the device', () => {
  // Overrides the setting at the top for this group: without a service worker, code that hasn't
  // been loaded yet can't be had offline.
  test.use({ serviceWorkers: 'block' });

  test('a page that can’t be fetched leads back to the open sale', async ({ till: page }) => {
    const [{ name }] = TINY.products;
    await addToCart(page, { name });
    await page.context().setOffline(true);
    await page.getByRole('link', { name: 'Customers' }).click();
    await button(page, 'Start again').click();
    await expect(page).toHaveURL(/\/store$/);
    await expect(button(page, 'Checkout')).toBeEnabled();
  });
});

test('with a token that ran out and a network that swallows everything, the till opens in seconds', async ({
  till: page,
  server,
}) => {
  await isInstalled(page);
  await page.evaluate(() => localStorage.setItem('qivo_secure_auth_token', 'expired'));
  // Requests are held for two minutes instead of failing at once, as they would with a stopped
  // server. This has to be in place before the reload, whose first calls are to run into it.
  server.faults.always(/^\/(auth|healthz|settings|stores|sync)/, { kind: 'slow', ms: 120_000 });
  await page.reload();
  // Each of these waits is shorter than the time that a request is given.
  await expect(page).toHaveURL(/\/auth\/login$/);
  await signIn(page, cashier);
  const withoutServer = page.getByRole('button', { name: 'Try Offline' });
  await expect(withoutServer).toBeVisible();
  await expect(page.getByLabel('Loading Vesk POS')).toBeHidden();
  await withoutServer.click();
  await expect(page).toHaveURL(/\/store$/);
});

test('a session that ran out in two tabs is renewed once', async ({ page, context }) => {
  // The server's clock reads this variable at each call, so raising it later moves the time on
  // without a restart.
  let aheadMs = 0;
  const server = await startTestServer({ webFolder: WEB_FOLDER, now: () => new Date(Date.now() + aheadMs) });
  await page.goto(server.url);
  await signIn(page, cashier);
  await expect(page).toHaveURL(/\/store$/);
  await isInstalled(page);
  // A page of the same context shares its storage with the first, as two tabs of one browser do.
  const other = await context.newPage();
  await other.goto(server.url);
  await locked(other).waitFor();
  const renewals: string[] = [];
  // Listening on the context catches the requests of both tabs.
  context.on('request', (request) => {
    if (request.url().endsWith('/auth/refresh')) renewals.push(request.url());
  });
  // A sync of the old pages would begin a renewal that their end cuts off.
  for (const tab of [page, other]) await tab.goto('about:blank');
  // One day ahead, and only once both tabs have left the application.
  aheadMs = 24 * 60 * 60_000;
  // Long enough for both to ask.
  server.faults.always('/auth/refresh', { kind: 'slow', ms: 3000 });
  // Both start together, so the second finds the session expired while the first is still waiting
  // for its renewal.
  await Promise.all([page, other].map((tab) => tab.goto(`${server.url}/sync`)));
  for (const tab of [page, other]) {
    await tab.bringToFront();
    await unlock(tab, cashier);
    await expect(tab.getByText('SessionOnline')).toBeVisible();
  }
  expect(renewals).toHaveLength(1);
  await server.stop();
});

test('a network that answers everything with its own sign-in page stops no sale and signs nobody out', async ({
  till: page,
  server,
}) => {
  await addToCart(page, TINY.products[0]);
  // The pattern fits any path, so from here until the faults are cleared no call gets a real
  // answer.
  server.faults.always(/./, { kind: 'not-json', status: 403 });
  await payBy(page, 'Cash').then((sheet) => button(sheet, 'Exact cash').click());
  await nextCustomer(page);
  await page.getByRole('link', { name: 'Customers' }).click();
  await expect(page.getByText('+233240000099').first()).toBeVisible();
  server.faults.clear();
  await page.getByRole('button', { name: /^Sync/ }).first().click();
  // The sale was made while the server couldn't be reached, so it arrives only with the sync, some
  // time after the press.
  await expect.poll(() => salesOf(server).length).toBe(1);
  await expect(page).toHaveURL(/\/customers/);
});
