/*
 * Adds, moves and removes shelves on the owner's page, and compares the names left in the server's
 * store after the changes.
 */
import { expect } from '@playwright/test';
import { TINY } from '../server/testing';
import { goTo, test } from './fixtures';

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' } });

test('an owner adds, moves and removes shelves, and the server follows', async ({ till, server }) => {
  await goTo(till, `${server.url}/categories/generate`, TINY.owner);
  await expect(till).toHaveURL(/\/categories$/);
  // Reads the store directly. A removed shelf can remain as a row with `deleted_at`, so those are
  // left out, and the rest are put in the order of `sort_order`. It is polled, since a click
  // returns before the server has the change.
  const onServer = () =>
    server.store
      .ofOutlet('product_categories', TINY.storeId)
      .filter((shelf) => !shelf.deleted_at)
      .sort((a, b) => Number(a.sort_order) - Number(b.sort_order))
      .map((shelf) => shelf.name);
  const choose = async (shelf: string, action: string) => {
    await till.getByRole('button', { name: `Change ${shelf}` }).click();
    await till.getByRole('menuitem', { name: action }).click();
  };

  for (const name of ['Drinks', 'Soap', 'Tins']) {
    await till.getByRole('button', { name: 'Add shelf' }).click();
    await till.getByLabel('Shelf name').fill(name);
    await till.getByRole('button', { name: 'Save' }).click();
  }
  await choose('Tins', 'Move up');
  await expect.poll(onServer).toEqual(['Drinks', 'Tins', 'Soap']);
  await choose('Drinks', 'Remove');
  // The menu item merely asks; this second press confirms.
  await till.getByRole('button', { name: 'Remove' }).click();
  await expect.poll(onServer).toEqual(['Tins', 'Soap']);
});
