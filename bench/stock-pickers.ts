/**
 * What a storekeeper waits for while typing a transfer in the large outlet, in Chromium, with a server that doesn't answer.
 * Run: npx tsx bench/stock-pickers.ts
 */

import type { Locator } from 'playwright-core';
import { button } from '../e2e/selling';
import { enterOutlet, unlock } from '../e2e/sign-in';
import { TINY } from '../server/testing';
import { openLargeTill } from './large-till';
import { judge } from './report';
import { untilChanged } from './until-changed';

/**
 * Opening the form may take a second; a key press has to show its effect within a tenth of one.
 */
const MOST_OPENING_MS = 1000;
const MOST_KEY_MS = 100;
const OPTIONS = '[role="dialog"] [role="button"]';
/** The last key of each is timed. */
const SEARCHES = ['v', 't', 'k', 's', 'su', 'so', 'No. 7', 'No. 19', 'No. 1999', 'No. 19999'];
/**
 * Each ends in a different digit from the one before, and the last digit is the one timed.
 */
const QUANTITIES = ['1', '2', '3', '4', '5', '16', '27', '38', '49', '123'];

const { server, page, close } = await openLargeTill();

// Whatever fails in here, the finally below still closes the till.
try {
  await page.goto(server.url);
  await enterOutlet(page, TINY.owner, 'Tiny Shop', 300_000);
  // Set only after the outlet has been entered. From here on, requests under /warehouse take a
  // minute, so the times below can't rest on a quick answer.
  server.faults.always(/^\/warehouse/, { kind: 'slow', ms: 60_000 });
  judge('the form, ms', await openTransfer(), MOST_OPENING_MS);
  await button(page, 'Product row 1').click();
  const search = page.getByRole('searchbox');
  judge('a letter in the product picker (9 of 10), ms', await timeKeys(search, SEARCHES, OPTIONS), MOST_KEY_MS);
  // Enter chooses from the list that the last search left, which brings on the quantity field.
  await search.press('Enter');
  const quantity = page.getByPlaceholder('Qty');
  judge(
    'a digit of a quantity (9 of 10), ms',
    await timeKeys(quantity, QUANTITIES, '[aria-label^="Now to after"]'),
    MOST_KEY_MS,
  );
} finally {
  await close();
}
process.exit();

/** For the first time after a start, from Home. */
async function openTransfer(): Promise<number> {
  await page.goto(`${server.url}/home`);
  await unlock(page, TINY.owner);
  await button(page, /^Inventory/).click();
  // The click is handed over instead of made beforehand, so that the time runs from the click
  // until the first product row changes.
  return untilChanged(page, '[aria-label="Product row 1"]', () => button(page, 'Transfer').click());
}

/**
 * For "No. 19" the field is filled with "No. 1", half a second lets the list settle, and then only
 * the 9 is timed. A text of one letter starts from an empty field.
 */
async function timeKeys(field: Locator, texts: readonly string[], watched: string): Promise<number> {
  const times: number[] = [];
  for (const text of texts) {
    await field.fill(text.slice(0, -1));
    await page.waitForTimeout(500);
    times.push(await untilChanged(page, watched, () => field.press(text.slice(-1))));
  }
  // The second longest of the ten times: nine are no longer than this, and one outlier is left
  // out. With fewer than two times there is no such value, hence NaN.
  return times.sort((a, b) => a - b).at(-2) ?? Number.NaN;
}
