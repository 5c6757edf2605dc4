import { type BrowserContext, expect, type Page, test } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { signIn } from './sign-in';

/** Two tills of one outlet, and a server that isn't always well. */

const { storeId, cashier } = TINY;
const DRINKS = 'a0000000-0000-4000-8000-000000000001';
const SOAP = 'a0000000-0000-4000-8000-000000000002';

let server: TestServer;

test.beforeEach(async () => {
  server = await startTestServer({ webFolder: WEB_FOLDER });
  server.store.change({}, (write) => {
    const row = { store_id: storeId, is_active: true };
    write.put('product_categories', { ...row, id: DRINKS, name: 'Drinks' });
    write.put('product_categories', { ...row, id: SOAP, name: 'Soap' });
    write.put('store_members', {
      ...server.store.get('store_members', cashier.memberId),
      id: cashier.memberId,
      role: 'manager',
    });
  });
});
test.afterEach(() => server.stop());

async function openTill(context: BrowserContext): Promise<Page> {
  const page = await context.newPage();
  await page.goto(server.url);
  await signIn(page, cashier);
  await expect(label(page, 'Drinks')).toBeVisible();
  return page;
}

const label = (page: Page, name: string) => page.getByLabel(`Name of ${name}`);

async function rename(page: Page, name: string, next: string): Promise<void> {
  await label(page, name).fill(next);
  await page.getByRole('button', { name: 'Rename', disabled: false }).click();
  await expect(label(page, next)).toBeVisible();
}

test('a label renamed on one till shows on the other within ten seconds', async ({ browser }) => {
  const [first, second] = await Promise.all([browser.newContext(), browser.newContext()]);
  const [here, there] = await Promise.all([openTill(first), openTill(second)]);
  for (const p of [here, there])
    p.on('console', (m) =>
      console.log(((Date.now() - t0) / 1000).toFixed(2), p === here ? 'A' : 'B', m.text().slice(0, 160)),
    );
  const t0 = Date.now();
  await rename(here, 'Drinks', 'Cold drinks');
  await expect(label(there, 'Cold drinks')).toBeVisible({ timeout: 10_000 });
  console.log('after', Date.now() - t0);
});

test('two tills without a network both go on, and agree when it is back', async ({ browser }) => {
  const [first, second] = await Promise.all([browser.newContext(), browser.newContext()]);
  const [here, there] = await Promise.all([openTill(first), openTill(second)]);
  const versions = () => [DRINKS, SOAP].map((id) => server.store.get('product_categories', id)?.version);
  const before = versions();
  const t1 = Date.now();
  here.on('console', (m) => console.log(((Date.now() - t1) / 1000).toFixed(2), 'A', m.text().slice(0, 260)));
  here.on('request', (m) => console.log(((Date.now() - t1) / 1000).toFixed(2), 'A', m.method(), m.url()));
  here.on('requestfailed', (m) =>
    console.log(((Date.now() - t1) / 1000).toFixed(2), 'A', m.failure()?.errorText, m.url()),
  );
  for (const context of [first, second]) await context.setOffline(true);
  await rename(here, 'Drinks', 'Cold drinks');
  await rename(there, 'Soap', 'Soap and bleach');
  for (const page of [here, there]) await expect(page.getByText('1 change waiting to upload')).toBeVisible();
  await here.screenshot({ path: '/tmp/e2e/off.png' });
  for (const p of [here, there])
    p.on('console', (m) =>
      console.log(((Date.now() - t0) / 1000).toFixed(2), p === here ? 'A' : 'B', m.text().slice(0, 160)),
    );
  const t0 = Date.now();

  for (const context of [first, second]) await context.setOffline(false);
  for (const page of [here, there]) {
    await expect(label(page, 'Cold drinks')).toBeVisible();
    await expect(label(page, 'Soap and bleach')).toBeVisible();
    await expect(page.getByText('Everything is saved online')).toBeVisible();
  }
  console.log('after', Date.now() - t0, before, versions());
});
