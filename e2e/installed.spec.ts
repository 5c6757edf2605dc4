/*
 * Exercises the service worker with real builds: loading without a network, repair of a damaged
 * cache, the change to a new release, the keeping of pictures. Each test serves its own copy of
 * the web folder, so it can rename, remove and reseal files without touching the build. `install`
 * brings a page to the point where the worker is ready, and `publishNextRelease` then puts a
 * different release on the same server. A faked clock stands in for the minutes that the
 * application would wait.
 */
import {
  cpSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { sealRelease } from '../scripts/web/release';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { expect, test } from './fixtures';
import { signIn as signInAs } from './sign-in';

/** The application as a browser keeps it: without a network, and from one release to the next. */

test.use({ serviceWorkers: 'allow' });
// Each loads the application several times, and once or twice all of it.
test.slow();

const SCRIPTS = '_expo/static/js/web';
/**
 * The cache for pictures, apart from those of the releases; it has to outlive them.
 */
const IMAGES = 'vesk-pos-cdn-v1';

let folder: string;
let server: TestServer;

test.beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'pos-release-'));
  cpSync(WEB_FOLDER, folder, { recursive: true });
  server = await startTestServer({ webFolder: folder });
});
test.afterEach(async () => {
  await server.stop();
  rmSync(folder, { recursive: true });
});

const signIn = (page: Page) => page.getByRole('button', { name: 'Sign in', exact: true });
/**
 * The release that the open page was built from, which may be older than the one on the server.
 */
const releaseOf = (page: Page) => page.evaluate(() => document.documentElement.dataset.release);
const caches = (page: Page) => page.evaluate(() => window.caches.keys());

async function install(page: Page): Promise<void> {
  // The clock must be faked before the page loads, or timers that are already set would run on
  // real time.
  await page.clock.install();
  await page.goto(server.url);
  await signIn(page).waitFor();
  // The browser takes the application once nobody has signed in for two minutes.
  const count = () => page.evaluate(async () => (await navigator.serviceWorker.getRegistrations()).length);
  // Each attempt moves the clock on by another 2 minutes and 1 second, so a first jump that comes
  // too early does no harm.
  await expect.poll(() => page.clock.fastForward('02:01').then(count)).toBe(1);
  await page.evaluate(() => navigator.serviceWorker.ready);
}

/** By itself, a page looks for a new release every five minutes. */
const lookForRelease = (page: Page) => page.clock.fastForward('05:01');

/** Every script of the release on the server gets another name and content. */
function publishNextRelease(): void {
  // They name each other with their folder.
  const renamed = (text: string) => text.replaceAll(`${SCRIPTS}/`, `${SCRIPTS}/next-`);
  // The names are read once, before the loop, so a file that has been renamed isn't met a second
  // time.
  for (const name of readdirSync(join(folder, SCRIPTS))) {
    const file = join(folder, SCRIPTS, name);
    writeFileSync(file, renamed(readFileSync(file, 'utf8')));
    renameSync(file, join(folder, SCRIPTS, `next-${name}`));
  }
  const page = join(folder, 'index.html');
  writeFileSync(page, renamed(readFileSync(page, 'utf8')));
  // Comes last, since the seal has to cover the final names and contents.
  sealRelease(folder);
}

test('opens without a network after one visit', async ({ page, context }) => {
  await install(page);
  // With the server gone, whatever loads from here on comes from what the browser has kept.
  await server.stop();

  await page.reload();
  await signIn(page).click();
  await expect(page.getByLabel('Mobile number')).toBeVisible();

  const another = await context.newPage();
  // An address that was never visited, with a query besides, has to open from the same kept
  // application.
  await another.goto(`${server.url}/auth/login?from=mail`);
  await expect(another.getByLabel('Mobile number')).toBeVisible();
});

test('opens without a network again, once a power cut has broken what was kept for it', async ({
  playwright,
  launchOptions,
}, testInfo) => {
  // The profile lies in a folder on disk, so that what is kept outlasts the closing of the
  // browser.
  const profile = testInfo.outputPath('profile');
  const start = async () => {
    const browser = await playwright.chromium.launchPersistentContext(profile, launchOptions);
    return browser.newPage();
  };
  const before = await start();
  await install(before);
  // The browser must have let go of its files before one of them is cut.
  await before.context().close();
  const files = readdirSync(profile, { recursive: true, encoding: 'utf8' });
  const index = files.find((file) => file.includes('CacheStorage') && basename(file) === 'index');
  // Leaves the cache's index with 0 bytes. If none was found, the path is that of the profile
  // folder, and cutting that fails the test.
  truncateSync(join(profile, index ?? ''));

  const page = await start();
  await page.goto(server.url);
  // The server has to stay up until the start page is kept again; stopped sooner, there would be
  // nothing to reload.
  await expect.poll(() => page.evaluate(async () => Boolean(await window.caches.match('/')))).toBe(true);
  await server.stop();
  await page.reload();
  await expect(signIn(page)).toBeVisible();
  await page.context().close();
});

test('takes a new release whole, and a page keeps its own until it is loaded anew', async ({ page }) => {
  await install(page);
  // Creates the picture cache empty, to see at the end that clearing away the old release spares
  // it.
  await page.evaluate((name) => window.caches.open(name), IMAGES);
  const first = await releaseOf(page);

  publishNextRelease();
  // One script is moved out of its folder, so the new release is announced but can't be fetched
  // whole.
  const [missing = ''] = readdirSync(join(folder, SCRIPTS));
  renameSync(join(folder, SCRIPTS, missing), join(folder, missing));
  // Listened for before the clock moves, or the 404 could pass unnoticed.
  const refused = page.context().waitForEvent('response', (response) => response.status() === 404);
  await lookForRelease(page);
  await refused;
  await page.reload();
  await signIn(page).waitFor();
  // Even a reload stays with the first release, as the incomplete one must not be used in part.
  expect(await releaseOf(page)).toBe(first);

  renameSync(join(folder, missing), join(folder, SCRIPTS, missing));
  const offer = page.getByRole('button', { name: 'Update now' });
  // Every attempt moves the clock past another look for a release, as the one before may have come
  // too soon.
  await expect(async () => {
    await lookForRelease(page);
    await expect(offer).toBeVisible({ timeout: 5000 });
  }).toPass();
  // The server has none of its files any more.
  await signIn(page).click();
  await expect(page.getByLabel('Mobile number')).toBeVisible();
  expect(await releaseOf(page)).toBe(first);

  await offer.click();
  // The page may be asked just as it goes.
  await expect.poll(() => releaseOf(page).catch(() => first)).not.toBe(first);
  await expect(page.getByLabel('Mobile number')).toBeVisible();
  // Two caches are left: the pictures and the release that is now open. The first release's cache
  // has to be gone.
  await expect.poll(() => caches(page)).toEqual([IMAGES, `vesk-release-${await releaseOf(page)}`]);
});

test('keeps the image server’s pictures that were shown, and nothing else of it', async ({ page }) => {
  // Answers every path with the same tiny picture; only status and caching differ. `/missing`
  // gives 404, `/passport` forbids storing.
  const pictures = createServer(({ url }, response) => {
    const headers = {
      'access-control-allow-origin': '*',
      'cache-control': url === '/passport' ? 'no-store' : 'no-cache',
      'content-type': 'image/svg+xml',
    };
    response.writeHead(url === '/missing' ? 404 : 200, headers);
    response.end('<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>');
  });
  // Port 0 lets the system choose a free one, which `address()` then tells.
  await new Promise<void>((listening) => pictures.listen(0, '127.0.0.1', listening));
  const address = pictures.address();
  const origin = `http://imagekit.localhost:${typeof address === 'object' && address?.port}`;
  // Gives true or false instead of failing, since a picture that can't be shown is an expected
  // outcome here.
  const show = (name: string) =>
    page.evaluate(
      (src) =>
        Object.assign(new Image(), { src })
          .decode()
          .then(
            () => true,
            () => false,
          ),
      `${origin}/${name}`,
    );
  const kept = () =>
    page.evaluate(async (name) => (await (await window.caches.open(name)).keys()).map(({ url }) => url), IMAGES);

  await install(page);
  // A page that was loaded before the worker came need not be under its control; one loaded
  // afterwards is.
  await page.reload();
  await show('missing');
  await show('passport');
  // Asked for last: once it is in the cache, the two before it have had their turn and were left
  // out.
  await show('milk');
  await expect.poll(kept).toEqual([`${origin}/milk`]);
  // Open connections would keep the server from closing. Without it, the last picture can only
  // come from the cache.
  pictures.closeAllConnections();
  pictures.close();
  await page.reload();
  expect(await show('milk')).toBe(true);
});

test('an update asks before it takes what was typed', async ({ page }) => {
  await install(page);
  // Follows `install`, because the browser takes the application only while nobody is signed in.
  await signInAs(page, TINY.owner);
  await page.getByRole('link', { name: 'Outlets', exact: true }).click();
  publishNextRelease();
  const name = page.getByLabel('Outlet Display Name');
  await name.fill('Adom Depot');
  const offer = page.getByRole('button', { name: 'Update now' });
  await expect(async () => {
    await lookForRelease(page);
    await expect(offer).toBeVisible({ timeout: 5000 });
  }).toPass();
  await offer.click();
  // Two questions follow each other: this one confirms the update, the next guards the name that
  // hasn't been saved.
  await page.getByRole('alertdialog', { name: 'Update Vesk POS?' }).getByRole('button', { name: 'Update' }).click();
  const asked = page.getByRole('alertdialog', { name: 'Leave without saving?' });
  await asked.getByRole('button', { name: 'Stay' }).click();
  await expect(asked).toBeHidden();
  // Staying must leave the page as it was, without a reload that would empty the field.
  await expect(name).toHaveValue('Adom Depot');
});
