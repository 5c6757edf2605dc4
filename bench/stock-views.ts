/**
 * What the products tab, the inventory table and the stock list of the large outlet make a person wait for, in
 * Chromium, with a server that answers nothing.
 * Run: npx tsx bench/stock-views.ts
 */

import { enterOutlet, locked } from '../e2e/sign-in';
import { TINY } from '../server/testing';
import { openLargeTill } from './large-till';
import { judge } from './report';
import { untilChanged } from './until-changed';

const MOST_OPENING_MS = 1000;
const MOST_LETTER_MS = 100;
const SCREENS = {
  'products tab': ['Inventory', 'Products'],
  'inventory table': ['Inventory', 'Inventory table'],
  'stock list': ['Inventory', 'Stock'],
  'warehouse stock': ['Warehouse', 'Warehouse stock'],
} as const;
const WAREHOUSE_ID = '30000000-0000-4000-8000-0000000000aa';
const ROWS = '[data-testid="long-list"] [role="button"]';
/** The last of each is timed. It changes the rows in view, down to a search that looks at every product and finds one. */
const SEARCHES = ['v', 'w', 'e', 'l', 'su', 'so', 'No. 7', 'No. 19', 'No. 1999', 'No. 19999'];

const { server, page, close } = await openLargeTill();

try {
  await page.goto(server.url);
  server.store.change({}, (write) => {
    write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' });
    const warehouse = { id: WAREHOUSE_ID, name: 'Depot', location_type: 'warehouse', is_active: true };
    write.put('inventory_locations', { ...warehouse, merchant_id: TINY.merchantId });
    for (const [index, product] of server.store.all('products').entries()) {
      const held = { store_id: TINY.storeId, product_id: product.id, location_id: WAREHOUSE_ID };
      write.put('inventory_balances', { ...held, quantity_base: index % 40 });
    }
  });
  await enterOutlet(page, TINY.cashier, undefined, 300_000);
  server.faults.always(/^\/(warehouse|merchants|stores\/[^/]+\/stock)/, { kind: 'slow', ms: 60_000 });
  for (const [name, entry] of Object.entries(SCREENS)) {
    judge(`${name}, first rows, ms`, await open(entry), MOST_OPENING_MS);
    const letters = await typeLetters();
    judge(`${name}, a letter (9 of 10), ms`, letters.at(-2) ?? Number.NaN, MOST_LETTER_MS);
  }
} finally {
  await close();
}
process.exit();

/** For the first time after a start, through the menu: an address put into the history would start the application anew. */
async function open([group, entry]: readonly [string, string]): Promise<number> {
  await page.goto(`${server.url}/help`);
  await locked(page).waitFor();
  await page.keyboard.type(TINY.cashier.passcode, { delay: 50 });
  await locked(page).waitFor({ state: 'hidden', timeout: 30_000 });
  await page.waitForTimeout(3000);
  await page.getByRole('navigation').getByRole('button', { name: group, exact: true }).click();
  const item = page.getByRole('dialog', { name: group }).getByRole('button', { name: entry, exact: true });
  return untilChanged(page, ROWS, () => item.click());
}

/** Shortest first. */
async function typeLetters(): Promise<number[]> {
  const search = page.getByRole('searchbox');
  const times: number[] = [];
  for (const text of SEARCHES) {
    await search.fill(text.slice(0, -1));
    await page.waitForTimeout(1000);
    times.push(await untilChanged(page, ROWS, () => search.press(text.slice(-1))));
  }
  return times.sort((a, b) => a - b);
}
