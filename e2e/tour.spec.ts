/*
 * Walks the app in a real browser and checks each screen it lands on for server errors, page
 * errors, accessibility faults, stray colours and sideways scrolling. The owner's tests take their
 * addresses from the route files, the other people's from the links in their menu, and one test
 * sells a basket. All of them go through a tour: each visit navigates, waits until the page is at
 * rest, inspects it and adds to a list of faults, and the end of the tour fails if that list isn't
 * empty. A tour that isn't ended therefore reports none of them.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { sep } from 'node:path';
import type { Page, Request } from '@playwright/test';
import type Axe from 'axe-core';
import { WEB_FOLDER } from '../scripts/build-web';
import { ADMINISTRATOR, CASHIER, MANAGER, OWNER, SALES_REP, STOREKEEPER } from '../server/demo/people';
import { REPORTS } from '../server/reports';
import { startTestServer, type TestServer } from '../server/testing';
import { DESKTOP, expect, openAddress, PHONE, test } from './fixtures';
import { addToCart, button, paymentSheet, receipt, showCart } from './selling';
import { signIn } from './sign-in';
import { keepPictures, TOUR_FOLDER, TOUR_THEME } from './tour-sheets';

/**
 * Every route opens for the owner, and every entry of the menus for everybody else. A new route joins by its
 * file. `npm run tour` also keeps the pictures, light and dark.
 */

const OUTLET = 'Adom Wholesale';
/**
 * Kept as text because it is evaluated inside the page, where Node's modules can't be imported.
 */
const AXE = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
/**
 * Each slice is a test with its own timeout, so 50 routes would make tests of 24, 24 and 2.
 */
const ROUTES_IN_A_TEST = 24;
const BASKET = ['Aburi spring water 19 l', 'Adom jasmine rice 25 kg', 'Adom jasmine rice 25 kg'];

/** The table whose row a route's parameter names, by the folder it stands in. */
const PARAMETER_TABLES: Record<string, string> = {
  places: 'inventory_locations',
  customer: 'customers',
  product: 'products',
  packing: 'sales',
  timeline: 'sales',
  transfers: 'stock_transfers',
  warehouses: 'inventory_locations',
  suppliers: 'suppliers',
  'price-books': 'price_books',
};

/** The desk for buying has sellers of its own, which no table holds. */
const SAMPLE_SELLER = 'densu';

/** The desk for buying is tried out with sellers from Accra. */
const CEDI_SELLERS = 'Sourcing';

/**
 * One file serves all reports, so this route is replaced by one address for each key of REPORTS.
 */
const ONE_REPORT = '/merchant/reports/[id]';

/**
 * A file's path becomes its address by losing its groups, a closing index and the extension:
 * "(till)/places/[id].tsx" gives "/places/[id]", and "index.tsx" gives an empty string, hence the
 * "/" after it. Two files in different groups can come to the same address, which the set keeps
 * once. Sorting keeps the slices the same whatever order the folder is read in.
 */
const ROUTES = [
  ...new Set(
    readdirSync('routes', { recursive: true, encoding: 'utf8' })
      .filter((file) => file.endsWith('.tsx') && !/_layout|\+not-found/.test(file))
      .map((file) => `/${file.replaceAll(sep, '/')}`.replace(/\/\([\w-]+\)|(\/index)?\.tsx$/g, '') || '/')
      .flatMap((route) => (route === ONE_REPORT ? Object.keys(REPORTS).map((id) => route.replace('[id]', id)) : route)),
  ),
].sort();

/**
 * Fills in each parameter by the folder before it, so "/customer/[id]" becomes "/customer/" and
 * the id of a customer at the outlet. The sample seller comes first, then what is taken from the
 * outlet and the partners, then the table. A folder that none of them knows throws, so a new route
 * can't be passed over unnoticed.
 */
function withParameters(route: string, { store }: TestServer): string {
  const outlet = store.all('stores').find(({ name }) => name.startsWith(OUTLET));
  return route.replace(/([\w-]+)\/\[[^\]]+\]/g, (_whole, folder: string) => {
    if (folder === 'store') return `store/${SAMPLE_SELLER}`;
    const table = PARAMETER_TABLES[folder];
    const partners = store.all('partners')[0]?.id;
    const ofMerchant: Record<string, unknown> = { outlets: outlet?.id, catalogs: outlet?.catalog_id, partners };
    if (ofMerchant[folder]) return `${folder}/${ofMerchant[folder]}`;
    const isOrganisations = route.startsWith('/merchant/');
    const rows = !table || !outlet ? [] : isOrganisations ? store.all(table) : store.ofOutlet(table, outlet.id);
    // Under /merchant/ the rows come from the whole store, and only one that belongs to no single
    // outlet will do. Elsewhere they are already those of the outlet, so the last one is taken as
    // it is.
    const row = rows.findLast(({ store_id }) => !isOrganisations || !store_id);
    if (!row) throw new Error(`Name the table of ${route} in PARAMETER_TABLES, and give the demo a row of it.`);
    return `${folder}/${row.id}`;
  });
}

/** Follows a page from screen to screen, and keeps what is wrong on each. */
function startTour(page: Page, name: string, { isAbroad = false } = {}) {
  // Faults are gathered instead of thrown, so one run tells about all the screens. Only a visit
  // that can't come to rest fails at once.
  const faults: string[] = [];
  const pictures = TOUR_FOLDER ? keepPictures(page, name) : null;
  // The listeners below read this when they note a fault, so it bears the label of the visit going
  // on at that moment.
  let place = 'the start';
  const openCalls = new Set<Request>();
  const note = (fault: string) => faults.push(`${place}: ${fault}`);

  page.on('pageerror', (error) => note(`page error ${error.message}`));
  page.on('request', (request) => {
    // The calls of the page before end with it, without a word.
    if (request.isNavigationRequest()) openCalls.clear();
    if (request.resourceType() === 'fetch' || request.resourceType() === 'script') openCalls.add(request);
  });
  // A call leaves the set when its response begins or when it fails; without the second, an
  // aborted call would hold up the visit until its poll ran out.
  const ended = (request: Request) => openCalls.delete(request);
  page.on('requestfailed', ended);
  // A 404 counts only if its body says that the route itself is unknown; one for a missing row
  // passes. The body can't always be read once the page has moved on, and then it counts as empty.
  page.on('response', async (response) => {
    ended(response.request());
    const status = response.status();
    const isMissing = status === 404 && (await response.text().catch(() => '')).includes('route_not_found');
    const call = `${response.request().method()} ${new URL(response.url()).pathname}`;
    if (isMissing || status >= 500) note(`${status} for ${call}`);
    if (status === 400 && (await response.text().catch(() => '')).includes('names no outlet'))
      note(`${call} names no outlet`);
  });

  return {
    // The label is set before the navigation, so that faults on the way get it too. Stillness is
    // awaited twice: first so that the screen has begun its calls, then again because their
    // answers may still be drawn after the last call has ended.
    async visit(label: string, go: () => Promise<unknown>): Promise<void> {
      place = label;
      await go();
      await untilStill(page);
      await expect
        .poll(() => [...openCalls].map((call) => call.url()).filter((url) => !url.includes('worker')), label)
        .toEqual([]);
      // A progress bar with a value may stay, as it can be part of the content. One without a
      // value means that something is still loading.
      await expect(page.getByRole('progressbar').and(page.locator(':not([aria-valuenow])')), label).toHaveCount(0);
      await untilStill(page);
      for (const fault of await inspect(page)) note(fault);
      if (isAbroad && label !== CEDI_SELLERS && (await page.locator('body').innerText()).includes('₵'))
        note('speaks of cedis');
      await pictures?.take(label);
    },
    // The sheet is written before the check, so the pictures are there for a tour that fails too.
    async end(): Promise<void> {
      await pictures?.writeSheets();
      expect(faults).toEqual([]);
    },
  };
}

/** Until the page hasn't changed for a moment: a screen's code, its data and its redirects come one after the other. */
const untilStill = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<void>((still) => {
        // Started before anything is observed, so a page that doesn't change at all is still after
        // 250 ms. Each change to the nodes starts the wait again.
        let quiet = setTimeout(still, 250);
        const changes = new MutationObserver(() => {
          clearTimeout(quiet);
          quiet = setTimeout(still, 250);
        });
        // Attributes and the text inside an existing node aren't watched, so an animation of
        // styles doesn't keep the page from being still.
        changes.observe(document.body, { childList: true, subtree: true });
        // A page that keeps changing is let go after five seconds. If the quiet came first, the
        // promise is already settled and this only ends the observing.
        setTimeout(() => still(changes.disconnect()), 5000);
      }),
  );

/**
 * Runs inside the page and returns plain strings, since DOM nodes can't cross over to the test.
 */
async function inspect(page: Page): Promise<string[]> {
  // The script lives as long as the document: moving within the app keeps it, a full load drops
  // it.
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(AXE);
  return page.evaluate(async () => {
    const { axe } = window as unknown as { axe: typeof Axe };
    // The palettes are fixed, and so are the short spoken names of tiles and rows, which don't repeat all their text.
    const { violations } = await axe.run({
      rules: { 'color-contrast': { enabled: false }, 'label-content-name-mismatch': { enabled: false } },
      resultTypes: ['violations'],
    });
    // Lesser impacts are left out, and a rule broken in many places is told once, with the first
    // of them.
    const faults = violations
      .filter(({ impact }) => impact === 'serious' || impact === 'critical')
      .map(({ id, nodes }) => `${id} at ${nodes[0]?.html.slice(0, 200)}`);
    // No palette has it: it is what a text is drawn in that was given no colour, and nobody can read it in the dark.
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
    // Goes by text nodes rather than elements, so each text is judged by the colour of the element
    // that directly holds it. Hidden and blank texts are skipped, and so is what stands in styles,
    // scripts and drawings.
    while (texts.nextNode()) {
      const { parentElement: drawn, textContent } = texts.currentNode;
      if (
        !drawn?.checkVisibility({ opacityProperty: true, visibilityProperty: true }) ||
        !textContent?.trim() ||
        drawn.closest('style, script, noscript, svg')
      )
        continue;
      if (getComputedStyle(drawn).color === 'rgb(0, 0, 0)') faults.push(`"${textContent.slice(0, 40)}" has no colour`);
      // Nobody counts 0.2917 cartons. Two such figures are a position on a map.
      if (/\d\.\d{4}/.test(textContent) && !/\d\.\d{4,}, -?\d+\.\d{4,}/.test(textContent))
        faults.push(`"${textContent.slice(0, 60)}" tells a part of a stock unit`);
    }
    // A width with a fraction is rounded up to a pixel more.
    const isWide = () => document.documentElement.scrollWidth > window.innerWidth + 1;
    // A page that still lays itself out may be wider for a moment.
    for (let frame = 0; isWide() && frame < 120; frame += 1) await new Promise((next) => requestAnimationFrame(next));
    // Measured once more after the wait, which lasts up to 120 frames, about two seconds at 60
    // frames a second.
    if (isWide()) faults.push('the page scrolls sideways');
    if (document.body.textContent.includes('This screen could not be opened')) faults.push('the screen crashed');
    return faults;
  });
}

/** Goes to every place that this person's menu names. */
async function openMenuEntries(page: Page, name: string, home: string, where?: { isAbroad: boolean }): Promise<void> {
  const tour = startTour(page, name, where);
  const drawer = page.getByRole('button', { name: 'Open app drawer' }).first();
  const entries = page.getByRole('navigation').getByRole('link');
  // Leaves the menu's links visible from wherever the last entry led. If neither the drawer's
  // button nor a link can be seen it goes home first, and it presses the button only while the
  // links are hidden.
  const openMenu = async () => {
    // Some entries lead out of the workspace.
    await untilStill(page);
    if (!(await drawer.or(entries).first().isVisible())) await openAddress(page, home);
    await drawer.or(entries).first().waitFor();
    if (!(await entries.first().isVisible())) await drawer.click();
    await entries.first().waitFor();
  };
  await tour.visit('the menu', openMenu);
  // The names are read as text before the first visit, because the links themselves may be drawn
  // anew on each screen. Each is then looked up again by its exact name, so an entry needs an
  // aria-label.
  const labels = await entries.evaluateAll((links) => links.map((link) => link.ariaLabel ?? ''));
  for (const label of labels) {
    // Opened outside the visit, so a fault on the way back to the menu is put down to the entry
    // before.
    await openMenu();
    await tour.visit(label, () => page.getByRole('navigation').getByRole('link', { name: label, exact: true }).click());
  }
  await tour.end();
}

// An init script runs before the page's own scripts in each new document, so the app finds the
// theme already stored when it starts.
test.beforeEach(({ page }) =>
  page.addInitScript(
    (mode) => localStorage.setItem('theme-storage', JSON.stringify({ state: { mode }, version: 0 })),
    TOUR_THEME,
  ),
);

for (const [width, viewport] of [
  ['phone', PHONE],
  ['desktop', DESKTOP],
] as const) {
  test.describe(width, () => {
    test.use({ viewport, actionTimeout: 20_000 });
    test.describe.configure({ timeout: 300_000 });

    test.describe('owner', () => {
      test.use({ shop: { merchant: 'demo', person: OWNER, outlet: OUTLET } });
      // The slices are numbered from 1 for the names of the sheets: with first at 24, the phone's
      // is "owner-phone-2".
      for (let first = 0; first < ROUTES.length; first += ROUTES_IN_A_TEST) {
        const routes = ROUTES.slice(first, first + ROUTES_IN_A_TEST);
        test(`opens ${routes[0]} to ${routes.at(-1)}`, async ({ till, server }) => {
          const tour = startTour(till, `owner-${width}-${first / ROUTES_IN_A_TEST + 1}`);
          for (const route of routes) {
            // The ids are looked up during the visit, as the server exists only while a test runs.
            await tour.visit(route, () => openAddress(till, withParameters(route, server)));
          }
          await tour.end();
        });
      }
    });

    test.describe('a sale', () => {
      test.use({ shop: { merchant: 'demo', person: CASHIER } });
      test('from the tiles to the receipt', async ({ till }) => {
        const tour = startTour(till, `sale-${width}`);
        await tour.visit('the register', async () => {
          for (const name of BASKET) await addToCart(till, { name });
        });
        // The README's picture.
        if (TOUR_FOLDER) await till.screenshot({ path: `${TOUR_FOLDER}/${TOUR_THEME}-register-${width}.png` });
        await tour.visit('the cart', () => showCart(till));
        await tour.visit('the tenders', () => button(till, 'Checkout').click());
        await tour.visit('cash', () => button(paymentSheet(till), 'Cash').click());
        // The wait belongs to the visit's navigation, so the screen isn't inspected before the
        // receipt is there.
        await tour.visit('the receipt', async () => {
          await button(paymentSheet(till), 'Exact cash').click();
          await receipt(till).waitFor();
        });
        await tour.end();
      });
    });

    for (const [job, person] of [
      ['cashier', CASHIER],
      ['sales-rep', SALES_REP],
      ['storekeeper', STOREKEEPER],
      ['manager', MANAGER],
    ] as const) {
      test.describe(job, () => {
        test.use({ shop: { merchant: 'demo', person } });
        test('opens every entry of the menu', async ({ till }) => {
          await openMenuEntries(till, `${job}-${width}`, '/home');
        });
      });
    }
  });
}

// Starts a server of its own and signs in by hand, because the outlets must be changed before the
// first page loads.
test('an administrator in Nigeria, without a job at an outlet, opens every entry of the menu', async ({ page }) => {
  test.setTimeout(300_000);
  await page.setViewportSize(DESKTOP);
  const server = await startTestServer({ merchant: 'demo', webFolder: WEB_FOLDER });
  server.store.change({}, (write) => {
    // With every outlet in another currency, a cedi sign on a screen can't come from the outlet's
    // own settings.
    const place = { country_code: 'NG', currency_code: 'NGN', timezone: 'Africa/Lagos' };
    for (const { id } of server.store.all('stores')) write.put('stores', { id, ...place });
  });
  await page.goto(server.url);
  await signIn(page, ADMINISTRATOR);
  await expect(page).toHaveURL(/\/merchant(\?|$)/);
  await openMenuEntries(page, 'administrator-desktop', '/merchant', { isAbroad: true });
  await server.stop();
});
