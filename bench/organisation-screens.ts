/**
 * What an owner of 50 outlets with 50 catalogs waits for, and a letter in one of 5,000 new prices, in Chromium.
 * Run: npx tsx bench/organisation-screens.ts
 */

import { button } from '../e2e/selling';
import { enterOutlet } from '../e2e/sign-in';
import { largeProduct } from '../server/fixtures/large';
import { TINY } from '../server/testing';
import { openLargeTill } from './large-till';
import { judge } from './report';
import { untilChanged, untilDrawn } from './until-changed';

/**
 * The outlet and the catalog that already exist count as the first, so `addOutlets` copies each 49
 * times.
 */
const OUTLETS = 50;
/** As many as can be changed at a time, each with five units. */
const PRICED_PRODUCTS = 1000;
/**
 * Come on top of the two units each product already has, which makes five.
 */
const FURTHER_UNITS = 3;
const MOST_HOME_MS = 1500;
const MOST_ROWS_MS = 1000;
const MOST_KEY_MS = 100;

const { server, page, close } = await openLargeTill();
// The rows go straight into the server's store before the page is first opened, so the sign-in
// already meets the full organisation.
try {
  addOutlets();
  addUnits();
  await page.goto(server.url);
  await enterOutlet(page, TINY.owner, 'Tiny Shop', 300_000);
  judge(
    `the home of ${OUTLETS} outlets, ms`,
    await open('/merchant', '[aria-label="Open outlet Outlet 7"]'),
    MOST_HOME_MS,
  );
  // Lets work that the home screen started come to an end, so that it isn't counted in the next
  // figure.
  await page.waitForTimeout(2000);
  const assets = await open('/merchant/merchant-hub/assets', '[aria-label="Open Catalog 7"]');
  judge(`the rows of ${OUTLETS} catalogs, ms`, assets, MOST_ROWS_MS);
  await measurePrices();
} finally {
  // Runs when a step above throws as well.
  await close();
}
process.exit();

function addOutlets(): void {
  server.store.change({}, (write) => {
    // The existing rows serve as patterns: the copies keep all columns except those named below.
    const outlet = server.store.get('stores', TINY.storeId);
    const membership = server.store.get('store_members', TINY.owner.memberId);
    const catalog = server.store.get('catalogs', TINY.catalogId);
    for (let n = 1; n < OUTLETS; n += 1) {
      const id = (kind: number) => `2000000${kind}-0000-4000-8000-${String(n).padStart(12, '0')}`;
      // The store code is blanked, or all the outlets would carry the same one.
      write.put('stores', { ...outlet, id: id(1), name: `Outlet ${n}`, store_code: undefined });
      write.put('store_members', { ...membership, id: id(2), store_id: id(1) });
      // Copies must not claim to be the default catalog as well.
      write.put('catalogs', { ...catalog, id: id(3), name: `Catalog ${n}`, is_default: false });
    }
  });
}

function addUnits(): void {
  server.store.change({}, (write) => {
    for (let unit = 0; unit < FURTHER_UNITS; unit += 1) {
      const uom_id = `60000000-0000-4000-8000-00000000000${unit}`;
      // Gives 24, 48 and 72 pieces. The price grows in step, so a case of 48 costs 800 × 48 =
      // 38,400 cents.
      const factor = 24 * (unit + 1);
      write.put('global_units', { id: uom_id, name: `Case of ${factor}`, abbreviation: `c${factor}`, type: 'count' });
      for (let index = 0; index < PRICED_PRODUCTS; index += 1) {
        // The digit from the unit keeps the three stacks of one product apart, as they share the
        // index.
        const id = `6000000${unit + 1}-0000-4000-8000-${String(index).padStart(12, '0')}`;
        const sold = { allow_selling: true, pos_enabled: true, sell_price_cents: 800 * factor };
        write.put('product_uom_stacks', {
          id,
          product_id: largeProduct(index).id,
          uom_id,
          conversion_factor: factor,
          ...sold,
        });
      }
    }
  });
}

function open(address: string, awaited: string): Promise<number> {
  return untilChanged(page, awaited, () =>
    page.evaluate((next) => {
      // Moves within the loaded page instead of reloading it. `pushState` fires no `popstate` of
      // its own, so the event is sent by hand for the router to notice the new address.
      history.pushState({}, '', next);
      dispatchEvent(new PopStateEvent('popstate'));
    }, address),
  );
}

async function measurePrices(): Promise<void> {
  const ids = Array.from({ length: PRICED_PRODUCTS }, (_, index) => largeProduct(index).id);
  // The template joins the array with commas. Since `open` only changes the history entry, the
  // long address isn't requested from the server as a page.
  await open(`/merchant/price-update?product_ids=${ids}`, '[aria-label="Percentage"]');
  await page.getByLabel('Percentage', { exact: true }).fill('10');
  await button(page, 'Preview').click();
  const price = page.getByLabel(/^New price for /).first();
  await price.click();
  const times: number[] = [];
  // Each digit is drawn and timed on its own; the pause keeps what one key set off out of the next
  // one's time.
  for (const digit of '123456789') {
    times.push(await untilDrawn(page, () => price.press(digit)));
    await page.waitForTimeout(400);
  }
  // The second slowest of nine, so that a single outlier is forgiven. With fewer than two times
  // the result would be NaN.
  const keyMs = times.sort((a, b) => a - b).at(-2) ?? Number.NaN;
  // (2 + 3) × 1,000 = 5,000 price fields on the screen.
  const count = (2 + FURTHER_UNITS) * PRICED_PRODUCTS;
  judge(`a letter in one of ${count} new prices (8 of 9), ms`, keyMs, MOST_KEY_MS);
}
