/*
 * Takes people without an account, and an owner who wants another store, through the sign-up on a
 * phone-sized screen. The `server` fixture starts a server and opens its first page before a
 * test's own steps. The longest test chains the helpers in a fixed order, as each starts on the
 * screen where the one before it ends: account, store, product, then a sale and a sign-in without
 * a network. The server's own rows and messages are compared with what the page shows, to find
 * anything made twice or not at all.
 */
import type { Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { test as base, expect, goTo, openAddress, PHONE } from './fixtures';
import { addToCart, button, nextCustomer, paymentSheet, receipt, showCart } from './selling';
import { signIn, signOut, unlock } from './sign-in';

/**
 * Must not be registered when a test begins; `createAccount` uses the number of `TINY.owner` to
 * see a refusal.
 */
const OWNER = { phone: '0209876541', passcode: '481526' };
const STORE = 'Esi’s Provisions';

/**
 * Replaces the `server` of the base fixtures. The page is already at the server's address when a
 * test starts, and what follows `use` runs once the test has ended.
 */
const test = base.extend<{ server: TestServer }>({
  server: async ({ page }, use) => {
    const server = await startTestServer({ webFolder: WEB_FOLDER });
    await page.goto(server.url);
    await use(server);
    await server.stop();
  },
});
// Service workers are allowed because the first test signs in again with the network off, which
// needs one to serve the application.
test.use({ viewport: PHONE, serviceWorkers: 'allow', actionTimeout: 20_000 });

/**
 * Matched exactly, as Playwright otherwise accepts any label that contains the name, in upper or
 * lower case.
 */
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true });
const choose = (page: Page, name: string) => page.getByRole('radio', { name, exact: true }).click();
/**
 * Checks the heading of the step that is showing. It doesn't press anything, so it can come before
 * or after the step's fields are filled.
 */
const step = async (page: Page, name: string) => {
  await expect(page.getByRole('heading', { name, exact: true }).first()).toBeVisible();
};

/** The server does what is asked and the page hears nothing. A broken connection won't do: the browser tries again unseen. */
const loseOneAnswer = (page: Page, path: string) =>
  page.context().route(`**${path}`, (route) => route.fetch().then(() => route.abort()), { times: 1 });

async function upload(page: Page, name: string, file: Parameters<Page['setInputFiles']>[1]): Promise<void> {
  // The wait starts before the click because the event is sent during it, and it is awaited
  // afterwards: awaiting it here would stop the test before anything was pressed.
  const chooser = page.waitForEvent('filechooser');
  await button(page, name).click();
  await (await chooser).setFiles(file);
}

/**
 * Goes from the first page to the form for a business store. On the way it meets a registered
 * number, a wrong code and a lost answer, each of which must leave the person able to go on.
 */
async function createAccount(page: Page, server: TestServer): Promise<void> {
  await button(page, 'Create an account').click();
  await choose(page, 'Ghana');
  await step(page, 'Country');
  await button(page, 'Continue').click();

  await field(page, 'Mobile number').fill(TINY.owner.phone);
  await button(page, 'Send code').click();
  // The fixture's number looks like one for demos.
  await button(page, 'No').click();
  await expect(page.getByText('This phone number is already registered.')).toBeVisible();
  await button(page, 'Cancel').click();
  // Cancelling must give back the number that was typed, not an empty form.
  await expect(field(page, 'Mobile number')).not.toBeEmpty();
  await field(page, 'Mobile number').fill(OWNER.phone);
  await step(page, 'Phone Number');
  await button(page, 'Send code').click();

  await field(page, 'Verification code').waitFor();
  // The code is read from the last message the server sent. The field is awaited first, as it
  // appears after the code has been asked for.
  const code = String(server.messages.at(-1)?.code);
  // Makes sure the wrong code really is wrong: for a code of 111111 it is 222222, and for any
  // other it is 111111.
  const wrong = code === '111111' ? '222222' : '111111';
  await field(page, 'Verification code').fill(wrong);
  await expect(page.getByText('That code is wrong or has expired.')).toBeVisible();
  await expect(field(page, 'Verification code')).toHaveValue('');
  await step(page, 'Verify Code');
  // No button follows, because a complete code sends itself. That is also why the wrong one was
  // refused without a press.
  await field(page, 'Verification code').fill(code);

  await field(page, 'First name').fill('Esi');
  // The server makes the account, but the page hears nothing and shows an alert. The second
  // "Continue" sends the same registration again, and the count of users in the first test proves
  // that it didn't make a second account.
  await loseOneAnswer(page, '/auth/register');
  await button(page, 'Continue').click();
  await page.getByRole('alert').first().waitFor();
  await step(page, 'First Name');
  await button(page, 'Continue').click();

  await step(page, 'Passcode');
  // A small tablet's.
  await page.setViewportSize({ width: 962, height: 432 });
  // A ratio of 1 asks for the whole key, so a pad cut off by the low screen fails even if part of
  // the key shows.
  await expect(button(page, '9')).toBeInViewport({ ratio: 1 });
  await page.setViewportSize(PHONE);
  await page.keyboard.type(OWNER.passcode);
  // Typed before this prompt, the second passcode could run into the first entry.
  await page.getByText('Enter it once more').waitFor();
  await page.keyboard.type(OWNER.passcode);
  await step(page, 'Email and password');
  await button(page, 'Skip for now').click();
  await step(page, 'Account Ready');
  await button(page, 'Create a new store').click();
  await button(page, 'Business store').click();
}

/**
 * Fills in the form and stops before "Create store", so a caller can still arrange for the answer
 * to be lost. Both the first store and a later one go through it.
 */
async function describeStore(page: Page, name: string): Promise<void> {
  await choose(page, 'Provisions and groceries');
  await button(page, 'Open Market').click();
  await choose(page, 'Kaneshie Market');
  await step(page, 'What You Sell');
  await button(page, 'Continue').click();
  await field(page, 'Store name').fill(name);
  await field(page, 'Address').fill('Stall 14, Winneba Road');
  await field(page, 'Town/Area').fill('Kaneshie');
  await page.getByText('Auto-generated').waitFor();
  await expect(page.getByText(/^Taxes are off until you switch on/)).toBeVisible();
  await step(page, 'Store Setup');
}

async function createStore(page: Page): Promise<void> {
  await describeStore(page, STORE);
  // As with the registration, the store exists after the first press though the page shows an
  // alert. The second press must find that store instead of making another, which the caller
  // checks by counting.
  await loseOneAnswer(page, '/settings/stores');
  await button(page, 'Create store').click();
  await page.getByRole('alert').first().waitFor();
  await button(page, 'Create store').click();

  await field(page, 'Registered legal name').fill('Esi Mensah Enterprise');
  // Two million bytes are over the limit of 1MB, while the name, the type and the opening bytes
  // are those of a PDF, so size is the reason for the refusal.
  await upload(page, 'Upload Business registration', {
    name: 'papers.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.alloc(2_000_000, '%PDF'),
  });
  await expect(page.getByText('This file is too large. Maximum allowed is 1MB.').first()).toBeVisible();
  // The refused file must not take the name typed beside it away.
  await expect(field(page, 'Registered legal name')).toHaveValue('Esi Mensah Enterprise');
  await upload(page, 'Upload Business registration', 'docs/register.png');
  await expect(page.getByText('pending · register.png')).toBeVisible();
  await button(page, 'Preview document').click();
  await expect(page.getByRole('img', { name: 'register.png' }).first()).toBeAttached();
  await button(page, 'Close').last().click();
  await step(page, 'Business Verification');
  await button(page, 'Continue').click();

  await upload(page, 'Choose photo: Store icon', 'server/demo/pictures/corner-logo.webp');
  await button(page, 'Use photo').click();
  await step(page, 'Store Branding');
  await button(page, 'Continue').click();
  await step(page, 'Account Summary');
  await button(page, 'Go to my stores').click();
}

/**
 * Expects a till with no products yet, where "One by one" is offered. The price of 12 and the 20
 * pieces matter later: the sale is checked as 1200 cents.
 */
async function addProduct(page: Page, name: string): Promise<void> {
  await openAddress(page, '/store');
  await button(page, 'One by one').click();
  await button(page, 'Skip to About').click();
  await field(page, 'Product name').fill(name);
  await button(page, 'Next: Price').click();
  await button(page, 'Piece').click();
  await field(page, 'Sell price (GH₵)').fill('12');
  await button(page, 'Next: Ways to sell').click();
  await button(page, /^I only sell one size/).click();
  await field(page, 'Pieces').fill('20');
  await button(page, 'Save').click();
  await expect(page).toHaveURL(/\/store$/);
}

test('a stranger opens a shop and sells, through mistakes and lost answers, and gets in again offline', async ({
  page,
  server,
}) => {
  test.setTimeout(180_000);
  const count = (table: string) => server.store.all(table).length;
  // The test server starts with rows of its own, so growth is compared rather than totals. One
  // more of each is right although both requests were sent twice.
  const before = { users: count('users'), stores: count('stores') };
  await createAccount(page, server);
  await createStore(page);
  expect({ users: count('users'), stores: count('stores') }).toEqual({
    users: before.users + 1,
    stores: before.stores + 1,
  });
  // The newest row is the store just made. Its id is needed again to find the sale.
  const outlet = server.store.all('stores').at(-1);
  expect(outlet).toMatchObject({
    name: STORE,
    tax_rate: 20,
    open_market_id: 'kaneshie-market',
    logo_url: expect.any(String),
  });

  await expect(page).toHaveURL(/\/merchant$/);
  await button(page, `Open outlet ${STORE}`).click();
  // The sign-up asked for a first name alone, so the wizard asks for the rest before the store
  // opens.
  await field(page, 'Last name').waitFor();
  // An address doesn't get past the wizard.
  await openAddress(page, '/store');
  await expect(page).toHaveURL(/owner-setup-wizard/);
  await step(page, 'Your last name');
  await field(page, 'Last name').fill('Mensah');
  await button(page, 'Open my store').click();
  await expect(page).toHaveURL(/\/(home|store)$/);

  await addProduct(page, 'Gari 1 kg');
  await goTo(page, `${server.url}/store`, OWNER);
  await button(page, 'Skip for Now').click();
  await addToCart(page, { name: 'Gari 1 kg' });
  await showCart(page);
  await button(page, 'Checkout').click();
  await button(paymentSheet(page), 'Cash').click();
  await button(paymentSheet(page), 'Exact cash').click();
  await expect(receipt(page)).toContainText('Stall 14, Winneba Road, Kaneshie');
  await nextCustomer(page);
  // One piece at 12 makes 1200 cents. The list must have exactly one entry, so a sale sent twice
  // fails too. It is polled because the receipt can appear before the server has the sale.
  await expect.poll(() => server.store.ofOutlet('sales', String(outlet?.id))).toMatchObject([{ total_cents: 1200 }]);

  // Until a service worker controls the page, the application can't be served without a network,
  // so going offline any sooner would test nothing. The null stands for the function's argument,
  // since the options come third.
  await page.waitForFunction(() => navigator.serviceWorker.controller, null, { timeout: 60_000 });
  await page.getByRole('button', { name: 'Open app drawer' }).first().click();
  await signOut(page);
  // The session was ended while still online, so the sign-in that follows has to work from what
  // the device has kept.
  await page.context().setOffline(true);
  // Asked only when the application hasn't noticed yet that the network is gone.
  await page.addLocatorHandler(button(page, 'Try Offline'), (offer) => offer.click());
  await signIn(page, OWNER);
  await button(page, `Open outlet ${STORE}`).click();
  await expect(page).toHaveURL(/\/(home|store)$/);
  await page.getByRole('tab', { name: 'Till' }).click();
  // The product made earlier has to be at the till with the network off.
  await expect(button(page, 'Add Gari 1 kg')).toBeVisible();
});

test('an owner adds a store beside the one they have', async ({ page, server }) => {
  await signIn(page, TINY.owner);
  await button(page, 'Add outlet').click();
  await button(page, 'Create another store').click();
  await describeStore(page, 'Second Shop');
  await button(page, 'Create store').click();
  await step(page, 'Business Verification');
  await button(page, 'Skip for now').click();
  await step(page, 'Store Branding');
  await button(page, 'Skip for now').click();
  await expect(button(page, 'Open outlet Second Shop')).toContainText('Offline ready');
  // Both stores must belong to the same merchant: a set of their merchant ids keeps one entry,
  // where a second merchant would make it two.
  expect(new Set(server.store.all('stores').map(({ merchant_id }) => merchant_id)).size).toBe(1);
});

test('the demo makes nothing, and leaves nothing for the real sign-up that follows', async ({ page, server }) => {
  // Taken before the demo starts, to compare with at the end.
  const users = server.store.all('users').length;
  await button(page, 'Sign in').click();
  await button(page, 'Create an account').click();
  await button(page, 'Look around with a demo').click();
  await page.getByRole('radio', { name: 'Ghana' }).waitFor();
  // The buttons are pressed in this order with nothing typed, so the demo has to fill in every
  // step itself. Each click waits for its button to appear.
  for (const next of [
    'Continue',
    'Send code',
    'Verify',
    'Continue',
    'Use the demo passcode',
    'Skip for now',
    'Set up a store later',
    'Business account — store later',
  ]) {
    await button(page, next).click();
  }
  await button(page, 'Create my account').click();
  await choose(page, 'Ghana');
  await button(page, 'Continue').click();
  // The demo's number must not be waiting in the real form.
  await expect(field(page, 'Mobile number')).toBeEmpty();
  expect(server.store.all('users')).toHaveLength(users);
  // "Send code" was pressed in the demo, yet the server must not have sent a message.
  expect(server.messages).toEqual([]);
});

test('whoever closes the page before choosing a passcode can still get to a store', async ({ page, server }) => {
  await button(page, 'Create an account').click();
  await choose(page, 'Ghana');
  await button(page, 'Continue').click();
  await field(page, 'Mobile number').fill(OWNER.phone);
  await button(page, 'Send code').click();
  await field(page, 'Verification code').waitFor();
  await field(page, 'Verification code').fill(String(server.messages.at(-1)?.code));
  await field(page, 'First name').fill('Esi');
  await button(page, 'Continue').click();
  await step(page, 'Passcode');

  // Loading the page anew drops the unfinished form. The account exists by now but has no
  // passcode, so no lock can stand in the way.
  await page.goto(server.url);
  await button(page, 'Create your first outlet').click();
  // The passcode that was skipped is asked for here, before the first outlet can be described.
  await page.getByLabel('Passcode', { exact: true }).fill(OWNER.passcode);
  await button(page, 'Continue').click();
  await step(page, 'What You Sell');

  // From here on there is a passcode to ask for.
  await page.goto(server.url);
  await unlock(page, OWNER);
  // The store was never finished, so after the lock the offer to create one must still be there.
  await expect(button(page, 'Create your first outlet')).toBeVisible();
});
