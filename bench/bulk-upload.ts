/**
 * A price list of 5,000 lines in the bulk upload of the large outlet, and a till in another tab while it is imported, in
 * Chromium.
 * Run: npx tsx bench/bulk-upload.ts
 */

import type { Page } from 'playwright-core';
import { button } from '../e2e/selling';
import { enterOutlet, unlock } from '../e2e/sign-in';
import { TINY } from '../server/testing';
import { followCpu } from './cpu-time';
import { openLargeTill } from './large-till';
import { judge, print } from './report';
import { untilChanged, untilDrawn } from './until-changed';

const LINES = 5000;
const MOST_SHEET_MS = 3000;
const MOST_STEP_MS = 100;
const MOST_KEY_MS = 100;
const MOST_TAP_MS = 100;
/** Rows that the import sends together, and tells the tills of. */
const CHUNK = 10;
const TAPS = 12;

/**
 * Taken in turn by the line's number. Three of the ten are empty, so 1,500 of the 5,000 lines name
 * no pack.
 */
const PACKS = ['12x1L', '24 x 330ml', '6x500g', '', '10 pcs', '48x170g', 'ctn/24', '', '', '12 x 400g'];

function priceList(): string {
  const lines = Array.from({ length: LINES }, (_, index) => {
    const pack = PACKS[index % PACKS.length];
    const price = index % 41 === 0 ? '' : `GH₵ ${(150 + (index % 91)).toFixed(2)}`;
    return `Listed ${index} ${pack};${pack};${(100 + (index % 77)).toFixed(2)};${price};${index % 5}`;
  });
  return ['Description;Pack;Cost;Selling price;Qty', ...lines].join('\n');
}

const { server, browser, page, close } = await openLargeTill();
try {
  await page.goto(server.url);
  await enterOutlet(page, TINY.owner, 'Tiny Shop', 300_000);
  await page.goto(`${server.url}/merchant/bulk?view=table`);
  await unlock(page, TINY.owner);
  // The order matters: the sheet must hold the list before units can be named, and the till is
  // timed during the import of the rows that this made ready.
  await measureSheet();
  await nameUnits();
  await measureTill();
} finally {
  await close();
}
// Ends the process even if something still holds a handle open. Without an argument it keeps an
// exit code that was set before.
process.exit();

async function measureSheet(): Promise<void> {
  // The wait begins before the click. Begun after it, it could miss a chooser that opens at once.
  const chooser = page.waitForEvent('filechooser');
  await button(page, 'Upload a file').click();
  const file = await chooser;
  // Follows from before the file is handed over, so that reading and parsing the list count among
  // the steps.
  const longestStep = await followSteps(page);
  const start = performance.now();
  await file.setFiles({ name: 'list.csv', mimeType: 'text/csv', buffer: Buffer.from(priceList()) });
  await button(page, /^Add [\d,]+ new/).click();
  const price = page.getByRole('textbox', { name: /^Price/ }).first();
  await price.waitFor();
  judge(`${LINES} lines in the sheet, ms`, performance.now() - start, MOST_SHEET_MS);
  // Time for late work to end and for the observer to be told of it, before the longest step is
  // read.
  await page.waitForTimeout(2000);
  judge('  the longest step, ms', await longestStep(), MOST_STEP_MS);

  const times: number[] = [];
  for (const digit of '123456789') {
    times.push(await untilDrawn(page, () => price.press(digit)));
    await page.waitForTimeout(400);
  }
  // Nine digits give nine times. Sorted upwards, the second from the end is the one that eight of
  // them do not exceed, so a single outlier does not decide.
  judge('a letter in a cell (8 of 9), ms', times.sort((a, b) => a - b).at(-2) ?? Number.NaN, MOST_KEY_MS);
  // Replaces the digits that were typed only for the timing.
  await price.fill('250');
}

/** Also what has nothing to do with a key or a tap holds up the next one. */
async function followSteps(watched: Page): Promise<() => Promise<number>> {
  // The handle points at the live object in the page: the observer goes on raising `longest`, and
  // each call of the returned function reads its value at that moment. Browsers report only tasks
  // of more than 50 ms, so 0 means that there was none as long as that.
  const steps = await watched.evaluateHandle(() => {
    const found = { longest: 0 };
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) found.longest = Math.max(found.longest, duration);
    }).observe({ type: 'longtask' });
    return found;
  });
  return () => steps.evaluate(({ longest }) => longest);
}

/** Of what the cost, the price and the stock are. Without it so few rows are ready that their import ends before the taps. */
async function nameUnits(): Promise<void> {
  for (const _amount of ['cost', 'price', 'stock']) {
    await button(page, /^One item/).click();
    // The same button name is pressed three times. The pause lets the sheet take in one answer
    // before the next press.
    await page.waitForTimeout(1500);
  }
}

async function measureTill(): Promise<void> {
  const till = await browser.newPage();
  till.setDefaultTimeout(300_000);
  let loads = 0;
  // The page's log is the only sign of a load that is used here, so the count depends on this
  // exact text. Listening starts before the page opens, or the first load could be missed.
  till.on('console', (line) => {
    if (line.text().includes('Products loaded successfully')) loads += 1;
  });
  await till.goto(`${server.url}/store`);
  await unlock(till, TINY.owner);
  while (loads === 0) await till.waitForEvent('console');
  const tiles = till.locator('[aria-label^="Add "]');
  const tap = async () => {
    await tiles.nth(2).click();
    // Only this click is timed, until the total of the cart changes. Opening the chooser before it
    // and closing it afterwards stay outside the figure.
    const ms = await untilChanged(till, '[data-testid="cart-total"]', () => button(till, 'Add Piece').click());
    if (await button(till, 'Done').isVisible()) await button(till, 'Done').click();
    return ms;
  };
  // A first tap that is not counted, so that work done only once does not fall into the measured
  // ones.
  await tap();

  await button(page, /^Import [\d,]+ ready products$/).click();
  await button(page, /^Import [\d,]+ products$/).click();
  // Reads the number at the front of the progress text: `1,230 of 5,000 sent` gives 1230. Removing
  // one comma is enough below a million.
  const sent = async () =>
    Number((await page.getByText(/ of [\d,]+ sent/).innerText()).split(' ')[0]?.replace(',', ''));
  // The import is already under way, so loads and rows from before this point are subtracted
  // later.
  const [loadsBefore, sentBefore] = [loads, await sent()];
  const cpu = await followCpu(till);
  const [startedAt, cpuBefore] = [performance.now(), await cpu()];
  const taps: { ms: number; cpuMs: number }[] = [];
  while (taps.length < TAPS) {
    await till.waitForTimeout(700);
    const before = await cpu();
    const ms = await tap();
    taps.push({ ms, cpuMs: (await cpu()) - before });
  }
  // From 40 rows sent to 340 makes 30 chunks; up to 30 loads of the catalogue would then be within
  // the limit of one for each.
  const chunks = ((await sent()) - sentBefore) / CHUNK;
  const share = ((await cpu()) - cpuBefore) / (performance.now() - startedAt);
  // The second slowest of twelve, which eleven taps do not exceed. Its processor time stays with
  // it, as whole records are sorted.
  const slowest = taps.sort((a, b) => a.ms - b.ms).at(-2);
  print(
    `a till in another tab, while ${chunks * CHUNK} products are imported: works ${(share * 100).toFixed(0)} % of the time`,
  );
  judge('  a tap (11 of 12), ms', slowest?.ms ?? Number.NaN, MOST_TAP_MS);
  print(`  of which and of closing the chooser it worked ${slowest?.cpuMs.toFixed(0)} ms`);
  judge('  loads of the catalogue for each chunk', (loads - loadsBefore) / chunks, 1);
}
