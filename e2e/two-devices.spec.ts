/*
 * Runs the built app in one or two browser contexts against a real server and checks that renamed
 * shelf labels reach it through lost networks, restarts, bad answers and refusals. Before each
 * test a fresh server gets two labels, and each device signs in and loads both screens while all
 * is well. A test then arranges the trouble, renames through the form, reads the sync screen, and
 * looks in the server's store for what arrived. The server variable is shared by the helpers and
 * the clean-up, so a test that restarts the server must assign the new one to it.
 */
import type { Browser, BrowserContext, Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { expect, openAddress, test } from './fixtures';
import { signIn } from './sign-in';

/** Devices of one outlet rename its shelf labels, and the server isn't always well. */

const { storeId, cashier } = TINY;
/**
 * Fixed ids let a test look a label up in the store after its name has changed.
 */
const DRINKS = 'a0000000-0000-4000-8000-000000000001';
const SOAP = 'a0000000-0000-4000-8000-000000000002';

let server: TestServer;
let dataFolder: string;

test.beforeEach(async () => {
  // Each test has its own output folder, so no data carries over, while a server restarted within
  // a test finds what the first one wrote.
  dataFolder = test.info().outputPath('server');
  server = await startTestServer({ webFolder: WEB_FOLDER, dataFolder });
  server.store.change({}, (write) => {
    write.put('product_categories', { id: DRINKS, store_id: storeId, name: 'Drinks', is_active: true });
    write.put('product_categories', { id: SOAP, store_id: storeId, name: 'Soap', is_active: true });
    // Given before anybody signs in, so the devices start out with the role.
    write.put('store_members', { id: cashier.memberId, role: 'manager' });
  });
});
test.afterEach(() => server.stop());

/**
 * A context has its own storage, so it stands for a device. The sync screen is opened once here
 * and left again, which also makes sure that nothing waits to upload when the test begins.
 */
async function openDevice(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await page.goto(`${server.url}/categories`);
  await signIn(page, cashier);
  await expect(label(page, 'Drinks')).toBeVisible();
  // Its code must be here before the network goes.
  await show(page, 'Sync');
  await expect(page.getByText('Everything is saved online')).toBeVisible();
  await show(page, 'Shelves');
  await expect(label(page, 'Drinks')).toBeVisible();
  return page;
}

const openTwoDevices = (browser: Browser) =>
  Promise.all([browser.newContext().then(openDevice), browser.newContext().then(openDevice)]);

/**
 * Exact, because "Change Soap" would otherwise also find "Change Soap and bleach".
 */
const label = (page: Page, name: string) => page.getByRole('button', { name: `Change ${name}`, exact: true });

const count = (page: Page, name: string) => page.getByRole('group', { name });

/** A sheet that has just closed takes its own step back in the history, which may undo this one. */
const show = (page: Page, title: 'Sync' | 'Shelves') =>
  expect(async () => {
    // The navigation is inside the retried block and the heading gets only a second, so an address
    // that was undone is soon opened again.
    await openAddress(page, title === 'Sync' ? '/sync' : '/categories');
    await expect(page.getByRole('heading', { name: title }).first()).toBeVisible({ timeout: 1000 });
  }).toPass();

/** Ends on the sync screen, which says what became of it. */
async function rename(page: Page, from: string, to: string): Promise<void> {
  await show(page, 'Shelves');
  await label(page, from).click();
  await page.getByRole('menuitem', { name: 'Rename' }).click();
  await page.getByLabel('Shelf name').fill(to);
  await page.getByRole('button', { name: 'Save' }).click();
  // The new name must show on this device first, with or without a server. The dialog must be gone
  // before the next navigation.
  await expect(label(page, to)).toBeVisible();
  await expect(page.getByRole('dialog')).toBeHidden();
  await show(page, 'Sync');
}

/** How often the server has written each label. */
const timesWritten = () => [DRINKS, SOAP].map((id) => Number(server.store.get('product_categories', id)?.version));

test('what one device changes shows on the other within ten seconds', async ({ browser }) => {
  const [here, there] = await openTwoDevices(browser);
  await rename(here, 'Drinks', 'Cold drinks');
  // The other device is neither reloaded nor touched; it still stands on the shelves where it was
  // opened.
  await expect(label(there, 'Cold drinks')).toBeVisible({ timeout: 10_000 });
});

test('devices without a network both go on, and agree when it is back', async ({ browser }) => {
  const [here, there] = await openTwoDevices(browser);
  const before = timesWritten();
  // Both go offline before either renames, so neither can hear of the other's change early.
  for (const page of [here, there]) await page.context().setOffline(true);
  await rename(here, 'Drinks', 'Cold drinks');
  await rename(there, 'Soap', 'Soap and bleach');
  for (const page of [here, there]) await expect(page.getByText('1 change waiting to upload')).toBeVisible();

  for (const page of [here, there]) await page.context().setOffline(false);
  for (const page of [here, there]) {
    await expect(page.getByText('Everything is saved online')).toBeVisible();
    await show(page, 'Shelves');
    await expect(label(page, 'Cold drinks')).toBeVisible();
    await expect(label(page, 'Soap and bleach')).toBeVisible();
  }
  // One write for each label: versions of 1 and 1 must become 2 and 2. A change uploaded twice and
  // written twice would show here, though the names would look right.
  expect(timesWritten()).toEqual(before.map((times) => times + 1));
});

test('a server that was down gets by itself what was done meanwhile', async ({ context }) => {
  const page = await openDevice(context);
  await server.stop();
  await rename(page, 'Drinks', 'Cold drinks');
  await expect(page.getByText('1 change waiting to upload')).toBeVisible();

  // The open page keeps calling the address it was loaded from, so the new server must take the
  // same port, and the same folder to know the labels and the sign-in.
  server = await startTestServer({ webFolder: WEB_FOLDER, dataFolder, port: Number(new URL(server.url).port) });
  await expect(page.getByText('Everything is saved online')).toBeVisible();
  expect(server.store.get('product_categories', DRINKS)?.name).toBe('Cold drinks');
});

test('a server that answers nonsense is named, and gets the change by itself later', async ({ context }) => {
  const page = await openDevice(context);
  // Set only now, so that it meets the push of the rename and not one from the signing in.
  server.faults.next('/sync/push', { kind: 'not-json' });
  await rename(page, 'Drinks', 'Cold drinks');
  await expect(page.getByText('1 change waiting to upload')).toBeVisible();
  await expect(page.getByText('Something else answered in place of the server')).toBeVisible();
  // Nothing is pressed to try again; the longer wait leaves room for the device's own next
  // attempt.
  await expect(page.getByText('Everything is saved online')).toBeVisible({ timeout: 25_000 });
  expect(server.store.get('product_categories', DRINKS)?.name).toBe('Cold drinks');
});

test('a server that asks for a pause gets it, and the till goes on meanwhile', async ({ context }) => {
  const page = await openDevice(context);
  const pushedAt: number[] = [];
  // Listens before the rename, so that the refused push is the first time in the list.
  page.on('request', (request) => request.url().endsWith('/sync/push') && pushedAt.push(Date.now()));
  server.faults.next('/sync/push', { kind: 'rate-limited', waitSeconds: 6 });
  await rename(page, 'Drinks', 'Cold drinks');
  await expect(page.getByText('The server is busy')).toBeVisible();
  await rename(page, 'Soap', 'Soap and bleach');
  // The second rename is made during the pause and joins the first in the queue.
  await expect(count(page, 'Pending: 2')).toBeVisible();

  await expect(page.getByText('Everything is saved online')).toBeVisible({ timeout: 45_000 });
  // With fewer than two pushes nextAt stays 0 and the difference is negative, so the test fails.
  // Otherwise the six seconds asked for must lie between the first two.
  const [refusedAt = 0, nextAt = 0] = pushedAt;
  expect(nextAt - refusedAt).toBeGreaterThanOrEqual(6000);
});

test('a change that the server refuses is counted and explained, and holds up no other', async ({ context }) => {
  const page = await openDevice(context);
  // Only the next write to this table is refused, so the rename of the soap goes through.
  server.refusals.next('product_categories', { code: 'PERMISSION_DENIED', error: 'You may not rename shelves.' });
  await rename(page, 'Drinks', 'Cold drinks');
  await expect(page.getByText('1 change needs you')).toBeVisible();
  await rename(page, 'Soap', 'Soap and bleach');
  await expect.poll(() => server.store.get('product_categories', SOAP)?.name).toBe('Soap and bleach');
  // A refused change is counted apart: it neither waits any longer nor counts as failed.
  for (const text of ['Pending: 0', 'Failed: 0', 'Needs review: 1']) await expect(count(page, text)).toBeVisible();
});
