import type { Page } from '@playwright/test';
import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, test } from './fixtures';
import { signIn } from './sign-in';

/** People come onto the team, get a job, and leave it. */

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, viewport: DESKTOP });
test.slow();

const NEWCOMER = { phone: '0240000077', passcode: '482915' };
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const acknowledge = async (page: Page, text: string | RegExp) => {
  await expect(page.getByText(text)).toBeVisible();
  await button(page, 'OK').click();
};

test('somebody is hired, invited to a shop, and works there with a role pack', async ({ till, server, browser }) => {
  await goTo(till, `${server.url}/merchant/roles`, TINY.owner);
  await button(till, 'New pack').first().click();
  await till.getByLabel('Name', { exact: true }).fill('Number reader');
  await till.getByRole('checkbox', { name: 'Sales and stock reports' }).click();
  await button(till, 'Save pack').click();
  await expect(till.getByRole('heading', { name: 'Number reader' })).toBeVisible();

  await till.getByRole('link', { name: 'Team' }).click();
  await button(till, 'Hire to organisation').click();
  await till.getByLabel('Phone Number').fill(NEWCOMER.phone);
  await button(till, 'Search User').click();
  await till.getByLabel('First Name').fill('Nii');
  await till.getByLabel('Last Name').fill('Tagoe');
  await till.getByLabel('Set Passcode (6 digits)').fill(NEWCOMER.passcode);
  await button(till, 'Add to organisation').click();
  await acknowledge(till, 'They can sign in and wait until you assign them to a shop.');

  const theirs = await (await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block' })).newPage();
  await theirs.goto(server.url);
  await signIn(theirs, NEWCOMER);
  await expect(theirs.getByRole('heading', { name: 'Waiting for assignment' })).toBeVisible({ timeout: 60_000 });
  const invitations = button(theirs, 'See your invitations');
  await theirs.waitForLoadState('networkidle');

  await button(till, /^Unassigned/).click();
  await button(till, 'Assign Nii Tagoe to an outlet').click();
  await button(till, 'Send invitation').click();
  await acknowledge(till, 'They join this store’s team as Team member. Assign a job after they accept.');

  await invitations.click();
  await button(theirs, 'Accept invitation').click();
  await theirs.getByRole('checkbox', { name: 'Use the one I sign in with' }).click();
  await button(theirs, 'Join').click();
  await expect
    .poll(() => server.store.ofOutlet('store_members', TINY.storeId).length, { timeout: 60_000 })
    .toBeGreaterThan(3);

  await goTo(till, `${server.url}/merchant/team`, TINY.owner);
  await button(till, /^Tiny Shop, Member/).click();
  await button(till, 'Change role for Nii Tagoe').click();
  await till.getByRole('radio', { name: 'Cashier' }).click();
  await till.getByRole('checkbox', { name: 'Number reader' }).click();
  await button(till, 'Save').click();
  await acknowledge(till, 'Nii Tagoe is now Cashier · Number reader.');
  await expect(till.getByText('Cashier · Number reader ·')).toBeVisible();
  await goTo(till, `${server.url}/store/team`, TINY.owner);
  await expect(till.getByText('Cashier · Number reader', { exact: true })).toBeVisible();

  // On their own till they sell, and read the reports that no other cashier sees.
  await theirs.goto(`${server.url}/reports`);
  await theirs.getByRole('main', { name: 'Locked' }).waitFor();
  await theirs.keyboard.type(NEWCOMER.passcode);
  await expect(theirs.getByText('Sales by category').first()).toBeVisible({ timeout: 60_000 });
  await theirs.context().close();
});

test('a sales rep who holds goods leaves once the van is settled', async ({ till, server }) => {
  const { store } = server;
  const [cocoa] = TINY.products;
  const van = store
    .ofOutlet('inventory_locations', TINY.storeId)
    .find((place) => place.location_type === 'agent_bag') ?? {
    id: '30000000-0000-4000-8000-0000000000f1',
    store_id: TINY.storeId,
    merchant_id: TINY.merchantId,
    code: 'van-1',
    name: 'Van 1',
    location_type: 'agent_bag',
    is_active: true,
  };
  store.change({}, (write) => {
    write.put('inventory_locations', { ...van, assigned_user_id: TINY.rep.id });
    const stock = { store_id: TINY.storeId, location_id: van.id, product_id: cocoa.id, quantity_base: 3 };
    write.put('inventory_balances', { id: 'van-cocoa', ...stock });
  });
  const stockAt = (place: string) =>
    store.having('inventory_balances', 'location_id', place).find((row) => row.product_id === cocoa.id)?.quantity_base;

  await goTo(till, `${server.url}/store/team`, TINY.owner);
  await button(till, /^Esi Quaye/).click();
  const remove = async () => {
    await button(till, 'Remove').click();
    await till.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  };
  await remove();
  await expect(till.getByText(/still has stock or cash from the van/)).toBeVisible();
  await button(till, 'Settle van').click();
  const sheet = till.getByRole('dialog', { name: /Settle van/ });
  await sheet.getByLabel(new RegExp(cocoa.name)).fill('2');
  await sheet.getByLabel(/cash/i).first().fill('0');
  // The call comes again by itself, and the goods return once.
  server.faults.next(/settle$/, { kind: 'answer-lost' });
  await sheet.getByRole('button', { name: 'Settle van' }).click();
  await acknowledge(till, 'You can now change the job or remove this person.');
  // Of the three one was missing.
  expect([stockAt(String(van.id)), stockAt(TINY.floorId)]).toEqual([0, cocoa.stock + 2]);

  await remove();
  await expect(button(till, /^Esi Quaye/)).toBeHidden();
  await button(till, 'Revoked').click();
  await expect(button(till, /^Esi Quaye/)).toBeVisible();
});
