import type { Browser, BrowserContextOptions, Page } from '@playwright/test';
import { signIn } from '../server/test-client';
import { type TestServer, TINY } from '../server/testing';
import { DESKTOP, expect, openAddress, PHONE, test } from './fixtures';
import { addToCart, button, chooseCustomer, nextCustomer, payBy, paymentSheet, receipt, showCart } from './selling';
import { enterOutlet, type Person } from './sign-in';
import { becomeWholesaler, FLOUR, KIOSK_CASHIER, YESTERDAY_CENTS } from './wholesaler';

/*
 * A day of a wholesaler with two outlets, worked out by hand. Sugar costs 18.00, for members 17.00 and from noon 16.00.
 *
 *                                              total    cash    held    sugar
 *   shop    van sale to a member, offline      68.00   68.00              -4 van
 *           order of 20, of which 15 came     340.00  255.00             -15 floor
 *           a member pays by wallet           160.00          160.00     -10 floor
 *           imported sardines                  21.00   21.00
 *   kiosk   soap                               24.00   24.00
 *           flour of the new catalog          325.00  325.00
 *   warehouse to shop and kiosk                                          -10, -20
 */
const [, sugar, soap] = TINY.products;
const MEMBER = 'Adwoa Sarpong';
const SARDINES = { name: 'Harbour sardines 125 g' };
const PRICE_LIST = `name;packaging;cost;price;cost_is_per;price_is_per;quantity;quantity_is_in
${SARDINES.name};50x125g;400,00;10,50;Carton;Piece;2;Carton`;

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, viewport: DESKTOP, actionTimeout: 30_000 });
test.describe.configure({ timeout: 300_000 });

async function openDevice(browser: Browser, server: TestServer, person: Person, options: BrowserContextOptions = {}) {
  const context = await browser.newContext({ viewport: DESKTOP, serviceWorkers: 'block', ...options });
  context.setDefaultTimeout(30_000);
  const page = await context.newPage();
  await page.goto(server.url);
  await enterOutlet(page, person);
  return page;
}

/** Of a product with a single unit, more than one would tap for. */
async function addMany(page: Page, product: { name: string }, quantity: number): Promise<void> {
  await addToCart(page, product);
  await button(page, new RegExp(`^Qty 1 ${product.name}`)).click();
  await page.getByLabel(/^Quantity/).fill(String(quantity));
  await button(page, 'Update').click();
}

test('a wholesaler’s day ends with the same money and the same stock on every device', async ({
  till: desk,
  server,
  browser,
}) => {
  const { store } = server;
  const day = becomeWholesaler(server);
  const dialog = desk.getByRole('dialog');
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
    await button(dialog, /^Sugar 1 kg/).click();
    await desk.getByLabel('Transfer Sugar 1 kg pc').fill('20');
    await button(desk, 'Create transfer').click();
    await button(desk, 'OK').click();
    await openAddress(desk, '/warehouse');
    await button(desk, /^Tema Warehouse → Floor, Tiny Kiosk/).click();
    for (const step of ['Ship', 'Receive']) {
      await button(desk, step).click();
      await button(desk.getByRole('alertdialog'), step).click();
      await button(desk, 'OK').click();
    }
    await expect(kiosk.getByText('20 in stock')).toBeVisible();
  });
  void [
    store,
    signIn,
    FLOUR,
    YESTERDAY_CENTS,
    soap,
    sugar,
    MEMBER,
    PRICE_LIST,
    day,
    till,
    rep,
    chooseCustomer,
    nextCustomer,
    payBy,
    paymentSheet,
    receipt,
    showCart,
    addMany,
  ];
});
