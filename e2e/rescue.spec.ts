/*
 * Puts tills through repairs, restores, lost connections and conflicting edits, and counts on the
 * server what became of their sales. Most tests first leave something unsent with sell,
 * sellRefused or a blocked route, then mend the device, and at the end compare salesOf with the
 * number of sales made. killAt adds a page that dies halfway and restarts without a server; it
 * leaves its routes in place, so the test has to lift them with unrouteAll before anything can
 * sync.
 */
import { readFileSync } from 'node:fs';
import type { Browser, Locator, Page } from '@playwright/test';
import { type TestServer, TINY } from '../server/testing';
import { DESKTOP, expect, goTo, openAddress, test } from './fixtures';
import { addToCart, button, cartIsKept, nextCustomer, payBy, salesOf } from './selling';
import { enterOutlet } from './sign-in';

/** Whatever is done to a till to mend it, its unsent sales get to the server. */

const { owner, customerId } = TINY;
const [COCOA] = TINY.products;

// The limits are wide because open alone may take 40 seconds and a test calls it several times.
test.use({ shop: { person: owner, outlet: 'Tiny Shop' }, viewport: DESKTOP, actionTimeout: 30_000 });
test.describe.configure({ timeout: 150_000 });

const alert = (page: Page, name: string) => page.getByRole('alertdialog', { name });
const quickFix = (page: Page) => page.getByRole('dialog', { name: 'Repair this device' });

/** Right after a start or a receipt the application is still on its own way somewhere, and may win. */
const open = (page: Page, path: string, sign: Locator) =>
  expect(async () => {
    // The address is opened again on every try, as waiting longer would not help once the app has
    // moved on to another page.
    await openAddress(page, path);
    await expect(sign).toBeVisible({ timeout: 4000 });
  }).toPass({ timeout: 40_000 });

const openStatus = (page: Page) => open(page, '/settings/sync-status', button(page, 'Restore backup'));
const openTill = (page: Page) => open(page, '/store', button(page, `Add ${COCOA.name}`));

/**
 * Starts from any page and ends after the receipt, ready for the next customer, so calls can
 * follow one another.
 */
async function sell(page: Page): Promise<void> {
  await openTill(page);
  await addToCart(page, COCOA);
  const sheet = await payBy(page, 'Cash');
  await sheet.getByLabel('Amount received').fill('100');
  await button(sheet, 'Complete sale').click();
  await nextCustomer(page);
}

/** A sale that sync no longer sends by itself. */
async function sellRefused(page: Page, server: TestServer): Promise<void> {
  // Only the next transaction is refused. A later retry of the same sale is accepted.
  server.refusals.next('transactions', { code: 'PERMISSION_DENIED', error: 'Not today.' });
  await sell(page);
  await openStatus(page);
  await expect(page.getByText('1 change needs you')).toBeVisible();
}

/**
 * A browser context of its own shares no storage with the first till, so it behaves as a second
 * device.
 */
async function newTill(browser: Browser, server: TestServer): Promise<Page> {
  const page = await (await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block' })).newPage();
  await page.goto(server.url);
  await enterOutlet(page, owner, 'Tiny Shop');
  return page;
}

/**
 * The answer is the title of the alert that must appear, and words is a part of its text. The
 * alert is closed again, so the function can be called several times in a row.
 */
async function restoreFile(page: Page, buffer: Buffer, answer: string, words: string): Promise<void> {
  await button(page, 'Restore backup').click();
  const chooser = page.waitForEvent('filechooser');
  await button(page, 'Choose file').click();
  await (await chooser).setFiles({ name: 'backup.json', mimeType: 'application/json', buffer });
  await expect(alert(page, answer)).toContainText(words);
  await button(alert(page, answer), 'OK').click();
}

test('a backup file takes unsent sales to another till, once', async ({ till, server, browser }) => {
  // Both sales stay on this till. The other till has its own context and is not affected by this
  // route.
  await till.route('**/sync/push', (route) => route.abort());
  await sell(till);
  await sell(till);
  await openStatus(till);
  await button(till, 'Backup pending uploads').click();
  const download = till.waitForEvent('download');
  await button(till, 'Backup').click();
  const file = readFileSync(await (await download).path());
  await expect(alert(till, 'Backup ready')).toContainText('Backed up 2 upload(s)');
  await till.close();

  const other = await newTill(browser, server);
  await openStatus(other);
  // Without its last 50 bytes the file is broken JSON. The next restore still inserts both sales,
  // so the failed one left nothing behind.
  await restoreFile(other, file.subarray(0, -50), 'Restore failed', 'not valid JSON');
  await restoreFile(other, file, 'Backup restored', 'Inserted 2 upload(s).');
  // The same file again adds nothing, which keeps the server at two sales and not four.
  await restoreFile(other, file, 'Backup restored', 'Inserted 0 upload(s), skipped 2 already present.');
  await expect(other.getByText('Everything is saved online')).toBeVisible();
  expect(salesOf(server)).toHaveLength(2);
});

/** Runs the script in the page at the very moment when these words appear. */
const whenItSays = (page: Page, words: string, script: string) =>
  page.evaluate(`new MutationObserver((_changes, observer) => {
    if (!/${words}/.test(document.body.textContent)) return;
    observer.disconnect();
    ${script};
  }).observe(document.body, { subtree: true, childList: true, characterData: true })`);

/** The page dies as soon as it says these words, and finds no server when it starts again. */
async function killAt(page: Page, server: TestServer, words: string, begin: () => Promise<void>): Promise<void> {
  // The watcher is set before the work begins, since the words may stand there only briefly.
  // Leaving for another address ends the page's scripts at that point.
  await whenItSays(page, words, "location.replace('/healthz')");
  await begin();
  await page.waitForURL(/healthz/, { timeout: 30_000 });
  // Has to come after the page has reached healthz, because the pattern matches that address too
  // and would stop the move. The sync-status page stays reachable: the pattern wants a slash right
  // after sync.
  await page.route(/\/(sync|stores|auth)\/|\/health/, (route) => route.abort());
  await goTo(page, server.url, owner);
  await openTill(page);
  await openStatus(page);
}

/**
 * The button that opens the dialog and the one inside it begin with the same words, so the second
 * is looked up within the dialog.
 */
async function repair(page: Page): Promise<void> {
  await button(page, /^Repair this device/).click();
  await button(quickFix(page), 'Repair this device').click();
}

// These are patterns: the middle one stops at whichever of its two texts shows first.
for (const step of ['Refreshing this device', 'Updating this|Installing', 'Saving to local']) {
  test(`a repair killed at "${step}" leaves a till that sells offline and has its sale`, async ({ till, server }) => {
    await sellRefused(till, server);
    await killAt(till, server, step, () => repair(till));
    await expect(till.getByText('1 change needs you')).toBeVisible();
    // Sold while the server is still cut off, next to the refused sale.
    await sell(till);
    await till.unrouteAll();
    await openStatus(till);
    await button(till, 'Retry this upload').click();
    // The refused sale, sent by hand, and the offline one, which goes by itself.
    await expect.poll(() => salesOf(server), { timeout: 30_000 }).toHaveLength(2);
  });
}

test('a till that is repaired with goods in the cart sells them right after', async ({ till, server }) => {
  await openTill(till);
  await addToCart(till, COCOA);
  await openStatus(till);
  await repair(till);
  await expect(till.getByText('Done. You can keep working.')).toBeVisible();
  // Nothing is added to the cart again, so the sale can only succeed if the goods outlived the
  // repair.
  await openTill(till);
  const sheet = await payBy(till, 'Cash');
  await sheet.getByLabel('Amount received').fill('100');
  await button(sheet, 'Complete sale').click();
  await expect.poll(() => salesOf(server), { timeout: 30_000 }).toMatchObject([{ total_cents: COCOA.price }]);
});

test('a till with a wrong clock is told so once, and on the page that says what is saved until it is right', async ({
  till,
}) => {
  let told = 0;
  // Playwright runs this whenever the message gets in the way of a step, so told counts how often
  // it appeared.
  await till.addLocatorHandler(till.getByText("Check this device's date and time"), async () => {
    told++;
    await button(till, 'OK').click();
  });
  const advice = till.getByText('Check the date and time on this device, then try syncing again.');
  await openAddress(till, '/sync');
  // The wrong clock comes first: 20 minutes ahead must show the advice, and the right time must
  // take it away.
  for (const [minutesAhead, isTold] of [
    [20, true],
    [0, false],
  ] as const) {
    await till.clock.setSystemTime(Date.now() + minutesAhead * 60_000);
    await button(till, 'Sync now').click();
    await expect(advice).toBeVisible({ visible: isTold });
  }
  expect(told).toBe(1);
});

test('a tab that syncs and sells while another one repairs loses nothing', async ({ till, server, context }) => {
  await sellRefused(till, server);
  // A second page in the same context, so both tabs work on the same stored data.
  const other = await context.newPage();
  await goTo(other, `${server.url}/settings/sync-status`, owner);
  await openTill(till);
  await addToCart(till, COCOA);
  const sheet = await payBy(till, 'Cash');
  await sheet.getByLabel('Amount received').fill('100');

  // The sale is finished at the moment of the wipe.
  await other.exposeFunction('wiping', () => button(sheet, 'Complete sale').dispatchEvent('click'));
  // The watcher in the repairing tab calls back into the test, which clicks in the selling tab.
  // The click is dispatched directly, without Playwright's usual wait for the button to be ready,
  // so as to hit the moment.
  await whenItSays(other, 'Refreshing this device', 'wiping()');
  await repair(other);
  await expect(other.getByText('Done. You can keep working.')).toBeVisible();
  await nextCustomer(till);
  await sell(till);
  await button(other, 'Retry this upload').click();
  // The refused sale, the one finished during the wipe and the one sold afterwards.
  await expect.poll(() => salesOf(server), { timeout: 30_000 }).toHaveLength(3);
  await expect(other.getByText('Everything is saved online')).toBeVisible();
});

test('a fix that the server asks for waits while a sale is open, also behind the lock', async ({ till, server }) => {
  await openTill(till);
  await addToCart(till, COCOA);
  // The cart must be stored before the page is left, or there would be no open sale to wait for.
  await cartIsKept(till, COCOA.name);
  server.store.change({}, (write) =>
    write.put('store_settings', { store_id: TINY.storeId, store_protocol_version: 1 }),
  );
  // The till has to have had the server's answer first; otherwise the missing dialog would prove
  // nothing.
  const asked = till.waitForResponse(/schema-handshake/);
  await goTo(till, `${server.url}/store`, owner);
  await asked;
  // A dialog lying over the payment sheet would catch this click and fail the step.
  await (await payBy(till, 'Cash')).getByLabel('Amount received').click();
  await expect(till.getByRole('dialog', { name: 'Upgrade this outlet' })).toBeHidden();

  // Away from the sale, the upgrade is offered, and it takes the outlet from version 1 to 2.
  await goTo(till, `${server.url}/settings/sync-status`, owner);
  await button(till.getByRole('dialog', { name: 'Upgrade this outlet' }), 'Upgrade outlet').click();
  await expect(till.getByText('Done. You can keep working.')).toBeVisible();
  expect(server.store.get('store_settings', TINY.storeId)?.store_protocol_version).toBe(2);
});

test('a restore from the server, killed or not, leaves the sale with support', async ({ till, server }) => {
  await sellRefused(till, server);
  // Kept as a function because it runs twice: once to be killed and once to the end.
  const restore = async () => {
    const consent = till.getByRole('checkbox', { name: /^I understand/ });
    await open(till, '/settings/restore-device', consent);
    await consent.click();
    await button(till, 'Restore from server').click();
  };
  await killAt(till, server, 'Installing', restore);
  // The server was out of reach from the kill onwards, so the sale must have been archived before
  // the install began.
  expect(server.store.all('reset_archives')).toMatchObject([{ pack: { counts: { sales: 1 } } }]);
  await till.unrouteAll();
  await restore();
  await button(alert(till, 'Device restored'), 'OK').click({ timeout: 30_000 });
  await sell(till);
  // One sale, the new one. The refused sale is not sent again after the restore; it is in the
  // archive.
  await expect.poll(() => salesOf(server), { timeout: 30_000 }).toHaveLength(1);
});

test('two tills edit one customer: the review names both values, and then they agree', async ({
  till,
  server,
  browser,
}) => {
  const other = await newTill(browser, server);
  const moveTo = async (page: Page, town: string) => {
    await openAddress(page, `/customer/${customerId}`);
    await button(page, 'More for this customer').click();
    await page.getByRole('menuitem', { name: 'Edit details' }).click();
    await page.getByLabel('Town', { exact: true }).fill(town);
    await button(page, 'Save').click();
    await expect(page.getByRole('dialog')).toBeHidden();
  };
  // Holds back both directions, so this till neither sends its edit nor learns of the other one.
  await till.route('**/sync/{push,pull}', (route) => route.abort());
  await moveTo(till, 'Kumasi');
  await moveTo(other, 'Tamale');
  // Tamale must be on the server before the first till is let through, or there might be no
  // conflict to decide.
  await expect.poll(() => server.store.get('customers', customerId)?.town).toBe('Tamale');
  await till.unrouteAll();

  await openAddress(till, '/sync');
  await button(till, 'Sync now').click();
  await button(till, 'Compare and decide').click({ timeout: 60_000 });
  await expect(till.getByText('On this phone the town is “Kumasi”. The saved version is “Tamale”.')).toBeVisible();
  await button(till, /^Keep this phone’s version/).click();
  await button(till, 'Confirm').click();
  await expect(till.getByText('Nothing needs review')).toBeVisible();
  // The other till is still on the customer's page and must show the decision without being
  // reloaded.
  await expect(other.getByText(/Kumasi/).first()).toBeVisible({ timeout: 20_000 });
});
