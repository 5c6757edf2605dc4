/*
 * Plays one trading day in four browser pages, the owner's desk, a shop till, a kiosk till and the
 * rep's phone, all against one test server. The steps share their stock, prices and sales, and the
 * figures of later steps count on the earlier ones, so the order matters. When the selling is
 * over, all four pages sync, and only then are money and stock compared with the totals worked out
 * by hand. The server's store is read directly where a step must know that a sale has arrived.
 */
import type { Browser, BrowserContextOptions, Page } from '@playwright/test';
import { type TestServer, TINY } from '../server/testing';
import { DESKTOP, expect, openAddress, PHONE, test } from './fixtures';
import { addToCart, button, chooseCustomer, nextCustomer, payBy, paymentSheet, receipt, showCart } from './selling';
import { enterOutlet, type Person, unlock } from './sign-in';
import { becomeWholesaler, FLOUR, KIOSK_CASHIER } from './wholesaler';

/*
 * The day of a wholesaler with two outlets and a warehouse, worked out by hand. Sugar costs 18.00, for members 17.00
 * and from noon on 16.00.
 *
 *                                                 total    cash    wallet
 *   shop    4 sugar from the van, offline         68.00    68.00
 *           order of 20 sugar, of which 15 came  340.00   255.00
 *           10 sugar for a member                160.00            160.00
 *           2 sardines of the imported list       21.00    21.00
 *   kiosk   2 soap                                24.00    24.00
 *           flour of its new catalog             325.00   325.00
 */
const [, sugar, soap] = TINY.products;
/**
 * Net counts the order as booked, 68 + 340 + 160 + 21 = 589, but received counts the 15 supplied,
 * 68 + 255 + 160 + 21 = 504. Cash leaves out the wallet: 68 + 255 + 21 = 344.
 */
const SHOP = { net: '₵589.00', cash: '₵344.00', received: '₵504.00' };
const KIOSK = '₵349.00';
const ALL_DAY = '₵938.00';
/** In the warehouse, on the shop's floor, in the van and at the kiosk. */
const SUGAR = [170, 45, 6, 20];

/**
 * Must be the customer whom becomeWholesaler enrols with the partner, or the cart wouldn't get the
 * price for members.
 */
const MEMBER = 'Adwoa Sarpong';
const SARDINES = { name: 'Harbour sardines 125 g' };
/**
 * Semicolons part the columns and commas the decimals. The cost is per carton but the price per
 * piece, so two pieces sell for 2 × 10.50 = 21.00.
 */
const PRICE_LIST = `name;packaging;cost;price;cost_is_per;price_is_per;quantity;quantity_is_in
${SARDINES.name};50x125g;400,00;10,50;Carton;Piece;2;Carton`;

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, viewport: DESKTOP, actionTimeout: 30_000 });
// Ten minutes in place of the 90 seconds that the Playwright configuration gives a test.
test.describe.configure({ timeout: 600_000 });

/**
 * Each call makes a browser context of its own, so devices share neither session nor database. The
 * options are spread last and win over the defaults, which gives the rep a phone's viewport and a
 * service worker.
 */
async function openDevice(browser: Browser, server: TestServer, person: Person, options: BrowserContextOptions = {}) {
  const context = await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block', ...options });
  context.setDefaultTimeout(30_000);
  const page = await context.newPage();
  await page.goto(server.url);
  await enterOutlet(page, person);
  return page;
}

/** More than one would tap for. */
async function addMany(page: Page, { name }: { name: string }, quantity: number): Promise<void> {
  // The button named "1 … in cart" is there only once a single piece has been added, so the cart
  // must not hold this product before. The quantity typed in replaces that piece: 20 means 20 in
  // all.
  await addToCart(page, { name });
  await button(page, `1 ${name} in cart`).click();
  await page.getByLabel('Quantity 1').fill(String(quantity));
  await button(page, 'Update').click();
}

async function sellForCash(page: Page): Promise<void> {
  await payBy(page, 'Cash');
  await button(paymentSheet(page), 'Exact cash').click();
  await nextCustomer(page);
}

/**
 * Ends at the customer's visit, so the rep can take an order right after a sale without choosing
 * the customer again.
 */
async function backToVisit(rep: Page): Promise<void> {
  await button(receipt(rep), /Next customer/).click();
  await button(rep, 'Continue').click();
}

/** As a browser does that runs out of space: the session stays, the database and all files go. */
async function loseDatabase(page: Page, server: TestServer): Promise<void> {
  // Storage belongs to the origin, so the files can be reached from this plain address while the
  // application itself isn't running.
  await page.goto(`${server.url}/healthz`);
  // The page that has just gone may hold its database a moment longer.
  await expect(() =>
    page.evaluate(async () => {
      const files = await navigator.storage.getDirectory();
      // A file still locked makes this throw; toPass then runs the whole evaluation again on what
      // is left.
      for await (const name of files.keys()) await files.removeEntry(name, { recursive: true });
    }),
  ).toPass({ timeout: 20_000 });
  await page.goto(server.url);
}

/** A difference from the server is told from the second time in a row. */
async function syncTwice(page: Page): Promise<void> {
  let pulls = 0;
  page.on('response', (answer) => {
    if (answer.url().endsWith('/sync/pull')) pulls += 1;
  });
  // A round taps and looks at once, so the first ones are expected to fail. The count lives
  // outside the callback and grows from round to round until two pulls are answered.
  await expect(async () => {
    await button(page, 'Sync now').click();
    expect(pulls).toBeGreaterThanOrEqual(2);
  }).toPass({ timeout: 90_000 });
}

test('a wholesaler’s day ends with the same money and the same stock on every device', { tag: '@longest' }, async ({
  till: desk,
  server,
  browser,
}) => {
  // Comes before the sign-ins, because the kiosk's cashier and the rep's van don't exist until it
  // has run.
  const day = becomeWholesaler(server);
  const dialog = desk.getByRole('dialog');
  const group = (page: Page, name: string) => page.getByRole('group', { name });

  const [till, kiosk, rep] = await test.step('everybody signs in', () =>
    Promise.all([
      openDevice(browser, server, TINY.cashier),
      openDevice(browser, server, KIOSK_CASHIER),
      openDevice(browser, server, TINY.rep, {
        viewport: PHONE,
        serviceWorkers: 'allow',
        geolocation: { latitude: 5.5475, longitude: -0.2086 },
        permissions: ['geolocation'],
      }),
    ]));

  await test.step('two outlets share a warehouse', async () => {
    await openAddress(desk, '/warehouse/transfers/new');
    await button(desk, /^Destination outlet/).click();
    await button(dialog, /^Tiny Kiosk/).click();
    await button(desk, /^Product row 1/).click();
    await button(dialog, new RegExp(`^${sugar.name}`)).click();
    await desk.getByLabel(`Transfer ${sugar.name} pc`).fill('20');
    await button(desk, 'Create transfer').click();
    await button(desk, /^Tema Warehouse → Floor, Tiny Kiosk/).click();
    // Both steps ask for confirmation and then report, and the report has to be closed before the
    // next button is tapped.
    for (const step of ['Ship', 'Receive']) {
      await button(desk, step).click();
      await button(desk.getByRole('alertdialog'), step).click();
      await button(desk, 'OK').click();
    }
    await day.bringToShop(10);
    // The shop's 70 are its first 60 and the 10 just brought. No till is reloaded, so the stock
    // has to reach the waiting pages by itself.
    await expect(kiosk.getByText('20 in stock')).toBeVisible();
    await expect(till.getByText('70 in stock')).toBeVisible();
  });

  await test.step('a price list is imported', async () => {
    await openAddress(desk, '/merchant/bulk?view=table');
    // The wait starts before the tap, or the chooser could open unnoticed.
    const chooser = desk.waitForEvent('filechooser');
    await button(desk, 'Upload a file').click();
    await (await chooser).setFiles({ name: 'prices.csv', mimeType: 'text/csv', buffer: Buffer.from(PRICE_LIST) });
    await button(desk, 'Add 1 new').click();
    await button(desk, 'Import 1 ready product').click();
    await button(dialog, 'Floor').click();
    await button(desk, 'Import 1 product').click();
    await expect(desk.getByText('1 imported · 0 failed.')).toBeVisible();
    await expect(button(till, `Add ${SARDINES.name}`)).toBeVisible();
  });

  await test.step('the rep sells from the van and books an order, without a network', async () => {
    // Without an active worker the phone would have nothing to load from once it is offline.
    await rep.evaluate(() => navigator.serviceWorker.ready);
    await rep.context().setOffline(true);
    await rep.getByRole('tab', { name: /^Customers/ }).click();
    await button(rep, new RegExp(`^${MEMBER}`)).click();
    await button(rep, 'Start day').click();
    await button(rep, /^Sell from van/).click();
    await addMany(rep, sugar, 4);
    await showCart(rep);
    await payBy(rep, 'Cash');
    await button(rep, 'Exact cash').click();
    await backToVisit(rep);
    await button(rep, /^Take order/).click();
    // 20 at 17.00 make 340.00. The order keeps this price after noon, when sugar goes down to
    // 16.00.
    await addMany(rep, sugar, 20);
    await showCart(rep);
    await payBy(rep, 'CoD');
    await button(rep, 'Book order').click();
    await backToVisit(rep);
  });

  await test.step('meanwhile the owner closes yesterday', async () => {
    await openAddress(desk, '/day-close-report');
    await button(desk, 'Yesterday').click();
    // The one sale behind both figures is the cash sale that becomeWholesaler dates a day back.
    await expect(group(desk, 'Net ₵36.00')).toBeVisible();
    await expect(group(desk, 'Cash expected ₵36.00')).toBeVisible();
  });

  await test.step('the price book changes at noon, while a member buys', async () => {
    await addMany(till, sugar, 10);
    await chooseCustomer(till, MEMBER);
    await expect(till.getByTestId('cart-total').last()).toContainText('170.00');
    await openAddress(desk, '/merchant/price-books');
    await button(desk, 'Prices of Hotels').click();
    await desk.getByRole('checkbox', { name: new RegExp(`^${sugar.name}`) }).click();
    await button(desk, 'One by one').click();
    await desk.getByLabel(new RegExp(`^Book price for ${sugar.name}`)).fill('16');
    await button(desk, 'Save 1').click();
    // The open cart is repriced from 10 × 17.00 to 10 × 16.00 without a tap on the till. Paying
    // before this shows could still charge 170.00.
    await expect(till.getByTestId('cart-total').last()).toContainText('160.00');

    const sheet = await payBy(till, 'Mobile Money');
    await sheet.getByLabel('MoMo number').fill('0240000099');
    await button(sheet, 'Check wallet').click();
    await button(sheet, /send prompt/).click();
    await expect(receipt(till)).toContainText('160.00');
    await nextCustomer(till);
  });

  await test.step('the order is supplied short, delivered and collected', async () => {
    await rep.context().setOffline(false);
    const order = () => server.store.all('sales').find((sale) => sale.payment_method === 'cod');
    // The phone sends its order only now that it is online, and the next address needs the order's
    // id.
    await expect.poll(order, { timeout: 60_000 }).toBeTruthy();
    await openAddress(desk, `/serve?saleId=${order()?.id}`);
    await button(desk, "Can't supply some").click();
    // The rep will collect 15 × 17.00 = 255.00 instead of 340.00.
    await desk.getByLabel(`Supplied ${sugar.name}`).fill('15');
    await button(desk, 'Save short supply').click();
    await button(desk, 'Supply only this').click();
    await button(desk, 'Confirm goods').click();
    await button(desk, 'Send out for delivery').click();

    await button(rep, /^Deliver orders/).click();
    await expect(rep.getByRole('dialog')).toContainText(/Out for delivery.*₵255\.00/);
    // Tapped again after the payment: the goods are shown as handed over only when the money is
    // confirmed.
    await button(rep, `Hand over ${sugar.name}`).click();
    await button(rep, 'Take payment').click();
    await expect(rep.getByLabel('Payment amount')).toHaveValue('255.00');
    await button(rep, 'Confirm payment').click();
    await button(rep, `Hand over ${sugar.name}`).click();
    await expect(rep.getByText('Handed over')).toBeVisible();
  });

  await test.step('held money is paid out', async () => {
    await openAddress(desk, '/escrow-payout-report');
    // Of the day's sales only the member's was paid by wallet, so 160.00 is all there is to pay
    // out.
    await button(desk, 'Pay out all ₵160.00').click();
    await button(desk, 'Send payout').click();
    await expect(desk.getByText('₵160.00 sent to Tiny Trading')).toBeVisible();
    await button(desk, 'Done').click();
  });

  await test.step('the kiosk moves to another catalog', async () => {
    // Sold before the move, since the kiosk no longer offers soap afterwards.
    await addMany(kiosk, soap, 2);
    await sellForCash(kiosk);
    await openAddress(desk, '/merchant/outlets?tab=catalog');
    await button(desk, /^Tiny Kiosk/).click();
    await desk.getByRole('radio', { name: /^Kitchen packs/ }).click();
    await button(desk, 'Save changes').click();
    await button(desk, 'Save and list them').click();
    // Soap has 12 − 2 = 10 left, as many as the flour that arrives next. It must be gone before
    // "10 in stock" can mean flour.
    await expect(button(kiosk, `Add ${soap.name}`)).toBeHidden();
    day.receiveFlour();
    await expect(kiosk.getByText('10 in stock')).toBeVisible();
    await addToCart(kiosk, FLOUR);
    await sellForCash(kiosk);
  });

  await test.step('a till is wiped before its last sale is sent, and comes back with it', async () => {
    // Keeps the sale from being sent the usual way, so the backup is its only copy outside the
    // till.
    await till.route('**/sync/push', (route) => route.abort());
    const isBackedUp = till.waitForResponse(
      (answer) => answer.url().endsWith('/pending-upload-backup') && answer.request().method() === 'PUT',
      { timeout: 90_000 },
    );
    await addToCart(till, SARDINES);
    // Two pieces at 10.50 make the 2100 cents looked for below.
    for (const _ of [1, 2]) await button(till, 'Increase Piece').click();
    await button(till.getByRole('dialog'), 'Done').click();
    await sellForCash(till);
    // Wiped any sooner, the till could lose the sale for good.
    await isBackedUp;
    await loseDatabase(till, server);
    // The block belongs to the page and outlives a reload, so it has to be lifted before the till
    // can push again.
    await till.unrouteAll();
    await unlock(till, TINY.cashier);
    await button(till, /^Tiny Shop/).click();
    await button(till, 'Download').click();
    await expect(button(till, `Add ${SARDINES.name}`)).toBeVisible({ timeout: 60_000 });
    // Exactly one, as the sale must neither be lost nor recorded twice. No other sale of the day
    // has this total.
    await expect.poll(() => server.store.all('sales').filter((sale) => sale.total_cents === 2100)).toHaveLength(1);
  });

  await test.step('every device has sent and fetched all, and nothing waits for anybody', () =>
    Promise.all(
      [desk, till, kiosk, rep].map(async (page) => {
        await openAddress(page, '/sync');
        await syncTwice(page);
        await expect(page.getByText('Everything is saved online')).toBeVisible();
        await expect(group(page, 'Needs review: 0')).toBeVisible();
      }),
    ));

  await test.step('all name the same money', async () => {
    await openAddress(desk, '/day-close-report');
    await expect(group(desk, `Net ${SHOP.net}`)).toBeVisible();
    await expect(group(desk, `Cash expected ${SHOP.cash}`)).toBeVisible();
    await button(desk, 'Export').click();
    const download = desk.waitForEvent('download');
    await desk.getByRole('menuitem', { name: 'Download CSV' }).click();
    const file = (await (await (await download).createReadStream()).toArray()).join('');
    // The printout is read from the frame that printing adds to the page.
    const printed = desk.waitForEvent('frameattached');
    await button(desk, 'Print').click();
    const paper = (await printed).locator('body');
    for (const figure of [SHOP.net, SHOP.cash]) await expect(paper).toContainText(figure);
    // The file has bare digits in quotes: ₵589.00 is looked for as "58900".
    for (const figure of Object.values(SHOP)) expect(file).toContain(`"${figure.replace(/\D/g, '')}"`);

    await openAddress(desk, '/sales');
    await expect(button(desk, new RegExp(`Received .*${SHOP.received}`))).toBeVisible();
    // Net and received differ by 85.00, the five sugar not supplied at 17.00, and nobody owes
    // that.
    await expect(button(desk, /Outstanding .*₵0\.00/)).toBeVisible();
    await expect(desk.getByText('Review payment records')).toBeHidden();
    await openAddress(desk, '/merchant/insights');
    await button(desk, 'Date range').click();
    await desk.getByRole('menuitem', { name: 'Today' }).click();
    for (const figure of [SHOP.net, KIOSK, ALL_DAY]) await expect(desk.getByText(figure).first()).toBeVisible();

    for (const page of [till, kiosk, rep]) await openAddress(page, '/home');
    // The till sold 160 + 21 = 181. The rep's 68 + 255 = 323 counts the order as supplied, unlike
    // the shop's net.
    await expect(group(till, 'My net sales ₵181.00')).toBeVisible();
    await expect(group(kiosk, `My net sales ${KIOSK}`)).toBeVisible();
    await expect(button(rep, 'Sold today ₵323.00')).toBeVisible();
  });

  await test.step('all name the same stock', async () => {
    // Warehouse 200 − 20 − 10 = 170, shop 70 − 10 − 15 = 45, van 10 − 4 = 6, kiosk 20 with none
    // sold. The order is taken from the shop's floor, not from the van.
    expect(day.sugar()).toEqual(SUGAR);
    for (const page of [desk, till]) {
      await openAddress(page, '/store');
      await expect(page.getByText('45 in stock')).toBeVisible();
    }
    await expect(rep.getByRole('group', { name: 'On the van 6' })).toBeVisible();
    await openAddress(desk, '/warehouse/product-catalog');
    await expect(button(desk, new RegExp(`^${sugar.name}.*170`))).toBeVisible();
    // What the tills found when they compared themselves with the server would be told by now.
    for (const page of [desk, till, kiosk, rep])
      await expect(page.getByRole('status', { name: /on this till/ })).toBeHidden();
  });
});
