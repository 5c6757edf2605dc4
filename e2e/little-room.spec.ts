/*
 * Opens the shop on small screens and checks that what a person has to read or press is neither
 * covered nor lost. Seeing is judged by asking the browser which element lies on top at two points
 * of a row, so a bar drawn over it counts as a failure. The lists are tried at two low screen
 * sizes. The other tests run with touch and imitate the on-screen keyboard by making the viewport
 * lower.
 */
import type { Locator } from '@playwright/test';
import { OWNER } from '../server/demo/people';
import { expect, openAddress, PHONE, test } from './fixtures';
import { button } from './selling';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: PHONE });

/** Neither a page's head nor the tab bar lies over any of it. */
const isReadable = (row: Locator) =>
  row.evaluate((element) => {
    // The box is measured relative to the viewport, the same coordinates that elementFromPoint
    // takes.
    const { left, width, top, bottom } = element.getBoundingClientRect();
    const at = (y: number) => document.elementFromPoint(left + width / 2, y);
    // A row from 100 to 160 is probed at 104 and 156. Outside of the viewport elementFromPoint
    // gives null, which no element contains, so a row that is scrolled away counts as unreadable.
    return [top + 4, bottom - 4].every((y) => element.contains(at(y)));
  });

for (const [device, width, height] of [
  ['a phone on its side', 740, 360],
  ['a small tablet', 962, 432],
] as const) {
  test(`on ${device} the last row of sales, products and stock can be read`, async ({ till }) => {
    await till.setViewportSize({ width, height });
    for (const [path, search, name] of [
      ['/sales', 'labadi', /^Labadi.*, \d\d:\d\d, /],
      ['/products', 'aburi', /^Aburi/],
      ['/inventory', 'aburi', /^Aburi/],
    ] as const) {
      await openAddress(till, path);
      if (path === '/sales') {
        // In the morning nothing has been sold yet.
        await button(till, 'Date range').click();
        await till.getByRole('menuitem', { name: 'All time' }).click();
      }
      await till.getByRole('searchbox').fill(search);
      const rows = till.getByRole('button', { name });
      // With a second match on the page, the last row is not the first one as well.
      await expect(rows.nth(1)).toBeVisible();
      const scrollToLast = async () => {
        await rows.last().evaluate((row) => row.scrollIntoView());
        return isReadable(rows.last());
      };
      // Each try scrolls again and looks up the last row anew, so a list that still shifts after
      // the first scroll gets another chance.
      await expect.poll(scrollToLast).toBe(true);
    }
  });
}

test.describe('beside a phone’s keyboard', () => {
  test.use({ hasTouch: true, isMobile: true });

  test('a corrected price stays in sight while it is typed', async ({ till, server }) => {
    const ids = server.store.all('products').filter(({ name }) => /^Aburi/.test(String(name)));
    // In the template the array of ids turns into one text with commas between them.
    await openAddress(till, `/merchant/price-update?product_ids=${ids.map(({ id }) => id)}`);
    await till.getByLabel('Percentage', { exact: true }).fill('10');
    await button(till, 'Preview').tap();
    const price = till.getByLabel(/^New price for/).first();
    await price.tap();
    // The size changes after the tap, as a keyboard comes up once a field has the focus.
    await till.setViewportSize({ width: PHONE.width, height: 320 });
    await price.scrollIntoViewIfNeeded();
    await expect.poll(() => isReadable(price)).toBe(true);
  });

  test('a filter that is pressed while somebody types opens, and stays open as the keyboard goes', async ({ till }) => {
    await openAddress(till, '/products');
    await till.getByRole('button', { name: /^Filters/ }).tap();
    await till.getByRole('searchbox').tap();
    await till.setViewportSize({ width: PHONE.width, height: 400 });
    await till.getByRole('button', { name: /^Stock: / }).tap();
    const entry = till.getByRole('menuitem', { name: 'Out of stock' });
    await expect(entry).toBeVisible();
    // The full height comes back while the menu is open, and the same entry must still take the
    // tap.
    await till.setViewportSize(PHONE);
    await entry.tap();
    await expect(till.getByRole('button', { name: 'Stock: Out of stock' })).toBeVisible();
  });

  test('a partner’s member is searched for while the list moves', async ({ till }) => {
    await openAddress(till, '/partners');
    await till.getByRole('button', { name: /^Korle Hall Students/ }).tap();
    await till.getByRole('tab', { name: /^Members/ }).tap();
    const search = till.getByRole('searchbox', { name: 'Search customers' });
    await search.tap();
    await till.setViewportSize({ width: PHONE.width, height: 400 });
    // As the browser does it, to bring the field into view.
    await search.evaluate(async (field) => {
      // The listener has to be there before the scrolling starts. It captures, because the scroll
      // event of an inner element doesn't bubble up to the window.
      const scrolled = new Promise((resolve) => addEventListener('scroll', resolve, { capture: true, once: true }));
      field.scrollIntoView({ block: 'start' });
      await scrolled;
    });
    await expect(search).toBeFocused();
  });
});
