import type { Page } from '@playwright/test';
import { type TestServer, TINY } from '../server/testing';
import { DESKTOP, expect, test } from './fixtures';
import { addToCart, button, cartIsKept, nextCustomer, payBy } from './selling';
import { locked, unlock } from './sign-in';

/** A browser writes its local storage to the disk up to a minute late, and a power cut takes that minute. */

test.use({ viewport: DESKTOP });

const [COCOA, SUGAR] = TINY.products;
const CART = 'pos-cart-storage';

/** On a busy disk the application's own log of changes is written a good moment later, and nobody cuts the power so soon. */
const isLogged = (till: Page) =>
  expect
    .poll(() =>
      till.evaluate(
        () =>
          new Promise((resolve) => {
            const opening = indexedDB.open('key-value-log');
            opening.onsuccess = () => {
              const reading = opening.result.transaction('changes').objectStore('changes').get('storage:last_change');
              reading.onsuccess = () => resolve(String(reading.result) === localStorage.getItem('storage:last_change'));
              opening.result.close();
            };
          }),
      ),
    )
    .toBe(true);

/** Brings back the storage as it was on the disk by then, and maybe the cart of the tab. */
async function cutPower(till: Page, server: TestServer, onDisk: Record<string, string>, ownCart = ''): Promise<void> {
  await isLogged(till);
  // Not an address at which the application starts, and writes.
  await till.goto(`${server.url}/manifest.json`);
  await till.evaluate(
    ([settings, key, cart]) => {
      sessionStorage.clear();
      if (cart) sessionStorage.setItem(key, cart);
      localStorage.clear();
      for (const [name, value] of Object.entries(settings)) localStorage.setItem(name, value);
    },
    [onDisk, CART, ownCart] as const,
  );
  await till.goto(`${server.url}/store`);
  await expect(locked(till)).toBeVisible();
}

test('the cart has also what was rung up last, and what was paused still waits', async ({ till, server }) => {
  await addToCart(till, SUGAR);
  await cartIsKept(till, SUGAR.name);
  const onDisk = await till.evaluate(() => ({ ...localStorage }));
  await button(till, 'Pause sale').click();
  await addToCart(till, SUGAR);
  await addToCart(till, COCOA);
  await cartIsKept(till, COCOA.name);
  await cutPower(till, server, onDisk);
  await unlock(till, TINY.cashier);
  await expect(button(till, 'Paused sales: 1')).toBeVisible();
  await expect(button(till, `Remove ${SUGAR.name}`)).toBeVisible();
  await expect(button(till, `Remove ${COCOA.name}`)).toBeVisible();
});

test('nothing is taken from the next customer, when the last one was served in the same minute', async ({
  till,
  server,
}) => {
  await addToCart(till, COCOA);
  await cartIsKept(till, COCOA.name);
  const onDisk: Record<string, string> = await till.evaluate(() => ({ ...localStorage }));
  await payBy(till, 'Exact cash');
  await nextCustomer(till);
  await addToCart(till, SUGAR);
  await cartIsKept(till, SUGAR.name);
  await cutPower(till, server, onDisk, onDisk[CART]);
  await unlock(till, TINY.cashier);
  await expect(button(till, `Remove ${SUGAR.name}`)).toBeVisible();
  await expect(button(till, `Remove ${COCOA.name}`)).toBeHidden();
});

test('who guessed a passcode too often stays locked out', async ({ till, server }) => {
  const onDisk: Record<string, string> = await till.evaluate(() => ({ ...localStorage }));
  await till.reload();
  await expect(locked(till)).toBeVisible();
  for (let guess = 0; guess < 3; guess++) {
    await till.keyboard.type('000001');
    await expect(locked(till).getByText(guess < 2 ? /^Incorrect passcode/ : /^Too many/)).toBeVisible();
  }
  await cutPower(till, server, onDisk);
  await till.keyboard.type(TINY.cashier.passcode);
  await expect(locked(till).getByText(/^Too many/)).toBeVisible();
});
