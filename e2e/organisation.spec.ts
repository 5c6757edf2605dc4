/*
 * Walks an owner through the pages of the organisation and checks where links and steps back lead,
 * on a wide screen and on a phone. Two tests also watch the network: one collects refusals after a
 * change of person, the other counts the calls made before the overview has arrived. For the
 * count, outlets are written straight into the server's store before the page is opened.
 */
import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, openAddress, PHONE, test } from './fixtures';
import { enterOutlet, signOut } from './sign-in';

/** The Control Centre: from outlet to outlet, to the till and back, also with many of them. */

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, viewport: DESKTOP });

const OUTLETS = 50;
/**
 * The limit doesn't grow with the number of outlets, so one call per outlet would break it at
 * once.
 */
const MOST_CALLS = 5;

test('the open till is one tap away, and a step back leads to where one came from', async ({ till, server }) => {
  await goTo(till, `${server.url}/merchant`, TINY.owner);
  const rail = till.getByRole('navigation', { name: 'Organisation' });
  await expect(rail.getByRole('link', { name: 'Home' })).toHaveAttribute('aria-current', 'page');
  await expect(rail.getByRole('link', { name: 'Insights' })).toBeVisible();
  await rail.getByRole('link', { name: 'Devices' }).click();
  await expect(till.getByRole('heading', { name: 'Devices' })).toBeVisible();

  await rail.getByRole('link', { name: 'Tiny Shop' }).click();
  await expect(till).toHaveURL(/\/home$/);
  // The browser's own Back has to return to Devices, the page before the till, and not to the
  // start of the organisation.
  await till.goBack();
  await expect(till).toHaveURL(/\/merchant\/devices$/);

  await till.setViewportSize(PHONE);
  await expect(rail).toBeHidden();
  await till.getByRole('button', { name: 'Open menu' }).click();
  await till.getByRole('dialog').getByRole('button', { name: 'Settings' }).click();
  await expect(till).toHaveURL(/\/merchant\/device-support$/);
  // The button in the page follows the same rule as the browser's Back: Settings was opened from
  // Devices, so it leads there.
  await till.getByRole('button', { name: 'Go back' }).click();
  await expect(till).toHaveURL(/\/merchant\/devices$/);
});

test('what an owner had open asks for nothing once a cashier signs in', async ({ till, server }) => {
  await goTo(till, `${server.url}/merchant`, TINY.owner);
  const rail = till.getByRole('navigation', { name: 'Organisation' });
  await rail.getByRole('link', { name: 'Bulk upload' }).click();
  await expect(till.getByRole('heading', { name: 'Bulk upload' })).toBeVisible();
  await rail.getByRole('link', { name: 'Tiny Shop' }).click();
  await expect(till).toHaveURL(/\/home$/);
  await signOut(till);
  const refused: string[] = [];
  // The listener is added after the owner has signed out, so it hears only what is asked from then
  // on. Addresses are collected instead of counted, so a failure shows which call was refused.
  till.on('response', (response) => {
    if (response.status() === 403) refused.push(response.url());
  });
  await enterOutlet(till, TINY.cashier);
  expect(refused).toEqual([]);
});

test(`${OUTLETS} outlets are there after a few calls`, async ({ till, server }) => {
  server.store.change({}, (write) => {
    const first = server.store.get('stores', TINY.storeId);
    // Starts at 1 because the shop has one outlet already: 49 copies and that one make 50.
    for (let n = 1; n < OUTLETS; n += 1) {
      // Two digits keep the id at its full length: 7 becomes 07, which ends the id in 0107.
      const id = `20000000-0000-4000-8000-0000000001${String(n).padStart(2, '0')}`;
      // The copy drops the store code, so it doesn't repeat that of the first outlet.
      write.put('stores', { ...first, id, name: `Outlet ${n}`, store_code: undefined });
      // Every new outlet gets a membership copied from the owner's, with its own id, to tie the
      // owner to it.
      write.put('store_members', {
        ...server.store.get('store_members', TINY.owner.memberId),
        id: `m${n}`,
        store_id: id,
      });
    }
  });
  await goTo(till, `${server.url}/invitations`, TINY.owner);
  // The calls of the page before must be over, or they would be counted with those of the
  // overview.
  await till.waitForLoadState('networkidle');
  const calls: string[] = [];
  till.on('request', (request) => {
    if (request.resourceType() === 'fetch') calls.push(new URL(request.url()).pathname);
  });
  // The wait begins before the page is opened, so the answer can't be missed. The list is copied
  // at that moment, and later calls don't count.
  const asked = till.waitForResponse(/\/overview$/).then(() => [...calls]);
  await openAddress(till, '/merchant');
  await till.getByRole('button', { name: 'Open outlet Outlet 7' }).first().waitFor();
  await expect(till.getByRole('heading', { name: `${OUTLETS} outlets` })).toBeVisible();
  await expect(till.getByRole('button', { name: /^People/ })).toBeVisible();
  // What the application asks for at any time, on whichever page.
  const home = (await asked).filter((path) => !/\.(js|wasm|ttf)$|^\/(version|healthz|sync\/)|\/me\/status$/.test(path));
  // The second argument prints the paths when the limit is exceeded.
  expect(home.length, home.join('\n')).toBeLessThanOrEqual(MOST_CALLS);
});
