import type { Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { CASHIER, INVITED, MANAGER, OWNER, SALES_REP, STOREKEEPER } from '../server/demo/people';
import { startTestServer, TINY } from '../server/testing';
import { DESKTOP, expect, openAddress, PHONE, test } from './fixtures';
import { button } from './selling';
import { enterOutlet, signIn, unlock } from './sign-in';

test.use({ actionTimeout: 30_000 });

const row = (page: Page, title: string) => page.getByRole('button', { name: title });
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true });

const onNewDevice = test.extend<{ demoUrl: string }>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern
  demoUrl: async ({}, use) => {
    const server = await startTestServer({ merchant: 'demo', webFolder: WEB_FOLDER });
    await use(server.url);
    await server.stop();
  },
});

test.describe('getting in', () => {
  test.use({ viewport: PHONE });
  test.slow();

  onNewDevice('an invited person accepts and lands in their job', async ({ page, demoUrl }) => {
    await page.goto(demoUrl);
    await signIn(page, INVITED);
    await row(page, 'See your invitations')
      .or(button(page, /^View Invitations/))
      .first()
      .click();
    await expect(page.getByText('Invited by Ama Owusu')).toBeVisible();
    await button(page, 'Accept invitation').click();
    await page.getByLabel('Passcode', { exact: true }).fill('111222');
    await button(page, 'Join').click();
    await expect(page.getByText('Could not accept invitation')).toBeVisible();
    await button(page, 'OK').click();
    await page.getByLabel('Passcode', { exact: true }).fill(INVITED.passcode);
    await button(page, 'Join').click();
    await expect(page).toHaveURL(/\/store$/, { timeout: 90_000 });
  });

  onNewDevice('a shared till is signed in to by name and passcode', async ({ page, demoUrl }) => {
    await page.goto(`${demoUrl}/auth/login`);
    await button(page, 'Use a store code').click();
    await page.getByRole('textbox', { name: 'STORE CODE' }).fill('314-159-gh');
    await page.keyboard.press('Enter');
    await row(page, CASHIER.name).click();
    await button(page, 'Delete').waitFor();
    await page.keyboard.type(OWNER.passcode);
    await expect(page.getByText('Incorrect passcode')).toBeVisible();
    await page.keyboard.type(CASHIER.passcode);
    await expect(page).toHaveURL(/\/store$/, { timeout: 90_000 });
    await page.goto(`${demoUrl}/device-auth`);
    await unlock(page, CASHIER);
    await expect(page).toHaveURL(/\/store$/);

    await page.reload();
    await button(page, 'Somebody else takes over').click();
    await expect(page.getByRole('textbox', { name: 'STORE CODE' })).toHaveValue('314-159-GH');
    await button(page, 'Continue').click();
    await row(page, OWNER.name).click();
    await button(page, 'Delete').waitFor();
    await page.keyboard.type(OWNER.passcode);
    await expect(page).not.toHaveURL(/store-/, { timeout: 90_000 });

    await page.reload();
    await button(page, 'Somebody else takes over').waitFor();
    await page.context().setOffline(true);
    await button(page, 'Somebody else takes over').click();
    await expect(page).toHaveURL(/\/auth\/login$/);
  });
});

test.describe('the owner', () => {
  test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, viewport: DESKTOP });

  test('switches End shift off for the cashier at another till', async ({ till, server, browser }) => {
    test.slow();
    const other = await (await browser.newContext({ viewport: DESKTOP })).newPage();
    await other.goto(server.url);
    await enterOutlet(other, TINY.cashier);
    const endShift = other.getByRole('link', { name: 'End shift' });
    await expect(endShift).toBeVisible();
    await openAddress(till, '/settings');
    await till.getByRole('switch', { name: 'End shift for cashiers' }).click();
    await expect(endShift).toBeHidden({ timeout: 30_000 });
    await other.context().close();
  });

  test('changes the text size, the font and the name, reports a problem and asks the console', async ({
    till,
    server,
  }) => {
    await openAddress(till, '/settings');
    await row(till, 'Text Size').click();
    await button(till, 'Large').click();
    await button(till, 'Apply').click();
    await expect(till.getByText('Display Font')).toHaveCSS('font-size', '20px');

    await row(till, 'Report a problem').click();
    await button(till, 'Send report').click();
    await expect(heading(till, 'Report sent')).toBeVisible();
    await button(till, 'Done').click();
    expect(server.store.all('diagnostic_reports')).toHaveLength(1);

    await row(till, 'Display Font').click();
    await row(till, 'IBM Plex Sans').click();
    await unlock(till, TINY.owner);
    await expect(row(till, 'Display Font')).toContainText('Plex');

    await row(till, 'Simple diagnostics').click();
    await till.getByLabel('Support query').fill('XHNC-GXOHPLF: SELECT name FROM products');
    await button(till, 'Run query').click();
    await expect(till.getByText('"rowCount": 3')).toBeVisible();

    await openAddress(till, '/profile');
    await till.getByLabel('First name').fill('Adjoa');
    await button(till, 'Save name').click();
    await expect.poll(() => server.store.get('users', TINY.owner.id)?.first_name).toBe('Adjoa');
  });
});

const PAGES = [
  ['Printers', /printer-settings/],
  ['Sync status', /sync/],
  ['Simple diagnostics', /diagnostics/],
  ['What needs you', /attention/],
  ['Data usage', /data-usage/],
  ['Your name, PIN', /profile/],
  ['Photo ID', /identity/],
] as const;

for (const person of [MANAGER, CASHIER, SALES_REP, STOREKEEPER]) {
  test.describe(person.name, () => {
    test.use({ shop: { merchant: 'demo', person }, viewport: PHONE });

    test('opens the pages behind Settings, and comes back from each', async ({ till }) => {
      const errors: Error[] = [];
      till.on('pageerror', (error) => errors.push(error));
      await openAddress(till, '/settings');
      for (const [title, address] of PAGES) {
        await row(till, title).last().click();
        await expect(till).toHaveURL(address);
        await till.getByRole('button', { name: /^(Go back|Back)$/ }).click();
        await expect(heading(till, 'Settings')).toBeVisible();
      }
      if (person !== MANAGER) await expect(heading(till, 'This outlet')).toBeHidden();
      expect(errors).toEqual([]);
    });
  });
}
