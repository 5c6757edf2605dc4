/*
 * Checks that controls can be reached in two situations: with the keyboard alone at a desktop, and
 * by touch on a phone where something else is in the way. The keyboard test is one long walk, in
 * which each step sets out from where the focus was left by the step before. So a dialog or menu
 * that drops the focus shows up in the step that follows it. The phone tests compare the places of
 * elements on the screen instead.
 */
import type { Page } from '@playwright/test';
import { TINY } from '../server/testing';
import { DESKTOP, expect, openAddress, PHONE, test } from './fixtures';
import { button, receipt } from './selling';

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' } });

/** Presses Tab until the control has the focus, as somebody does who has no mouse. */
async function tabTo(till: Page, name: string | RegExp, most = 60): Promise<void> {
  // The same name may belong to a link, a button or a tab, so all three are tried and the first
  // match counts.
  const control = till
    .getByRole('link', { name, exact: true })
    .or(till.getByRole('button', { name, exact: true }))
    .or(till.getByRole('tab', { name, exact: true }))
    .first();
  await expect(control).toBeVisible();
  // Tab is pressed before the first look, so a control that has the focus already is found only
  // after a whole round.
  for (let step = 0; step < most; step += 1) {
    await till.keyboard.press('Tab');
    if (await control.evaluate((element) => element === document.activeElement)) return;
  }
  throw new Error(`No Tab leads to ${name}`);
}

test.describe('without a mouse', () => {
  test.use({ viewport: DESKTOP });

  test('one sells, reads a customer’s statement and changes the period of a report', async ({ till }) => {
    const press = async (name: string | RegExp, key: string) => {
      await tabTo(till, name);
      await till.keyboard.press(key);
    };
    await press('Till', 'Enter');
    await expect(till).toHaveURL(/\/store$/);
    await till.getByRole('searchbox', { name: 'Search products' }).press('Escape');
    await press('Add Bar soap', 'Space');
    await press('Checkout', 'Enter');
    await press('Exact cash', 'Enter');
    await expect(receipt(till)).toBeVisible();
    await press(/Next customer/, 'Space');
    await expect(receipt(till)).toBeHidden();

    await press('Customers', 'Space');
    await press(/^Adwoa Sarpong/, 'Enter');
    await press('Statement', 'Space');
    await expect(till.getByRole('tab', { name: 'Statement', selected: true })).toBeVisible();
    await till.keyboard.press('Escape');
    // The focus has to return to the row that opened the customer, or whoever has no mouse would
    // lose their place in the list.
    await expect(till.getByRole('button', { name: /^Adwoa Sarpong/ })).toBeFocused();

    await press('Reports', 'Enter');
    await press('Sales by hour', 'Enter');
    await press('Date range', 'Enter');
    // The arrow key below goes to whatever has the focus, so that must be inside the menu by now.
    await expect(till.getByRole('menu').locator(':focus')).toBeVisible();
    await till.keyboard.press('ArrowDown');
    await till.keyboard.press('Enter');
    await expect(till.getByRole('menu')).toHaveCount(0);
  });
});

test.describe('on a phone', () => {
  test.use({ viewport: PHONE });

  test('a message stands above the open menu, and a tap on it reaches what it covers', async ({ till }) => {
    await till.getByRole('button', { name: 'Open app drawer' }).click();
    const menu = till.getByRole('dialog', { name: 'App drawer' });
    await button(menu, 'Sync').click();
    const message = till.getByRole('alert');
    await expect(message).toHaveText(/up to date/);
    // The colour scheme tells whether Theme was really pressed: it turns from light to dark only
    // if the tap gets through the message.
    const colours = () => till.evaluate(() => document.documentElement.style.colorScheme);
    expect(await colours()).toBe('light');
    const [above, covered] = [await message.boundingBox(), await button(menu, 'Theme').boundingBox()];
    if (!above || !covered) throw new Error('Message and menu are both in view.');
    // Where the two overlap.
    await till.mouse.click(covered.x + covered.width / 2, above.y + above.height - 3);
    await expect(message).toHaveCount(0);
    expect(await colours()).toBe('dark');
  });

  test('a list’s card ends with its last row, above the tab bar', async ({ till }) => {
    // Once at the phone's full height and once at 520, where less of the list fits above the tab
    // bar.
    for (const height of [PHONE.height, 520]) {
      await till.setViewportSize({ ...PHONE, height });
      await openAddress(till, '/customers');
      const row = till.getByRole('button', { name: /^Adwoa Sarpong/ });
      await row.scrollIntoViewIfNeeded();
      const { y = 0, height: rowHeight = 0 } = (await row.boundingBox()) ?? {};
      const card = await row.evaluate((element) => {
        let around: Element | null = element;
        // Climbs from the row to the nearest element with this rounded corner, which is taken for
        // the card. Without one the result is undefined and the checks fail.
        while (around && getComputedStyle(around).borderBottomLeftRadius !== '14px') around = around.parentElement;
        return around?.getBoundingClientRect().bottom;
      });
      // A precision of -1 allows less than 5 pixels of difference: a row that ends at 460 wants a
      // card that ends between 455 and 465.
      expect(card).toBeCloseTo(y + rowHeight, -1);
      expect(card).toBeLessThan((await till.getByRole('tablist').boundingBox())?.y ?? 0);
    }
  });
});
