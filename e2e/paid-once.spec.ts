/*
 * Tries to get one cart paid twice, or lost, by way of second tabs, a crash, old storage and
 * charges that go through after their dialog was closed. A cart is kept in browser storage that
 * tabs share, so the tests wait until it has been written before they disturb anything. Card
 * payments are finished on the provider's page, often after the till has moved on. Nearly every
 * test ends by comparing the sales on the server, where a double payment would show up as an extra
 * row.
 */
import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, test } from './fixtures';
import {
  addToCart,
  button,
  cartIsKept,
  chooseCustomer,
  nextCustomer,
  payBy,
  paymentSheet,
  receipt,
  salesOf,
} from './selling';
import { unlock } from './sign-in';

/** One cart is paid once, whatever happens to its tab, its browser or the charge that was begun for it. */

test.use({ viewport: DESKTOP });

const [COCOA, SUGAR] = TINY.products;
/**
 * The same key is used in localStorage and sessionStorage, and a test below writes to both.
 */
const CART = 'pos-cart-storage';

test('a second tab begins a sale of its own, and what that sells takes nothing from the first', async ({
  till,
  server,
}) => {
  for (const product of [COCOA, SUGAR]) await addToCart(till, product);
  // The new tab copies the storage as it is when the tab opens, so the cart must have been written
  // by then.
  await cartIsKept(till, SUGAR.name);
  // A duplicated tab gets a copy of what the first one keeps for itself.
  const opened = till.waitForEvent('popup');
  // The void keeps evaluate from trying to send the window that open returns back to the test.
  await till.evaluate((url) => void open(url), `${server.url}/store`);
  const other = await opened;
  await unlock(other, TINY.cashier);
  // Checkout is disabled while the cart is empty, so this shows that the copied cart wasn't taken
  // over.
  await expect(button(other, 'Checkout')).toBeDisabled();
  await addToCart(other, COCOA);
  await payBy(other, 'Exact cash');
  await nextCustomer(other);

  await till.bringToFront();
  await expect(button(till, `Remove ${SUGAR.name}`)).toBeVisible();
  // Loading the page again makes the first tab read its cart back from storage, after the other
  // tab has sold its own.
  await goTo(till, `${server.url}/store`, TINY.cashier);
  await payBy(till, 'Exact cash');
  await nextCustomer(till);
  await expect
    .poll(() => salesOf(server).map((sale) => sale.total_cents))
    .toEqual([COCOA.price, COCOA.price + SUGAR.price]);
});

test('one tab goes on with the sale of a tab that crashed', async ({ till, context, server }) => {
  await addToCart(till, COCOA);
  await cartIsKept(till, COCOA.name);
  const second = await context.newPage();
  await goTo(second, `${server.url}/store`, TINY.cashier);
  // While the first tab is alive its cart stays with it, so the second starts empty.
  await expect(button(second, 'Checkout')).toBeDisabled();

  const crashed = till.waitForEvent('crash');
  // A page that crashes never finishes loading, so the promise isn't awaited and its rejection is
  // swallowed. The wait for the crash was set up before.
  void till.goto('chrome://crash').catch(() => {});
  await crashed;
  const third = await context.newPage();
  const tabs = [second, third];
  // Both tabs load at once and compete for the cart that was left behind.
  await Promise.all(tabs.map((tab) => tab.goto(`${server.url}/store`)));
  const canPay: boolean[] = [];
  for (const tab of tabs) {
    await tab.bringToFront();
    await unlock(tab, TINY.cashier);
    // isEnabled reports the state as it is and doesn't wait for it to change, so the page has to
    // be ready first.
    await expect(button(tab, `Add ${SUGAR.name}`)).toBeVisible();
    canPay.push(await button(tab, 'Checkout').isEnabled());
  }
  // Either tab may win, so the answers are sorted, which puts false before true. Two times true
  // would let the cart be paid twice, two times false would lose it.
  expect(canPay.toSorted()).toEqual([false, true]);
});

test('a paused sale is taken up in one tab and paid once, also by a card of which another tab hears', async ({
  till,
  context,
  server,
}) => {
  await chooseCustomer(till, 'Adwoa Sarpong');
  await addToCart(till, COCOA);
  const sheet = await payBy(till, 'Card');
  await till.getByLabel('Email for the card receipt').fill('adwoa@shop.example');
  // The wait for the provider's page starts before the click that opens it, or a quick page could
  // be missed.
  const opened = context.waitForEvent('page');
  await button(till, 'Charge card').click();
  const provider = await opened;
  await till.bringToFront();
  // Closing the dialog doesn't end the charge: the provider's page stays open and is paid further
  // down.
  await button(till.getByRole('alertdialog'), 'Close').click();
  // The first Escape leaves the card step and the second closes the sheet.
  for (const _ of ['step', 'sheet']) await till.keyboard.press('Escape');
  await expect(sheet).toBeHidden();
  await button(till, 'Pause sale').click();

  const other = await context.newPage();
  await goTo(other, `${server.url}/store`, TINY.cashier);
  await button(other, 'Paused sales: 1').click();
  await button(other, /^Resume /).click();
  // Nothing was pressed in the first tab: its count falls because the sale was resumed in the
  // other one.
  await expect(button(till, 'Paused sales: 0')).toBeVisible();
  await button(other, 'Checkout').click();
  await expect(paymentSheet(other)).toBeVisible();

  await provider.bringToFront();
  // The card is paid only now, when its cart is open for payment in the other tab.
  await button(provider, 'Pay').click();
  await expect(provider.getByRole('status')).toContainText('Payment received');
  await till.bringToFront();
  await chooseCustomer(till, 'Adwoa Sarpong');
  await addToCart(till, SUGAR);
  await button(await payBy(till, 'Cash'), 'Exact cash').click();
  await button(till, 'Take this payment too').click();
  await nextCustomer(till);

  await other.bringToFront();
  // The other tab has to learn that its cart was paid by card, close its payment sheet and empty
  // the cart.
  await expect(other.getByText('This cart has been paid.')).toBeVisible();
  await expect(paymentSheet(other)).toBeHidden();
  await button(other, 'OK').click();
  await expect(button(other, 'Checkout')).toBeDisabled();
  // The cocoa appears once, by card, although two tabs had it. The sugar is a sale of its own.
  await expect
    .poll(() => salesOf(server).map((sale) => [sale.payment_method, sale.total_cents]))
    .toEqual([
      ['card', COCOA.price],
      ['cash', SUGAR.price],
    ]);
});

test("a browser that died after a receipt doesn't bring the paid cart back", async ({ till, server }) => {
  await addToCart(till, COCOA);
  await cartIsKept(till, COCOA.name);
  // This copy is taken before the payment and put back later, in place of what a crash would leave
  // on the disk.
  const kept = await till.evaluate((key) => localStorage.getItem(key) ?? '', CART);
  await payBy(till, 'Exact cash');
  await expect(receipt(till)).toBeVisible();

  // A browser writes this storage to the disk up to a minute late, so after a crash it has the cart of before the sale.
  await till.goto(`${server.url}/healthz`);
  // The address before this has the same origin, and so the same storage, but doesn't run the
  // application, which could write over the old cart.
  await till.evaluate(
    ([key = '', cart = '']) => {
      localStorage.setItem(key, cart);
      sessionStorage.setItem(key, cart);
    },
    [CART, kept],
  );
  await till.goto(`${server.url}/store`);
  await unlock(till, TINY.cashier);
  await expect(button(till, 'Checkout')).toBeDisabled();
  // The emptied cart has to be written as well, or the next reload would bring the goods back.
  await cartIsKept(till, '"items":[]');
  await expect.poll(() => salesOf(server)).toHaveLength(1);
});

test('a card that was closed and paid since pays its goods, and only the rest is still to be paid', async ({
  till,
  server,
}) => {
  await addToCart(till, COCOA);
  const sheet = await payBy(till, 'Card');
  await till.getByLabel('Email for the card receipt').fill('adwoa@shop.example');
  const opened = till.context().waitForEvent('page');
  await button(till, 'Charge card').click();
  const provider = await opened;
  await till.bringToFront();
  await button(till.getByRole('alertdialog'), 'Close').click();
  await till.keyboard.press('Escape');
  await till.keyboard.press('Escape');
  await expect(sheet).toBeHidden();
  // The charge covers only the cocoa, while the cart now holds sugar too.
  await addToCart(till, SUGAR);

  await provider.bringToFront();
  await button(provider, 'Pay').click();
  await expect(provider.getByRole('status')).toContainText('Payment received');
  await till.bringToFront();
  // Cash is pressed for the whole cart, but the till first finds the paid card. This press records
  // no cash sale, and the cash is taken in a second round below.
  await payBy(till, 'Exact cash');
  await expect(till.getByText('Only what is left in the cart is still to be paid.')).toBeVisible();
  await till.screenshot({ path: test.info().outputPath('part-paid.png') });
  await button(till, 'OK').click();
  await nextCustomer(till);

  // Prices are in cents, so they are divided by 100 and shown with two decimals. Only the sugar is
  // left in the total.
  await expect(till.getByTestId('cart-total').last()).toContainText((SUGAR.price / 100).toFixed(2));
  await payBy(till, 'Exact cash');
  await nextCustomer(till);
  await expect
    .poll(() => salesOf(server).map((sale) => [sale.payment_method, sale.total_cents]))
    .toEqual([
      ['card', COCOA.price],
      ['cash', SUGAR.price],
    ]);
});

test('a wallet prompt that outlived its page is found paid before cash is taken', async ({ till, server }) => {
  await addToCart(till, COCOA);
  await cartIsKept(till, COCOA.name);
  const sheet = await payBy(till, 'Mobile Money');
  await sheet.getByLabel('MoMo number').fill('0240000099');
  await button(sheet, 'Check wallet').click();
  await expect(sheet).toContainText('ADWOA SARPONG');
  // With the check answering 503 the page can't learn that the wallet has paid. The fault is set
  // before the prompt is sent, so no early check gets through.
  server.faults.always(/payments\/verify/, { kind: 'status', status: 503 });
  await button(sheet, /send prompt/).click();
  // The payment must exist on the server before the page is left, or there would be nothing to
  // find afterwards.
  await expect.poll(() => server.store.all('provider_payments')).toHaveLength(1);
  await expect(sheet).toContainText(/Waiting|approve/i);

  await goTo(till, `${server.url}/store`, TINY.cashier);
  // The check has to work again before cash is pressed, as this is when the earlier payment is
  // found.
  server.faults.clear();
  await payBy(till, 'Exact cash');
  // Exact cash was pressed, yet the receipt names the wallet: the payment found took the place of
  // the cash.
  await expect(receipt(till)).toContainText('Mobile Money');
  await nextCustomer(till);
  await expect(button(till, 'Checkout')).toBeDisabled();
  await expect.poll(() => salesOf(server)).toMatchObject([{ total_cents: 4500, payment_method: 'mobile_money' }]);
});
