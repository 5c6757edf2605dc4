/*
 * Plays the desktop updater to the web application and checks what the page shows and does at each
 * stage of an update. The script added before each test puts a bridge into the page that keeps the
 * application's listener and counts the installs. A test then sends statuses through `report`,
 * acts on the page and reads the count back with `installs`. The release that the server offers is
 * set before the page loads.
 */
import type { Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import type { ElectronApi, ElectronUpdateStatus } from '../src/platform/app/electron-api';
import { expect, test } from './fixtures';
import { signIn } from './sign-in';

/** The page inside a stand-in for the desktop shell, whose updater reports what the test tells it to. */

declare global {
  // `report` is absent until the application has subscribed to the updater.
  var standInShell: { report?: (status: ElectronUpdateStatus) => void; installs: number };
}

let server: TestServer;
test.beforeEach(async ({ page }) => {
  server = await startTestServer({ webFolder: WEB_FOLDER });
  // Runs before the page's own scripts at each load, so a reload sets the count back to 0 and
  // drops the listener.
  await page.addInitScript(() => {
    globalThis.standInShell = { installs: 0 };
    const electronAPI: ElectronApi = {
      isElectron: true,
      async checkForUpdates() {
        return { ok: true };
      },
      async installUpdate() {
        standInShell.installs += 1;
      },
      onUpdateStatus(listener) {
        standInShell.report = listener;
        return () => {};
      },
    };
    // This build names no server, and inside a shell it refuses to guess one: the shell appears once it has chosen.
    const { info } = console;
    console.info = (...line) => {
      // The bridge is put in place before the line is passed on, so it is there for whatever runs
      // after that line.
      if (String(line[0]).startsWith('[API Config]')) Object.assign(globalThis, { electronAPI });
      info(...line);
    };
  });
});
test.afterEach(() => server.stop());

async function report(page: Page, status: ElectronUpdateStatus): Promise<void> {
  // A status sent before the application has subscribed would be lost without an error, because of
  // the `?.` below.
  await page.waitForFunction(() => standInShell.report);
  await page.evaluate((news) => standInShell.report?.(news), status);
}

const installs = (page: Page) => page.evaluate(() => standInShell.installs);

test('the chip follows the installer, and a tap signs out and installs', async ({ page }) => {
  server.release.version = '9.0.0';
  await page.goto(server.url);
  await signIn(page, TINY.cashier);
  await expect(page).toHaveURL(/\/store$/);

  // The chip shows whole percents: 41.6 becomes 42.
  await report(page, { status: 'downloading', percent: 41.6 });
  // Until it can be tapped, touches go to what lies beneath.
  await expect(page.getByText('Downloading update · 42%')).toHaveCSS('pointer-events', 'none');
  await report(page, { status: 'downloaded' });
  await page.getByRole('button', { name: 'Restart to install update' }).click();
  await expect.poll(() => installs(page)).toBe(1);
  // Leaving the store's address is the sign that the tap has also signed the cashier out.
  await expect(page).not.toHaveURL(/\/store$/);
});

test('a required update covers everything, and can be tried again after a failure', async ({ page }) => {
  Object.assign(server.release, { version: '9.0.0', forceUpdate: true });
  await page.goto(server.url);
  const update = page.getByRole('button', { name: 'Update the app now' });
  await expect(update).toBeVisible();

  await report(page, { status: 'available' });
  await update.click();
  // A report that comes too early may not show, so each attempt sends the progress again and gives
  // it half a second.
  await expect(async () => {
    await report(page, { status: 'downloading', percent: 60 });
    await expect(page.getByText('60%', { exact: true })).toBeVisible({ timeout: 500 });
  }).toPass();
  await report(page, { status: 'error', error: 'The disk is full.' });
  await expect(page.getByRole('alert').filter({ hasText: 'The disk is full.' })).toBeVisible();

  await report(page, { status: 'downloaded' });
  await update.click();
  // The button was pressed twice, but only the press after the download may install; a count of 2
  // would mean that the first one did too.
  await expect.poll(() => installs(page)).toBe(1);
});
