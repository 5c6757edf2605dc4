/**
 * What a cashier waits for at the register of the large outlet, in Chromium: as it is, and with a fourth of its speed.
 * Run: npx tsx bench/register.ts [sales]
 */

import { stepsAreDone } from '../e2e/fixtures';
import { button, paymentSheet, receipt } from '../e2e/selling';
import { enterOutlet } from '../e2e/sign-in';
import { largeProduct } from '../server/fixtures/large';
import { type Answer, signIn } from '../server/test-client';
import { TINY } from '../server/testing';
import { openLargeTill } from './large-till';
import { judge, print } from './report';
import { untilChanged } from './until-changed';

/**
 * The keys also make up the type `Wait`, so a wait that is added here needs its times in
 * `measureWaits` too.
 */
const MOST_MS = { opening: 1500, tap: 100, letter: 100, 'mistyped name': 100, scan: 50, 'next customer': 300 };
type Wait = keyof typeof MOST_MS;

const SLOWER_CPU = 4;
const ROUNDS = 20;
const SALES = Number(process.argv[2] ?? 60);
const MOST_HEAP_GROWTH = 1.1;
const PULLED_CHANGES = 10_000;
const MOST_LOADS_FOR_A_PULL = 5;
const PRICED_PRODUCTS = 2500;
const MOST_LONGER_SALE_MS = 100;

const TILES = '[aria-label^="Add "]';
const TOTAL = '[data-testid="cart-total"]';
const RECEIPT = '[role="dialog"][aria-label="Receipt"]';

const { server, browser, page, close } = await openLargeTill();
/**
 * Serves to slow the processor down and to read the heap.
 */
const engine = await browser.newCDPSession(page);
/**
 * Counted from a line the application logs. If its wording changes, the count stays at 0 and the
 * loops that wait for a load don't end as they should.
 */
let catalogueLoads = 0;
page.on('console', (line) => {
  if (line.text().includes('Products loaded successfully')) catalogueLoads += 1;
});

try {
  await page.goto(server.url);
  await enterOutlet(page, TINY.cashier, undefined, 300_000);
  // Any console line wakes the loop, and the counter then tells whether it was the right one.
  while (catalogueLoads === 0) await page.waitForEvent('console');

  for (const [wait, ms] of await measureWaits(ROUNDS)) judge(`${wait}, ms`, ms, MOST_MS[wait]);
  await engine.send('Emulation.setCPUThrottlingRate', { rate: SLOWER_CPU });
  // Five rounds, printed without a limit.
  for (const [wait, ms] of await measureWaits(ROUNDS / 4))
    print(`${wait}, ${SLOWER_CPU} times slower: ${ms.toFixed(0)} ms`);
  // Back to full speed, as the measurements that follow have limits.
  await engine.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  await measureLongDay();
  await measurePriceChange();
  await measurePull();
} finally {
  await close();
}

/** What 95 of 100 stay under. */
async function measureWaits(rounds: number): Promise<[Wait, number][]> {
  // Read before the register opens, because opening it starts the application anew and loads the
  // catalogue again.
  const loadsBefore = catalogueLoads;
  const opening = await openRegister();
  // The first tiles sell at once; a search or a scan needs the whole catalogue.
  while (catalogueLoads === loadsBefore) await page.waitForEvent('console');
  const times: Record<Wait, number[]> = {
    opening: [opening],
    tap: [],
    letter: [],
    'mistyped name': [],
    scan: [],
    'next customer': [],
  };
  // Each round ends with a paid sale, so the next one starts with a new cart.
  for (let round = 0; round < rounds; round++) {
    const search = page.getByRole('searchbox');
    times.letter.push(await untilChanged(page, TILES, () => search.press('vtsk'.charAt(round % 4))));
    await openChooser(round % 6);
    times.tap.push(await untilChanged(page, TOTAL, () => button(page, 'Add Piece').click()));
    await closeChooser();
    // Typed without being timed. The next letter makes it "densuu", and the wait ends at a change
    // of the live region instead of the tiles.
    await untilChanged(page, TILES, () => search.fill('densu'));
    times['mistyped name'].push(await untilChanged(page, '[aria-live]', () => search.press('u')));
    await search.fill('');
    times.scan.push(await scan(round));
    times['next customer'].push(await payCash());
  }
  return Object.keys(MOST_MS).map((name) => {
    // Of 20 rounds this takes the 19th time in order, so one outlier is left out; of five it takes
    // the slowest, and of the single opening that one.
    const sorted = times[name as Wait].sort((a, b) => a - b);
    return [name as Wait, sorted[Math.ceil(sorted.length * 0.95) - 1] ?? Number.NaN];
  });
}

/** For the first time after a start, from another screen. */
async function openRegister(): Promise<number> {
  await stepsAreDone(page);
  await page.goto(`${server.url}/printer-settings`);
  await page.getByRole('main', { name: 'Locked' }).waitFor();
  await page.keyboard.type(TINY.cashier.passcode);
  // A trial click waits until the button could be clicked but doesn't click it, so the other
  // screen is ready before the timing starts.
  await button(page, 'Add printer').click({ trial: true });
  return untilChanged(page, '[aria-label^="Add "][aria-label*=" No. "]', () =>
    page.evaluate(() => {
      // `pushState` fires no event of its own, so one is sent by hand. The route changes without
      // loading the page again, which would otherwise be part of the time.
      history.pushState({}, '', '/store');
      dispatchEvent(new PopStateEvent('popstate'));
    }),
  );
}

/** What the letter finds may come under the tap at the last moment, and takes none then: people tap again. */
async function openChooser(tile: number): Promise<void> {
  // Turns a chooser that hasn't opened within five seconds into false, so that the loop below taps
  // again.
  const isOpen = () =>
    button(page, 'Add Piece')
      .waitFor({ timeout: 5000 })
      .then(
        () => true,
        () => false,
      );
  do await page.locator(TILES).nth(tile).click();
  while (!(await isOpen()));
}

async function closeChooser(): Promise<void> {
  if (await button(page, 'Done').isVisible()) await button(page, 'Done').click();
}

async function scan(number: number): Promise<number> {
  // The barcode is filled in beforehand; the time runs from Enter to the new total.
  await page.getByRole('searchbox').fill(largeProduct(number).barcode);
  return untilChanged(page, TOTAL, () => page.keyboard.press('Enter'));
}

/** The two waits of a sale's end: for the receipt, and for it to go. */
async function payCash(): Promise<number> {
  await button(page, 'Checkout').click();
  await button(paymentSheet(page), 'Cash').click();
  await paymentSheet(page).getByLabel('Amount received').fill('1000');
  // The steps before this one aren't timed: they stand for what the cashier does, not for a wait.
  const forReceipt = await untilChanged(page, RECEIPT, () => button(paymentSheet(page), 'Complete sale').click());
  return forReceipt + (await untilChanged(page, RECEIPT, () => button(receipt(page), /Next customer/).click()));
}

async function heapMegabytes(): Promise<number> {
  // Collects first, so that garbage not yet cleared away doesn't pass for growth.
  await engine.send('HeapProfiler.collectGarbage');
  return (await engine.send('Runtime.getHeapUsage')).usedSize / 1e6;
}

async function measureLongDay(): Promise<void> {
  const [before, loadsBefore] = [await heapMegabytes(), catalogueLoads];
  for (let number = 0; number < SALES; number++) {
    await scan(number);
    await payCash();
  }
  const after = await heapMegabytes();
  print(`memory before and after ${SALES} sales: ${before.toFixed(0)} MB, ${after.toFixed(0)} MB`);
  judge('  growth', after / before, MOST_HEAP_GROWTH);
  // With a limit of 0 there is no tolerance either: a single load fails the run.
  judge('  loads of the catalogue', catalogueLoads - loadsBefore, 0);
}

/**
 * The upper of the two middle ones for an even number, so the 11th of 20, and NaN for none. The
 * given list keeps its order.
 */
function middle(times: readonly number[]): number {
  return times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? Number.NaN;
}

/**
 * Asks before each sale, with the number sold so far, so a sale that has begun is finished and
 * counted. Both series start at product 10,000, which compares the same products and stays clear
 * of the 2500 that get new prices.
 */
async function timeSales(goesOn: (sold: number) => boolean): Promise<number[]> {
  const times: number[] = [];
  while (goesOn(times.length)) times.push((await scan(10_000 + times.length)) + (await payCash()));
  return times;
}

/** The office gives two units of each product a new price while the cashier goes on selling. */
async function measurePriceChange(): Promise<void> {
  const inQuiet = await timeSales((sold) => sold < ROUNDS);
  const loadsBefore = catalogueLoads;
  // Not awaited here, so that the prices are saved while the sales go on.
  const saving = savePrices();
  // Sells until the catalogue is loaded again, which shows that new prices have reached the till.
  const meanwhile = await timeSales(() => catalogueLoads === loadsBefore);
  // Lets an error from saving come out, and has all prices sent before the loads are counted.
  await saving;
  print(`sales while ${2 * PRICED_PRODUCTS} new prices arrive: ${meanwhile.length}`);
  judge('  half of them take longer by, ms', middle(meanwhile) - middle(inQuiet), MOST_LONGER_SALE_MS);
  judge('  the slowest, by, ms', Math.max(...meanwhile) - Math.max(...inQuiet), MOST_LONGER_SALE_MS);
  judge('  loads of the catalogue', catalogueLoads - loadsBefore, 1);
}

/** Some products at a time, one call after another, as the application sends them. */
async function savePrices(): Promise<void> {
  const path = `/merchants/${TINY.merchantId}/catalog/price-update`;
  const office = await signIn(server, TINY.owner, { storeId: TINY.storeId });
  // 25 turns of 100 products, each read and then written before the next begins.
  for (let first = 0; first < PRICED_PRODUCTS; first += 100) {
    const ids = Array.from({ length: 100 }, (_, index) => largeProduct(first + index).id);
    const { rows }: Answer = await office.get(`${path}?product_ids=${ids}`);
    // Sends back the token of the row just read. The price follows the size of the unit: a factor
    // of 12 gives 10,800 cents.
    await office.put(path, {
      rows: rows.map(({ product_id, uom_id, snapshot_token, conversion_factor }: Answer) => ({
        product_id,
        uom_id,
        expected_token: snapshot_token,
        sell_price_cents: 900 * conversion_factor,
      })),
    });
  }
}

async function measurePull(): Promise<void> {
  const loadsBefore = catalogueLoads;
  // Writes all changes in one call, so the till finds them together.
  server.store.change({}, (write) => {
    for (let index = 0; index < PULLED_CHANGES; index++) {
      const { id, name } = largeProduct(index);
      write.put('products', { id, name: `${name} new` });
    }
  });
  const last = `${largeProduct(PULLED_CHANGES - 1).name} new`;
  // The last product changed is searched for: once its new name shows, the pull has come to the
  // end and the loads can be counted.
  await page.getByRole('searchbox').fill(last);
  await button(page, `Add ${last}`).waitFor();
  judge(
    `loads of the catalogue for a pull of ${PULLED_CHANGES} changes`,
    catalogueLoads - loadsBefore,
    MOST_LOADS_FOR_A_PULL,
  );
}
