/*
 * Follows cashiers, sales reps and owners from a device's first page to the workspace, including
 * the ways that are barred or interrupted. Every test gets a new server and a new page. Most
 * arrange the server first, with a second outlet, a blocked device, a missing phone or a slow
 * answer, then sign in through `start` and follow what the page offers. Where the server is
 * changed after the sign-in, the page has to reload or ask again to learn of it.
 */
import type { Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { setPassword } from '../server/auth/credentials';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { expect, stepsAreDone, test } from './fixtures';
import { locked, type Person, signIn, signOut } from './sign-in';

/** From the first start of a device to the workspace, for each of the people who sell. */

const { storeId, owner, cashier, rep } = TINY;
const SECOND_OUTLET_ID = '20000000-0000-4000-8000-000000000002';

let server: TestServer;

// The tests write to the store and set faults, so a server shared between them would carry one
// test's outlets and blocks into the next.
test.beforeEach(async () => {
  server = await startTestServer({ webFolder: WEB_FOLDER });
});
test.afterEach(() => server.stop());

/**
 * Returns as soon as the passcode is typed, whether or not it is accepted. What follows, be it a
 * till, a choice or a refusal, is for the test to wait for.
 */
async function start(page: Page, person: Person): Promise<void> {
  await page.goto(server.url);
  await signIn(page, person);
}

/**
 * Copies the first outlet's row and replaces its id, name and code, so the two don't share an
 * identity. The membership is what lets the person in, and its role is why the button reads
 * "Second Shop, Manager" even for a cashier.
 */
function openSecondOutletTo(userId: string): void {
  server.store.change({}, (write) => {
    const first = server.store.get('stores', storeId);
    write.put('stores', { ...first, id: SECOND_OUTLET_ID, name: 'Second Shop', store_code: '222-222-GH' });
    write.put('store_settings', { store_id: SECOND_OUTLET_ID, store_protocol_version: 2 });
    write.put('store_members', {
      id: 'second',
      store_id: SECOND_OUTLET_ID,
      user_id: userId,
      role: 'manager',
      status: 'active',
      is_active: true,
      permissions: {},
    });
  });
}

/**
 * The server's data stays as it is: status requests for this outlet's devices are answered with a
 * success whose body says blocked. The outlet's id is part of the pattern, so devices at another
 * outlet aren't affected.
 */
function blockDevicesAt(outletId: string): void {
  const body = { status: 'blocked', reason: 'device_blocked' };
  server.faults.always(new RegExp(`${outletId}/devices/.*/status$`), { kind: 'status', status: 200, body });
}

/**
 * The row names just the id and the phone, and the other fields stay: the owner's test still finds
 * the outlet as "Tiny Shop" afterwards.
 */
const leaveOutletWithoutPhone = () =>
  server.store.change({}, (write) => write.put('stores', { id: storeId, phone: '' }));

test('a new device says hello and leads to the sign-in', async ({ page }) => {
  await page.goto(server.url);
  await expect(page).toHaveURL(/\/auth\/welcome$/);
  await expect(page.getByRole('heading', { name: 'Welcome to Vesk' })).toBeVisible();
  await page.getByRole('button', { name: 'Sign in' }).click();
  await expect(page.getByLabel('Mobile number')).toBeFocused();
});

/** Safari before 16.4 can't read a look-behind, and Chrome before 97 lacks a method of lists. */
const TOO_OLD = {
  // Playwright sends these functions to the page as text, so they can't use anything declared
  // outside themselves. This one makes `new RegExp` throw for a pattern containing `(?<=`, as an
  // engine without look-behind would. Named groups such as `(?<year>` still work, and literals in
  // the code don't pass through here.
  Safari: () => {
    window.RegExp = new Proxy(RegExp, {
      construct(target, [pattern, flags]) {
        if (String(pattern).includes('(?<=')) throw new SyntaxError('Invalid regular expression');
        return new target(pattern, flags);
      },
    });
  },
  // `void` drops the true or false that the deletion returns.
  Chrome: () => void Reflect.deleteProperty(Array.prototype, 'findLast'),
};

for (const [browser, makeOld] of Object.entries(TOO_OLD))
  test(`a ${browser} too old for the application says so, and starts nothing that takes the words away`, async ({
    page,
  }) => {
    // Has to come before the navigation, as the page's own check of the browser runs while it
    // loads.
    await page.addInitScript(makeOld);
    // Goes on as soon as the answer begins to arrive, without waiting for the load to finish.
    await page.goto(server.url, { waitUntil: 'commit' });
    await expect(page.getByRole('status')).toHaveText(/^\s*This browser is too old for Vesk POS\. It needs iOS 16\.4/);
    // The scripts are counted after the load is complete, so one added along the way would be
    // found as well. With no script file in the document, nothing can start later and replace the
    // message.
    await page.waitForFunction(() => document.readyState === 'complete');
    await expect(page.locator('script[src]')).toHaveCount(0);
  });

test('where the browser’s files are too old for an outlet, it says so in place of asking for another try', async ({
  page,
}) => {
  await page.addInitScript(() => {
    // The original function is taken out before it is replaced; calling `CSS.supports` inside the
    // replacement would make it call itself without end. One answer is changed: `1dvh` is refused,
    // and other values are passed on.
    const { supports } = CSS;
    Object.assign(CSS, { supports: (name: string, value: string) => value !== '1dvh' && supports(name, value) });
  });
  await start(page, cashier);
  await expect(page.getByText(/^This browser can't keep the shop's data here\. Use a current Chrome/)).toBeVisible();
});

test('a cashier mistypes, and stands at the till with the next six taps', async ({ page }) => {
  // The phone number is right and the passcode wrong, so what is tested is the second try.
  await start(page, { ...cashier, passcode: '111112' });
  await expect(page.getByRole('alertdialog', { name: 'Sign-In Failed' })).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByText('Wrong number or passcode. Try again.')).toBeVisible();
  // The number isn't entered again: after the refusal the page must still know it and have an
  // empty pad, or these six taps wouldn't be enough. The names are matched exactly because a digit
  // alone would also match any longer label containing it.
  for (const digit of cashier.passcode) await page.getByRole('button', { name: digit, exact: true }).click();
  await expect(page).toHaveURL(/\/store$/);
});

test('a sales rep starts the day at home', async ({ page }) => {
  await start(page, rep);
  await expect(page).toHaveURL(/\/home$/);
});

test('an owner chooses where to work', async ({ page }) => {
  await start(page, owner);
  await expect(page).toHaveURL(/\/merchant/);
  await page.getByRole('button', { name: 'Open outlet Tiny Shop' }).click();
  await expect(page).toHaveURL(/\/home$/);
  await expect(page.getByText('Tiny Shop').first()).toBeVisible();
});

test('somebody with two outlets chooses one, which is downloaded first', async ({ page }) => {
  // Comes before the sign-in, since the number of outlets decides what follows: with one the
  // cashier goes straight to the till, with two a choice appears.
  openSecondOutletTo(cashier.id);
  await start(page, cashier);
  await page.getByRole('button', { name: 'Second Shop, Manager' }).click();
  await page.getByRole('button', { name: 'Download', exact: true }).click();
  // "Enter Store" presses itself after a moment.
  await expect(page).toHaveURL(/\/home$/);
  await expect(page.getByText('Second Shop').first()).toBeVisible();
});

test('who signs in at another outlet’s till reads where they sell, over the register that opens', async ({ page }) => {
  openSecondOutletTo(rep.id);
  // The rep leaves the device with Second Shop open. The cashier who signs in next belongs to Tiny
  // Shop alone, so the device changes outlets without anybody choosing it, and the dialog has to
  // say so.
  await start(page, rep);
  await page.getByRole('button', { name: 'Second Shop, Manager' }).click();
  await page.getByRole('button', { name: 'Download', exact: true }).click();
  await expect(page).toHaveURL(/\/home$/);
  await signOut(page);
  await signIn(page, cashier);
  const told = page.getByRole('alertdialog', { name: 'You are in Tiny Shop' });
  await expect(told).toContainText('Second Shop was open here before. What you sell now counts at Tiny Shop.');
  // Checked while the dialog is still open, as the register must already stand beneath it.
  await expect(page.getByText('Cocoa').first()).toBeVisible();
  await told.getByRole('button', { name: 'OK' }).click();
  await expect(told).toBeHidden();
  await expect(page).toHaveURL(/\/store$/);
});

test('a download shows how far it is, and can be called off', async ({ page }) => {
  // Holds back one answer for a minute, so the progress stands still long enough to be read and
  // called off. The fault is spent on that request, and the second attempt runs at normal speed.
  server.faults.next(/\/bootstrap$/, { kind: 'slow', ms: 60_000 });
  await start(page, cashier);
  const progress = page.getByRole('progressbar', { name: 'Opening Tiny Shop' });
  await expect(progress).toHaveAttribute('aria-valuenow', '50');
  await expect(page.getByText('Fetching store snapshot…')).toBeVisible();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // With a single outlet no choice was shown at first, but calling off the download leads to the
  // list, from where the same outlet can be tried again.
  await page.getByRole('button', { name: 'Tiny Shop, Cashier' }).click();
  await expect(page).toHaveURL(/\/store$/);
});

test('a blocked device stands at the wall, and no way leads past it', async ({ page }) => {
  openSecondOutletTo(cashier.id);
  blockDevicesAt(storeId);
  await start(page, cashier);
  await page.getByRole('button', { name: 'Tiny Shop, Cashier' }).click();
  await page.getByRole('button', { name: 'Download', exact: true }).click();
  await expect(page.getByRole('heading', { name: 'This phone was blocked. Ask the owner.' })).toBeVisible();
  await page.getByRole('button', { name: 'Choose a different store' }).click();
  await expect(page.getByRole('heading', { name: 'Choose a store' })).toBeVisible();
  await stepsAreDone(page);
  // Entering the address by hand loads the application anew, so the block has to hold there as
  // well as behind the buttons.
  await page.goto(`${server.url}/store`);
  await expect(page).toHaveURL(/\/store-selection$/);
});

test('the wall of another outlet leaves the open one open', async ({ page }) => {
  await start(page, cashier);
  await expect(page).toHaveURL(/\/store$/);
  // Added while the cashier is already at the till, so the page can't know of it yet; the reload
  // further down brings the new list.
  openSecondOutletTo(cashier.id);
  blockDevicesAt(SECOND_OUTLET_ID);
  // The list of outlets is kept for a while.
  await stepsAreDone(page);
  await page.reload();
  await locked(page).waitFor();
  await page.keyboard.type(cashier.passcode);
  await page.getByRole('link', { name: 'Switch store' }).click();
  await page.getByRole('button', { name: 'Second Shop, Manager' }).click();
  await page.getByRole('button', { name: 'Download', exact: true }).click();
  await page.getByRole('button', { name: 'Choose a different store' }).click();
  await page.getByRole('link', { name: 'Switch store' }).click();
  // The last outlet tried turned the device away, yet Tiny Shop must still be marked as the open
  // one.
  await expect(page.getByRole('button', { name: 'Tiny Shop, Cashier' })).toContainText('Open now');
});

test('an owner is asked for what the outlet lacks, and gets in', async ({ page }) => {
  leaveOutletWithoutPhone();
  await start(page, owner);
  await page.getByRole('button', { name: 'Open outlet Tiny Shop' }).click();
  await expect(page.getByRole('heading', { name: 'Store phone' })).toBeVisible();
  await page.getByRole('button', { name: 'Continue' }).click();
  // Its products have no category yet, and its papers aren't there either.
  await expect(page.getByRole('heading', { name: 'Classify your products' })).toBeVisible();
  await page.getByRole('button', { name: 'Skip for now' }).click();
  // The two steps have a button with the same name. Without waiting for the address in between,
  // the second press could land on the step that is just leaving.
  await expect(page).toHaveURL(/step=verification/);
  await page.getByRole('button', { name: 'Skip for now' }).click();
  await expect(page).toHaveURL(/\/home$/);
  await expect(page.getByRole('link', { name: 'Till' })).toBeVisible();
});

test('a cashier who waited for the owner, and reloaded meanwhile, gets to the till', async ({ page }) => {
  leaveOutletWithoutPhone();
  await start(page, cashier);
  await expect(page).toHaveURL(/\/store-migration-waiting$/);
  await stepsAreDone(page);
  await page.reload();
  await locked(page).waitFor();
  await page.keyboard.type(cashier.passcode);
  // The owner's part is done straight on the server, after the page has reloaded. The page learns
  // of it when "Check again" is pressed.
  server.store.change({}, (write) => write.put('stores', { id: storeId, phone: '+233300000000' }));
  await page.getByRole('button', { name: 'Check again' }).click();
  await page.getByRole('link', { name: 'Sync' }).click();
  await expect(page).toHaveURL(/\/sync$/);
});

test('a password that was accepted serves nobody after a sign-out', async ({ page }) => {
  const password = 'long-enough-1';
  server.store.change({}, (write) => setPassword(write, cashier.id, password));
  // The block keeps the cashier from reaching the till, so the sign-out happens with the password
  // accepted but no workspace open.
  blockDevicesAt(storeId);
  await page.goto(`${server.url}/auth/login`);
  await page.getByRole('button', { name: 'Use email and password' }).click();
  await page.getByLabel('Email or phone').fill(cashier.phone);
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.getByRole('button', { name: 'Continue' }).click();
  // Shows that the passcode step has come. Typed earlier, the digits could end up in the password
  // form.
  await page.getByRole('button', { name: 'Set a new PIN' }).waitFor();
  await page.keyboard.type(cashier.passcode);
  await page.getByRole('button', { name: 'OK' }).click();
  await page.getByRole('button', { name: 'Sign out' }).click();
  // Asking for the number again shows that the accepted password wasn't kept for whoever comes
  // next.
  await expect(page.getByLabel('Mobile number')).toBeVisible();
});
