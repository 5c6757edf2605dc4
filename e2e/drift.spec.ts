/*
 * Changes a till's local database behind the application's back and checks that the till notices,
 * names what is wrong and mends it by itself. A second tab, without the application, opens the
 * same database to spoil two rows, and later to read what became of them. In between, a change on
 * the server sets off the sync in which the till compares itself.
 */
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { TINY } from '../server/testing';
import { buildBarePage } from './bare-page';
import { expect, test } from './fixtures';

/**
 * Sugar loses its listing and cocoa its stock figure; soap is left whole and only sets off the
 * cycle.
 */
const [cocoa, sugar, soap] = TINY.products;

/** A tab without the application, on the till's database. Nothing tells the till what it writes. */
async function openBehindItsBack(till: Page): Promise<Page> {
  const folder = test.info().outputPath('bare');
  await buildBarePage('e2e/database-page.ts', folder);
  const tab = await till.context().newPage();
  // Browser storage belongs to an origin, so the tab must load an address of the till's own server
  // to reach its database.
  await tab.goto(new URL('/healthz', till.url()).href);
  await tab.addScriptTag({ path: join(folder, 'page.js') });
  await tab.evaluate(async () => {
    globalThis.db = await driver.open('qivo_pos.db');
  });
  // The new tab may have put the till in the background.
  await till.bringToFront();
  return tab;
}

test('a spoiled product and stock figure are named, mended, and the banner goes', async ({ till, server }) => {
  test.slow();
  await expect(till.getByRole('searchbox', { name: 'Search products' })).toBeVisible();
  const tab = await openBehindItsBack(till);
  await tab.evaluate(
    (sql) => db.execAsync(sql),
    `UPDATE store_products SET is_active = 0 WHERE product_id = '${sugar.id}';
     UPDATE inventory_balances SET quantity_base = 3 WHERE product_id = '${cocoa.id}'`,
  );
  // Any change of the catalogue brings a cycle, and has the digests read anew.
  server.store.change({}, (write) => write.put('products', { id: soap.id, name: 'Bar soap' }));

  const banner = till.getByRole('status', { name: /on this till/ });
  await expect(banner).toContainText(
    /Product list and Stock by location on this till need checking\. You can still take sales\./,
    { timeout: 60_000 },
  );
  await expect(banner).toBeHidden({ timeout: 60_000 });

  // Read from the database itself, since the banner's going alone wouldn't prove that the rows are
  // right.
  const mended = await tab.evaluate(
    (sql) => db.getFirstAsync(sql),
    `SELECT (SELECT is_active FROM store_products WHERE product_id = '${sugar.id}') AS listed,
       (SELECT quantity_base FROM inventory_balances WHERE product_id = '${cocoa.id}') AS stock`,
  );
  expect(mended).toEqual({ listed: 1, stock: 24 });
  await expect(till.getByText(sugar.name).first()).toBeVisible();
});
