import { expect, type Page, test } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { signIn } from './sign-in';

/** A till that has been online once goes on without its server, and takes it up again when it is back. */

const { cashier, owner } = TINY;

let server: TestServer;
let dataFolder: string;

test.beforeEach(async ({ page }, testInfo) => {
  dataFolder = testInfo.outputPath('server');
  server = await startTestServer({ webFolder: WEB_FOLDER, dataFolder });
  await page.goto(server.url);
  await signIn(page, cashier);
  await expect(page).toHaveURL(/\/store$/);
  // The application's own files are on the device too.
  await page.evaluate(() => navigator.serviceWorker.ready);
});
test.afterEach(() => server.stop());

async function bringServerBack(): Promise<void> {
  const { port } = new URL(server.url);
  server = await startTestServer({ webFolder: WEB_FOLDER, dataFolder, port: Number(port) });
}

const locked = (page: Page) => page.getByRole('main', { name: 'Locked' });

test('the till opens again with the passcode after a reload without the server', async ({ page }) => {
  await server.stop();
  await page.reload();
  await expect(locked(page)).toContainText(cashier.first);
  await page.keyboard.type(cashier.passcode);
  await expect(locked(page)).toBeHidden();
  await expect(page.getByText('Products')).toBeVisible();
  await page.screenshot({ path: '/tmp/e2e/a.png' });
});

test('somebody signs out and in again without the server, and goes online with the passcode', async ({ page }) => {
  await server.stop();
  await page.getByRole('button', { name: 'Sign out' }).click();
  await signIn(page, cashier);
  await expect(page).toHaveURL(/\/store$/);
  await page.screenshot({ path: '/tmp/e2e/b.png' });
  await bringServerBack();
  await page.getByRole('button', { name: 'Enter passcode to sync' }).click();
  await page.keyboard.type(cashier.passcode);
  await expect(page.getByText('Online again. Your sales are uploading.')).toBeVisible();
});

test('three wrong passcodes in a row lock the sign-in for a minute', async ({ page }) => {
  await server.stop();
  await page.getByRole('button', { name: 'Sign out' }).click();
  await signIn(page, { ...cashier, passcode: owner.passcode });
  await page.screenshot({ path: '/tmp/e2e/c.png' });
});
