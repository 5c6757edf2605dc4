import { TINY } from '../server/testing';
import { DESKTOP, expect, goTo, test } from './fixtures';
import { addToCart, button, cartIsKept, nextCustomer, payBy, paymentSheet, receipt, salesOf } from './selling';
import { unlock } from './sign-in';

/** One cart is paid once, whatever happens to its tab, its browser or the charge that was begun for it. */

test.use({ viewport: DESKTOP });

const [COCOA, SUGAR] = TINY.products;
const CART = 'pos-cart-storage';

test('two tabs show one cart, and the second can no longer take money for it', async ({ till, context, server }) => {
  for (const _ of [1, 2]) await addToCart(till, COCOA);
  await cartIsKept(till, '"quantity":2');
  const other = await context.newPage();
  await goTo(other, `${server.url}/store`, TINY.cashier);
  const sheet = await payBy(other, 'Cash');
  await expect(sheet).toContainText('90.00');

  // The customer puts one back.
  await till.bringToFront();
  await button(till, `Decrease ${COCOA.name}`).last().click();
  await payBy(till, 'Exact cash');
  await nextCustomer(till);

  await other.bringToFront();
  await expect(other.getByText('This cart has been paid.')).toBeVisible();
  await expect(paymentSheet(other)).toBeHidden();
  await button(other, 'OK').click();
  await expect(button(other, 'Checkout')).toBeDisabled();
  await expect.poll(() => salesOf(server)).toMatchObject([{ total_cents: 4500 }]);
});

test('two tabs with a sale each: what one is paid for stays in the other, also when that is loaded anew', async ({
  till,
  context,
  server,
}) => {
  await addToCart(till, COCOA);
  await cartIsKept(till, COCOA.name);
  const other = await context.newPage();
  await goTo(other, `${server.url}/store`, TINY.cashier);
  await button(other, `Remove ${COCOA.name}`).click();
  await addToCart(other, SUGAR);
  await payBy(other, 'Exact cash');
  await nextCustomer(other);

  await till.bringToFront();
  await goTo(till, `${server.url}/store`, TINY.cashier);
  await expect(button(till, `Qty 1 ${COCOA.name}`)).toBeVisible();
  await payBy(till, 'Exact cash');
  await nextCustomer(till);
  await expect.poll(() => salesOf(server).map((sale) => sale.total_cents)).toEqual([SUGAR.price, COCOA.price]);
});

test("a browser that died after a receipt doesn't bring the paid cart back", async ({ till, server }) => {
  await addToCart(till, COCOA);
  await cartIsKept(till, COCOA.name);
  const kept = await till.evaluate((key) => localStorage.getItem(key) ?? '', CART);
  await payBy(till, 'Exact cash');
  await expect(receipt(till)).toBeVisible();

  // A browser writes this storage to the disk up to a minute late, so after a crash it has the cart of before the sale.
  await till.goto(`${server.url}/healthz`);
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
  await addToCart(till, SUGAR);

  await provider.bringToFront();
  await button(provider, 'Pay').click();
  await expect(provider.getByRole('status')).toContainText('Payment received');
  await till.bringToFront();
  await payBy(till, 'Exact cash');
  await expect(till.getByText('Only what is left in the cart is still to be paid.')).toBeVisible();
  await till.screenshot({ path: test.info().outputPath('part-paid.png') });
  await button(till, 'OK').click();
  await nextCustomer(till);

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
  server.faults.always(/payments\/verify/, { kind: 'status', status: 503 });
  await button(sheet, /send prompt/).click();
  await expect.poll(() => server.store.all('provider_payments')).toHaveLength(1);
  await expect(sheet).toContainText(/Waiting|approve/i);

  await goTo(till, `${server.url}/store`, TINY.cashier);
  server.faults.clear();
  await payBy(till, 'Exact cash');
  await expect(receipt(till)).toContainText('Mobile Money');
  await nextCustomer(till);
  await expect(button(till, 'Checkout')).toBeDisabled();
  await expect.poll(() => salesOf(server)).toMatchObject([{ total_cents: 4500, payment_method: 'mobile_money' }]);
});
