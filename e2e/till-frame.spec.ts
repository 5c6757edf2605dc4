/*
 * Exercises what surrounds a sale at the till: keyboard shortcuts, the lock, adding a customer and
 * the way back between screens. The tests drive the page as a cashier would and look into the
 * server's store only where something must have been sent. Several reload the page or cut the
 * connection midway, to see that the state which should last does.
 */
import type { Page } from '@playwright/test';
import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, test } from './fixtures';
import { unlock } from './sign-in';

test.use({ viewport: DESKTOP });

/**
 * The name must match exactly, so a dialog whose name merely contains the word isn't taken for it.
 */
const dialog = (till: Page, name: string) => till.getByRole('dialog', { name, exact: true });
const search = (till: Page) => till.getByRole('searchbox', { name: 'Search products' });

async function ringUp(till: Page) {
  await till
    .getByRole('button', { name: /^Add Bar soap/ })
    .first()
    .click();
  // Pause sale becomes available once the cart holds something, so this waits until the item is
  // really in it.
  await expect(till.getByRole('button', { name: 'Pause sale' })).toBeEnabled();
}

test('a sale is paid by keyboard, and typing sets off no shortcut', async ({ till, server }) => {
  await ringUp(till);
  // Pressed as shortcuts, H pauses the sale, C opens the cart and 1 chooses a tender. Typed as
  // text, all three must land in the search box.
  await till.keyboard.type('hc1');
  await expect(search(till)).toHaveValue('hc1');
  await till.keyboard.press('Escape');
  await expect(search(till)).toHaveValue('');

  await till.keyboard.press('c');
  await expect(till).toHaveURL(/\/cart$/);
  await expect(till.getByRole('button', { name: 'Go back' })).toBeVisible();
  await till.keyboard.press('Enter');
  await expect(dialog(till, 'Payment')).toBeVisible();
  // Escape closes one layer at a time: first the payment, with the cart still there, and on the
  // next press the cart.
  await till.keyboard.press('Escape');
  await expect(dialog(till, 'Payment')).toBeHidden();
  await expect(till).toHaveURL(/\/cart$/);
  await till.keyboard.press('Escape');
  await expect(search(till)).toBeVisible();

  // Enter opens the payment from the register too, without passing through the cart. Key 1 then
  // moves the focus from the Cash button to the amount, and Enter completes the sale.
  await till.keyboard.press('Enter');
  await expect(dialog(till, 'Payment').getByRole('button', { name: 'Exact cash' })).toBeVisible();
  await expect(dialog(till, 'Payment').getByRole('button', { name: 'Cash', exact: true })).toBeFocused();
  await till.keyboard.press('1');
  await expect(dialog(till, 'Payment').getByRole('textbox')).toBeFocused();
  await till.keyboard.press('Enter');
  await expect(dialog(till, 'Receipt')).toBeVisible();
  // Nobody has read the change sooner: such an Enter would still be meant for the payment.
  await till.waitForTimeout(400);
  await till.keyboard.press('Enter');
  await expect(dialog(till, 'Receipt')).toBeHidden();
  await expect.poll(() => server.store.ofOutlet('transactions', TINY.storeId).length).toBe(1);
});

test('a changed key and a started day outlast a reload; the lock silences the keys', async ({ till, server }) => {
  await till.getByRole('button', { name: 'Start day' }).click();
  await till.getByRole('link', { name: 'Shortcuts' }).click();
  // After the click the button waits for a key, and the next one pressed becomes the new shortcut.
  await till.getByRole('button', { name: 'Pause current sale: H' }).click();
  await till.keyboard.press('F2');
  await expect(till.getByRole('button', { name: 'Pause current sale: F2' })).toBeVisible();

  await goTo(till, `${server.url}/store`, TINY.cashier);
  await expect(till.getByText(/^Day started at/)).toBeVisible();
  await ringUp(till);
  await till.keyboard.press('Control+Backquote');
  // The Delete button belongs to the lock's keypad. Waiting for it makes sure that F2 is pressed
  // on a locked till and not just before.
  await till.getByRole('button', { name: 'Delete' }).waitFor();
  await till.keyboard.press('F2');
  await unlock(till, TINY.cashier);
  // Still enabled, so the F2 pressed under the lock did nothing. The next F2 must pause the sale,
  // which also proves that the changed key outlasted the reload.
  await expect(till.getByRole('button', { name: 'Pause sale' })).toBeEnabled();
  await till.keyboard.press('F2');
  await expect(till.getByRole('button', { name: 'Pause sale' })).toBeHidden();
});

test('a customer who isn’t found is added offline, and is the sale’s', async ({ till, context, server }) => {
  await ringUp(till);
  await till
    .getByRole('button', { name: /^Customer:/ })
    .first()
    .click();
  // Cut off before the search, so neither finding nor saving the customer can lean on the server.
  await context.setOffline(true);
  await till.getByLabel('Search customers').fill('Yaa Asante');
  await till.getByRole('button', { name: 'Add customer' }).click();
  await till.getByLabel('Phone number').fill('024 555 0101');
  await till.getByRole('button', { name: 'Save customer' }).click();
  await expect(till.getByRole('dialog')).toHaveCount(0);
  await expect(till.getByText('Yaa Asante')).toBeVisible();
  await context.setOffline(false);
  const phones = () => server.store.ofOutlet('customers', TINY.storeId).map(({ phone }) => phone);
  // The number was typed as 024 555 0101 and arrives in international form, with 233 in place of
  // the leading 0. The longer timeout leaves room for the till to notice the connection and send.
  await expect.poll(phones, { timeout: 30_000 }).toContain('+233245550101');
});

test('Back leads to the screen before, also after a reload outside the tabs', async ({ till }) => {
  // The order matters: Customers is visited first, so it is the entry that Back must reach from
  // Printers.
  for (const [name, path] of [
    ['Customers', /customers$/],
    ['Printers', /printer-settings$/],
  ] as const) {
    await till.getByRole('navigation').getByRole('link', { name }).click();
    await till.waitForURL(path);
  }
  await till.reload();
  await unlock(till, TINY.cashier);
  // Hovering waits until the button can be used, so the printer screen is ready before going back,
  // and it presses nothing.
  await till.getByRole('button', { name: 'Add printer' }).hover();
  await till.goBack();
  await expect(till.getByRole('heading', { name: 'Customers' })).toBeVisible();
});
