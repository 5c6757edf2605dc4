/*
 * Plays the staff side of a shop through the browser: hiring, inviting, changing a job,
 * suspending, removing, and settling a van before somebody leaves. The `till` page is the person
 * under `shop`; a second person acts either in a browser context of their own or by direct calls
 * to the test server. What one side does is then looked for on the other side's screen, or in the
 * server's store. Within a test the steps build on one another, so a role pack, an invitation or a
 * van's stock has to exist before the step that uses it.
 */
import type { Page } from '@playwright/test';
import { signIn as ownerOf, signUp } from '../server/test-client';
import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, test } from './fixtures';
import { enterOutlet, signIn } from './sign-in';

/** People come onto the team, get a job, and leave it. */

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, viewport: DESKTOP });
// Triples the time limit of the tests in this file, which go through many screens and wait up to a
// minute for some of them.
test.slow();

const NEWCOMER = { phone: '0240000077', passcode: '482915' };
/**
 * A string has to match the whole accessible name, so 'Save' doesn't find 'Save pack'. For a
 * pattern `exact` has no effect, and the pattern itself says where the match starts.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
/**
 * The text is waited for before OK is pressed, so a message with other words fails the test
 * instead of being closed unread.
 */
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

  // A context of its own keeps the newcomer's session apart from the owner's, who stays signed in
  // on `till`. Service workers are blocked in it, so none can answer this page's requests.
  const theirs = await (await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block' })).newPage();
  // Has to come before the page loads, so that the timers the page starts run on the clock that
  // `runFor` moves on further down.
  await theirs.clock.install();
  await theirs.goto(server.url);
  await signIn(theirs, NEWCOMER);
  await expect(theirs.getByRole('heading', { name: 'Waiting for assignment' })).toBeVisible({ timeout: 60_000 });
  // Lets the waiting page finish its requests before the owner sends anything, so that the
  // invitation comes after its first look and is found by 'Check again'.
  await theirs.waitForLoadState('networkidle');

  await button(till, /^Unassigned/).click();
  await button(till, 'Assign Nii Tagoe to an outlet').click();
  await button(till, 'Send invitation').click();
  await acknowledge(till, 'They join this store’s team as Team member. Assign a job after they accept.');

  await button(theirs, 'Check again').click();
  await button(theirs, 'See the invitation').click();
  await button(theirs, 'Accept invitation').click();
  await theirs.getByRole('checkbox', { name: 'Use the one I sign in with' }).click();
  await button(theirs, 'Join').click();
  // The waiting room still lies below the till, and leads nobody on from there.
  await expect(theirs.getByText('A manager still has to give you a job.')).toBeVisible({ timeout: 60_000 });
  // Fires what the page has set to run within the next 35 seconds, without waiting that long. If
  // the waiting room still looked for news underneath, its dialog would come up here and fail the
  // next check.
  await theirs.clock.runFor(35_000);
  await expect(theirs.getByRole('dialog')).toBeHidden();

  await goTo(till, `${server.url}/merchant/team`, TINY.owner);
  await button(till, /^Tiny Shop, Member/).click();
  await button(till, 'Change role for Nii Tagoe').click();
  await till.getByRole('radio', { name: 'Cashier' }).click();
  await till.getByRole('checkbox', { name: 'Number reader' }).click();
  await button(till, 'Save').click();
  await acknowledge(till, 'Nii Tagoe is now Cashier · Number reader.');
  // The closing dot tells this line on the team page from the message just acknowledged, where a
  // full stop follows 'Number reader'.
  await expect(till.getByText('Cashier · Number reader ·')).toBeVisible();
  await goTo(till, `${server.url}/store/team`, TINY.owner);
  await expect(till.getByText('Cashier · Number reader', { exact: true })).toBeVisible();

  // On their own till they sell, and read the reports that no other cashier sees.
  await theirs.goto(`${server.url}/reports`);
  // The passcode is typed on the keyboard and not into a named field, so the lock screen has to be
  // there first or the digits go elsewhere.
  await theirs.getByRole('main', { name: 'Locked' }).waitFor();
  await theirs.keyboard.type(NEWCOMER.passcode);
  await expect(theirs.getByText('Sales by category').first()).toBeVisible({ timeout: 60_000 });
  // The context was opened by hand in this test, so it is closed by hand too.
  await theirs.context().close();
});

test.describe('somebody whose access changes while the till is in front', () => {
  // Replaces the whole `shop` option for this group, so the till belongs to the cashier here. The
  // viewport from the top of the file still holds.
  test.use({ shop: { person: TINY.cashier } });

  test('works on in the new job, reads a suspension at once, and can join another shop after the removal', async ({
    till,
    server,
  }) => {
    // The owner works through the server's interface and not on a screen. The cashier's page stays
    // in front and has to learn of each change without being reloaded by the test.
    const owner = await ownerOf(server, TINY.owner);
    const member = `/stores/${TINY.storeId}/staff/${TINY.cashier.memberId}`;
    // OK is looked for inside the notice with that title, so another dialog can't be closed in its
    // place. The notice has to go before the test can use the page below it.
    const read = async (title: string, text: string) => {
      const notice = till.getByRole('alertdialog', { name: title });
      await expect(notice).toContainText(text);
      await notice.getByRole('button', { name: 'OK' }).click();
    };
    // A job that changes before the register has first read it is no new one there: it asks them to start their day.
    await expect(button(till, `Add ${TINY.products[0].name}`)).toBeVisible();
    await owner.patch(`${member}/role`, { role: 'agent', field_stock: { action: 'create' } });
    await read('You have a new job', 'You work here as Sales Rep now.');
    await expect(button(till, 'Start day').first()).toBeVisible();
    await owner.patch(`${member}/role`, { role: 'storekeeper' });
    await read('You have a new job', 'You work here as Storekeeper now.');
    // The new job has to work and not just be announced: as storekeeper the same person gets from
    // Home to the count without signing in again.
    await till.getByRole('link', { name: 'Home' }).click();
    await button(till, /^Count/).click();
    await expect(till).toHaveURL(/stockloom\/count/);

    await owner.post(`${member}/suspend`, { reason: 'Away' });
    await read('Access Suspended', 'Your access was suspended.');
    await expect(till).toHaveURL(/\/auth\/login$/);
    // The suspension is lifted before the person signs in again, so that the removal below meets a
    // till that is in use.
    await owner.post(`${member}/unsuspend`);
    await enterOutlet(till, TINY.cashier);
    // This ends the membership in the shop and not the account: the same user id is invited by
    // another shop below, and the same person signs in with it.
    await owner.delete(member);
    await read('Removed from Store', 'You are no longer a member of this store.');
    await expect(till).toHaveURL(/\/auth\/login$/);

    const other = await signUp(server, '+233551234501', 'Naa');
    const shop = await other.post('/settings/stores', { name: 'Naa Fabrics', store_code: '111-111-GH' });
    const setUp = { id: shop.id, platform_channel_id: 'provisions', phone: TINY.owner.phone };
    server.store.change({}, (write) => write.put('stores', setUp));
    await other.post(`/stores/${shop.id}/invitations`, { userId: TINY.cashier.id, role: 'cashier' });
    await signIn(till, TINY.cashier);
    await till
      .getByRole('button', { name: /invitation/i })
      .first()
      .click();
    await button(till, 'Accept invitation').click();
    await till.getByRole('checkbox', { name: 'Use the one I sign in with' }).click();
    await button(till, 'Join').click();
    await expect(till).toHaveURL(/\/store$/, { timeout: 60_000 });
    await till.getByRole('alertdialog', { name: 'You are in Naa Fabrics' }).getByRole('button', { name: 'OK' }).click();
    await till.getByRole('link', { name: 'Home' }).click();
    await expect(till.getByText(/^Naa Fabrics ·/)).toBeVisible();
  });
});

test('a sales rep who holds goods leaves once the van is settled', async ({ till, server }) => {
  const { store } = server;
  const [cocoa] = TINY.products;
  // Takes the outlet's van if it has one, and otherwise describes a new one. Either way the write
  // below assigns it to the rep, which makes its stock theirs to settle.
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
  // Reads the store anew at each call, and gives undefined where the place has no row for the
  // product.
  const stockAt = (place: string) =>
    store.having('inventory_balances', 'location_id', place).find((row) => row.product_id === cocoa.id)?.quantity_base;

  await goTo(till, `${server.url}/store/team`, TINY.owner);
  await button(till, /^Esi Quaye/).click();
  // Runs twice: the first time it is refused because of the van, the second time it goes through.
  // The confirming button is looked for inside the dialog, as the one that opens it has the same
  // name.
  const remove = async () => {
    await button(till, 'Remove').click();
    await till.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  };
  await remove();
  await expect(till.getByText(/still has stock or cash from the van/)).toBeVisible();
  await button(till, 'Settle van').click();
  const sheet = till.getByRole('dialog', { name: /Settle van/ });
  // Two of the three pieces come back. The van has to end at 0 and the floor at its opening stock
  // plus 2; a settlement booked twice would make that plus 4.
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
  // The person has left the list of the team but isn't gone: the record is still found under
  // 'Revoked'.
  await button(till, 'Revoked').click();
  await expect(button(till, /^Esi Quaye/)).toBeVisible();
});
