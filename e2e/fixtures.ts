import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { type Browser, test as base, expect, type Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import type { Row } from '../server/data/rows';
import { startTestServer, type TestServer, type TestServerOptions, TINY } from '../server/testing';
import { type KeptDevice, keepDevice, restoreDevice } from './kept-device';
import { readBeforePressing } from './reading';
import { enterOutlet, type Person, unlock } from './sign-in';

export { expect };

export const PHONE = { width: 360, height: 740 };
export const DESKTOP = { width: 1440, height: 900 };

/** Who works where. Set it with `test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' } })`. */
export interface Shop {
  merchant?: TestServerOptions['merchant'];
  person: Person;
  /** How the name of the outlet begins, for somebody who is asked to choose. */
  outlet?: string;
}

interface Fixtures {
  shop: Shop;
  /** This test's own server. What the test writes into it reaches the till by sync. */
  server: TestServer;
  /** The page, signed in and in the outlet, whose data is on the device. */
  till: Page;
}

/** For every test that isn't about signing in: that is done once in a run, and each test gets a copy of the result. */
export const test = base.extend<Fixtures & { signedIn: string }, { reader: undefined }>({
  reader: [
    async ({ browser }, use) => {
      const page = await browser.newPage();
      readBeforePressing(page);
      await page.close();
      await use(undefined);
    },
    { scope: 'worker', auto: true },
  ],
  shop: [{ person: TINY.cashier }, { option: true }],
  signedIn: [
    ({ browser, shop }, use, { project }) => signInOnce(browser, shop, project.outputDir).then(use),
    { timeout: 180_000 },
  ],
  server: async ({ signedIn }, use, testInfo) => {
    const dataFolder = testInfo.outputPath('server');
    cpSync(join(signedIn, 'server'), dataFolder, { recursive: true });
    const server = await startTestServer({ webFolder: WEB_FOLDER, dataFolder });
    await use(server);
    await server.stop();
    rmSync(dataFolder, { recursive: true, force: true });
  },
  till: async ({ page, server, signedIn, shop }, use) => {
    const device: KeptDevice = JSON.parse(readFileSync(join(signedIn, 'device.json'), 'utf8'));
    await page.goto(`${server.url}/healthz`);
    await restoreDevice(page, device);
    await goTo(page, server.url, shop.person);
    // A landing that is still on its way would take the person off the first address that a test opens.
    await expect(page).toHaveURL(/\/(store|home)$/);
    await use(page);
  },
});

/** A sheet that closes takes its step back through the history, which would cut short or undo the loading of a page. */
export const stepsAreDone = (page: Page) =>
  page.waitForFunction(() => !history.state?.modal, null, { timeout: 3000 }).catch(() => {});

/** Loads an address. That locks the till, as every reload does; the person opens it again. */
export async function goTo(page: Page, url: string, person: Person): Promise<void> {
  await stepsAreDone(page);
  await page.goto(url);
  await unlock(page, person);
}

/** Gives the folder with the server's data and what the browser keeps, as they are right after the sign-in. */
async function signInOnce(browser: Browser, shop: Shop, outputDir: string): Promise<string> {
  const { merchant, person, outlet = '' } = shop;
  const folder = join(outputDir, `.signed-in ${merchant ?? ''} ${person.phone} ${outlet}`.replace(/[^\w.-]+/g, '-'));
  const draft = `${folder}-draft`;
  while (!existsSync(folder)) {
    if (isTaken(draft)) {
      // Another worker signs in here. What it fails at is tried again.
      await new Promise((next) => setTimeout(next, 100));
      continue;
    }
    try {
      // Another worker may have come to its end since the look above.
      if (existsSync(folder)) break;
      await signInAt(draft, browser, shop);
      renameSync(draft, folder);
    } finally {
      rmSync(draft, { recursive: true, force: true });
    }
  }
  return folder;
}

function isTaken(folder: string): boolean {
  try {
    mkdirSync(folder);
    return false;
  } catch (error) {
    if (existsSync(dirname(folder))) return true;
    throw error;
  }
}

async function signInAt(folder: string, browser: Browser, { merchant, person, outlet }: Shop): Promise<void> {
  const server = await startTestServer({ merchant, webFolder: WEB_FOLDER, dataFolder: join(folder, 'server') });
  const context = await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block' });
  try {
    const page = await context.newPage();
    await page.goto(server.url);
    await enterOutlet(page, person, outlet);
    await stepsAreDone(page);
    // Away from the application, which holds its database file.
    await page.goto(`${server.url}/healthz`);
    writeFileSync(join(folder, 'device.json'), JSON.stringify(await keepDevice(page)));
  } finally {
    await context.close();
    await server.stop();
  }
}

/** As Back and Forward do it: loading the whole application anew for each route would take most of the time. */
export async function openAddress(page: Page, path: string): Promise<void> {
  await stepsAreDone(page);
  await page.evaluate(async (address) => {
    // While the router puts up a screen it forgets an address that comes in between. Nobody goes Back that soon.
    await new Promise((idle) => requestIdleCallback(idle));
    // Until a first touch the application leads back to the address at which it was opened.
    dispatchEvent(new Event('pointerdown'));
    history.pushState({}, '', address);
    dispatchEvent(new PopStateEvent('popstate'));
  }, path);
}

/** From now on this device shares its packing lists. It stands among the outlet's settings. */
export async function packAsTeam(page: Page): Promise<void> {
  await openAddress(page, '/merchant/outlets?tab=warehouses');
  await page.getByRole('switch', { name: 'Pack orders as a team' }).click();
}

/** So that the customer's balance tells what becomes of this one order. */
export const owesNothingElse = (store: TestServer['store'], sale: Row): boolean =>
  Number(store.get('customers', String(sale.customer_id))?.credit_balance_cents) <= Number(sale.total_cents);
