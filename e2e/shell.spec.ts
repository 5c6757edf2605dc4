/*
 * Checks in a real browser that addresses, sessions and the lock survive deep links, reloads and a
 * second tab. Tests that begin with a sign-in of their own open pages on one shared server, while
 * the others take a `till` page from the fixtures. Playwright gives each test a fresh browser
 * context, so no session passes from one to the next, but the shared server's data does. A test
 * that changes that data can therefore disturb the ones after it.
 */
import type { BrowserContext, Page } from '@playwright/test';
import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { expect, goTo, PHONE, stepsAreDone, test } from './fixtures';
import { addToCart, cartIsKept, tapTwice } from './selling';
import { enterOutlet, locked, signIn, unlock } from './sign-in';

/** What only a browser shows of the frame: its address, its reload and its other tabs. */

/** For the sign-ins, which need nothing of their own. */
let shared: TestServer;
// Playwright runs this once in every worker process, so tests that land in different workers don't
// share a server.
test.beforeAll(async () => {
  shared = await startTestServer({ webFolder: WEB_FOLDER });
});
test.afterAll(() => shared.stop());

/**
 * Opens the path before anybody is signed in, so the application has to remember it through the
 * sign-in. It returns once the passcode is typed, not once the workspace stands, so a caller must
 * first wait for an address or a button.
 */
async function startWork(context: BrowserContext, path = '/', person = TINY.cashier): Promise<Page> {
  const page = await context.newPage();
  await page.goto(shared.url + path);
  await signIn(page, person);
  return page;
}

test('a page opened at a deep path gets there through the sign-in', async ({ context }) => {
  const page = await startWork(context, '/settings/sync-status?from=mail');
  // The pattern ends right after the query, so losing `from=mail` on the way through the sign-in
  // fails as surely as losing the path.
  await expect(page).toHaveURL(/\/settings\/sync-status\?from=mail$/);
  await expect(page.getByRole('heading', { name: 'Recent activity' })).toBeVisible();
});

test('an owner gets there too, after choosing the outlet', async ({ context }) => {
  const page = await startWork(context, '/settings/sync-status', TINY.owner);
  // The address has a second stop to outlast here: an owner first lands on a choice of outlets.
  await page.getByRole('button', { name: 'Open outlet Tiny Shop' }).click();
  await expect(page).toHaveURL(/\/settings\/sync-status$/);
  // The launch has ended, and covers nothing.
  await expect(page.getByRole('dialog')).toBeHidden();
});

test('an owner who comes back to an outlet has one workspace', async ({ context }) => {
  const page = await startWork(context, '/', TINY.owner);
  await page.getByRole('button', { name: 'Open outlet Tiny Shop' }).click();
  // A link is used, not a new address, so whatever the first opening left behind is still there
  // when the outlet is opened again.
  await page.getByRole('link', { name: 'Control Centre' }).click();
  await page.getByRole('button', { name: 'Open outlet Tiny Shop' }).click();
  await expect(page).toHaveURL(/\/home$/);
  await expect(page.getByRole('dialog')).toBeHidden();
  // Hidden buttons are counted too, because a leftover workspace that is merely covered would
  // otherwise go unnoticed. Two workspaces would give a count of 2.
  await expect(page.getByRole('button', { name: /^Account menu/, includeHidden: true })).toHaveCount(1);
});

test('a reload locks the till, and only the passcode of the person at it opens it', async ({ till: page }) => {
  await stepsAreDone(page);
  await page.reload();
  await expect(locked(page)).toContainText(TINY.cashier.first);

  // This passcode is a valid one, but of another person, so a lock that took anybody's would open
  // here. Waiting for the message before typing again keeps the two entries apart.
  await page.keyboard.type(TINY.owner.passcode);
  await expect(locked(page)).toContainText('Incorrect passcode.');
  await page.keyboard.type(TINY.cashier.passcode);
  await expect(locked(page)).toBeHidden();
  await expect(page).toHaveURL(/\/store$/);
});

test('whoever reloads again before the page is there stays at it', async ({ till: page, server }) => {
  await goTo(page, `${server.url}/customers`, TINY.cashier);
  // The script runs in every document loaded from here on, ahead of the page's own scripts.
  // Session storage outlives a reload in the same tab, so the mark `again` limits it to one extra
  // reload instead of an endless row of them.
  await page.addInitScript(() => {
    const replace = history.replaceState;
    history.replaceState = function (...entry) {
      // The real call comes first, so `location` already shows the new address when it is
      // compared. The reload waits for the next frame, which lets the caller finish.
      replace.apply(this, entry);
      const isElsewhere = !location.pathname.endsWith('/customers');
      if (!isElsewhere || sessionStorage.getItem('again')) return;
      sessionStorage.setItem('again', 'yes');
      requestAnimationFrame(() => location.reload());
    };
  });
  await page.reload();
  // While the page reloads, `evaluate` can fail because its document is gone. The catch turns that
  // into null, and the poll asks again.
  await expect.poll(() => page.evaluate(() => sessionStorage.getItem('again')).catch(() => null)).toBe('yes');
  await unlock(page, TINY.cashier);
  await expect(page).toHaveURL(/\/customers$/);
});

test('a double tap that opens a part of the menu presses nothing in it', async ({ till: page }) => {
  await page.setViewportSize(PHONE);
  await page.getByRole('button', { name: 'Open app drawer' }).click();
  const account = page.getByRole('button', { name: 'Expand account menu' });
  await tapTwice(account);
  // Were the second tap to count, it could fold the menu again or press what has just appeared
  // under the finger. The button still offering to collapse rules out the first, the unchanged
  // address a way to another page.
  await expect(page.getByRole('button', { name: 'Collapse account menu' })).toBeVisible();
  await expect(page).toHaveURL(/\/store$/);
});

test('a lock from the drawer takes the keyboard at once', async ({ till: page }) => {
  await page.setViewportSize(PHONE);
  await page.getByRole('button', { name: 'Open app drawer' }).click();
  await page.getByRole('button', { name: 'Lock', exact: true }).click();
  await expect(locked(page)).toBeVisible();
  // Nothing is clicked before typing, so the pad must listen by itself. Three digits go in before
  // the click on the heading and the rest after it; the lock opens only if the click neither drops
  // them nor takes the keyboard away.
  await page.keyboard.type(TINY.cashier.passcode.slice(0, 3));
  // And keeps it after a click beside the pad.
  await locked(page).getByRole('heading').click();
  await page.keyboard.type(TINY.cashier.passcode.slice(3));
  await expect(locked(page)).toBeHidden();
});

test('a sales rep is still on the road after a reload', async ({ context }) => {
  const page = await context.newPage();
  await page.goto(shared.url);
  await enterOutlet(page, TINY.rep);
  await expect(page).toHaveURL(/\/home$/);
  // The launch, which ends after the address is there, takes a step back of its own.
  await stepsAreDone(page);
  await page.reload();
  await expect(locked(page)).toBeVisible();
  await page.keyboard.type(TINY.rep.passcode);
  // The page itself has one of that name, too, once it has loaded.
  await expect(page.getByRole('tab', { name: 'Home' }).last()).toBeVisible();
  // This also passes when nothing has been drawn yet, so it has to follow the wait for the Home
  // tab.
  await expect(page.getByRole('tab', { name: 'Till' })).toBeHidden();
});

test('a wrong address leads straight to work', async ({ till: page, server }) => {
  await stepsAreDone(page);
  // The final address wouldn't betray a detour through the sign-in, so each path on the way is
  // collected. The listener has to be there before the navigation starts.
  const visited: string[] = [];
  page.on('framenavigated', (frame) => visited.push(new URL(frame.url()).pathname));
  await page.goto(`${server.url}/nowhere`);
  await expect(page).toHaveURL(/\/store$/);
  expect(visited).not.toContain('/auth/login');
});

test('a lock holds in every tab, and each is opened by itself', async ({ till: first, context, server }) => {
  const second = await context.newPage();
  await second.goto(server.url);
  // The second tab shares the first one's session but comes up locked, and needs the passcode for
  // itself.
  await unlock(second, TINY.cashier);
  await first.getByRole('button', { name: 'Lock', exact: true }).click();
  await expect(locked(second)).toBeVisible();
  await first.bringToFront();
  await unlock(first, TINY.cashier);
  // Locking spreads to the other tab, unlocking doesn't: the second stays shut although the same
  // cashier has just opened the first.
  await expect(locked(second)).toBeVisible();
});

test('whoever signs in where the owner was signed out begins at their own work', async ({ context }) => {
  const first = await startWork(context, '/merchant/devices', TINY.owner);
  await expect(first).toHaveURL(/\/merchant\/devices$/);
  const second = await context.newPage();
  await second.goto(shared.url);
  // The sign-out is pressed in the second tab, and the first must reach the sign-in without being
  // touched.
  await second.getByRole('button', { name: 'Sign out' }).click();
  await expect(first).toHaveURL(/\/auth\/login$/);
  // `enterOutlet` accepts just `/store` or `/home`, so being sent back to the owner's
  // `/merchant/devices` would fail here.
  await enterOutlet(first, TINY.cashier);
});

test('who signs out at a lock ends the session in every tab, and the open sale waits for its cashier', async ({
  till: first,
  context,
  server,
}) => {
  await addToCart(first, TINY.products[0]);
  // The sale has to be kept before the session ends, or there would be nothing for the cashier to
  // come back to.
  await cartIsKept(first, TINY.products[0].name);
  const second = await context.newPage();
  await second.goto(server.url);
  await expect(locked(second)).toBeVisible();

  await first.bringToFront();
  await first.getByRole('button', { name: 'Lock', exact: true }).click();
  await locked(first).getByRole('button', { name: 'Sign out' }).click();
  for (const page of [second, first]) await expect(page).toHaveURL(/\/auth\/login$/);
  await enterOutlet(first, TINY.cashier);
  // The cart returns as one paused sale, which the cashier finds after signing in again.
  await expect(first.getByRole('button', { name: 'Paused sales: 1' })).toBeVisible();
});
