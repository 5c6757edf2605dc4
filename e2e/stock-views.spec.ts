/*
 * Checks that the stock screens agree with each other and respect the rights of the person signed
 * in. The owner's test sells one item, then looks for the same remaining quantity on three screens
 * and in the list of movements, first with the server answering and then with its history requests
 * left without an answer. The cashier's test expects the value of the stock and the means to
 * adjust it to be withheld.
 */
import type { Page } from '@playwright/test';
import { TINY } from '../server/testing';
import { expect, goTo, test } from './fixtures';
import { addToCart, button, nextCustomer, payBy, salesOf } from './selling';

const [COCOA] = TINY.products;

/**
 * Changes the address without loading the page. pushState raises no event itself, so popstate is
 * sent by hand to tell the page's router about the new path.
 */
const open = (page: Page, path: string) =>
  page.evaluate((address) => {
    history.pushState({}, '', address);
    dispatchEvent(new PopStateEvent('popstate'));
  }, path);

const shown = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name }).filter({ visible: true }).first();

test.describe('an owner', () => {
  test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' } });

  test('finds one Floor quantity everywhere after a sale, with and without the server', async ({ till, server }) => {
    await goTo(till, `${server.url}/store`, TINY.owner);
    await addToCart(till, COCOA);
    const sheet = await payBy(till, 'Cash');
    await sheet.getByLabel('Amount received').fill('45');
    await button(sheet, 'Complete sale').click();
    await nextCustomer(till);
    // The lookarounds accept 23 only as a whole number: 123, 23.50 and 1,234 don't match, so part
    // of a price can't pass for the quantity.
    const left = /(?<![\d.,])23(?![\d.,])/;
    await expect(till.getByText(left).first()).toBeVisible();
    await expect.poll(() => salesOf(server)).toHaveLength(1);

    // In the pattern, the lookahead passes over buttons whose name starts with Add. The path given
    // to expect names the failing screen.
    for (const path of ['/products', '/inventory', '/stockloom']) {
      await open(till, path);
      await expect(
        shown(till, new RegExp(`^(?!Add).*${COCOA.name}`))
          .getByText(left)
          .first(),
        path,
      ).toBeVisible();
    }
    await shown(till, COCOA.name).click();
    await button(till, 'Movements').filter({ visible: true }).last().click();
    await expect(shown(till, /^Sold/)).toContainText('On hand 23');
    await expect(till.getByText('This list is on this phone.')).toBeHidden();

    // Choosing another type afterwards asks for a new list while the history goes unanswered, so
    // the notice that was hidden must now show, with the same 23.
    server.faults.always(/stock-history/, { kind: 'no-answer' });
    await button(till, 'Type: All').click();
    await till.getByRole('menuitem', { name: 'Sold' }).click();
    await expect(till.getByText('This list is on this phone.')).toBeVisible();
    await shown(till, /^Sold/).click();
    await expect(till.getByText('On hand after').locator('..')).toContainText('On hand 23');
  });
});

test('a cashier sees the stock, but neither its value nor a way to change it', async ({ till, server }) => {
  // The address itself asks for the adjust action, and a cashier must still get the read-only
  // notice. It also fills the search with the product's name, hence Show all before looking for
  // another product.
  await goTo(till, `${server.url}/inventory?productId=${COCOA.id}&action=adjust`, TINY.cashier);
  await expect(till.getByRole('searchbox')).toHaveValue(COCOA.name);
  await expect(till.getByText('Cashier access is read-only here.')).toBeVisible();
  await button(till, 'Show all').click();
  await expect(shown(till, 'Bar soap')).toContainText('Low stock');
  await expect(till.getByText('Stock value')).toBeHidden();

  await open(till, '/stockloom');
  await shown(till, COCOA.name).click();
  await expect(till.getByText('Largest pack first.')).toBeVisible();
  await expect(till.getByText('912.00')).toBeHidden();
});
