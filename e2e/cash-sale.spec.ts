/*
 * Sells goods at the till in a browser and follows each sale from the product to the receipt, and
 * in several tests on to the server's store. The shared helpers ring up one fixed cart and pay it
 * in cash, so that amounts, change and remaining stock can be stated exactly. Around that main
 * road come the ways people hurry or are short of room: few taps, the keyboard alone, a held key,
 * and windows made low as if an on-screen keyboard were open.
 */
import type { Page } from '@playwright/test';
import { balanceAt } from '../server/books/stock/stock';
import { TINY } from '../server/testing';
import { DESKTOP, expect, PHONE, test } from './fixtures';
import {
  addPacksAndWeights,
  addToCart,
  button,
  cartIsKept,
  choice,
  chooseCustomer,
  nextCustomer,
  payBy,
  paymentSheet,
  RICE,
  receipt,
  salesOf,
  showCart,
} from './selling';
import { unlock } from './sign-in';

/** The road that everything is for: tile, cart, cash, receipt, next customer. */

test.use({ serviceWorkers: 'allow' });

const [COCOA, SUGAR] = TINY.products;

/** 45.00 + 200.00 + 9.375, which rounds up. */
async function ringUp(page: Page): Promise<void> {
  // Goods sold by weight open a dialog that asks for it. 0.75 kg come to 9.375, so a kilogram
  // costs 12.50.
  await addToCart(page, RICE);

  await page.getByRole('dialog').getByRole('textbox').fill('0.75');
  await button(page, 'Update').click();
  await addToCart(page, COCOA);
  await addToCart(page, SUGAR);
  await button(page, 'Add Carton').click();
  // isVisible answers at once without waiting: the dialog's button is pressed where the layout has
  // one and passed over where it has not.
  if (await button(page, 'Done').isVisible()) await button(page, 'Done').click();
}

async function payCash(page: Page): Promise<void> {
  await showCart(page);
  // 45.00 + 200.00 + 9.375 is 254.375, shown as 254.38.
  await expect(page.getByTestId('cart-total').last()).toContainText('254.38');
  const sheet = await payBy(page, 'Cash');
  await expect(sheet).toContainText('GH₵254.38');
  // 300.00 less 254.38 leaves the 45.62 of change that is expected here and again on the receipt.
  await sheet.getByLabel('Amount received').fill('300');
  await expect(sheet).toContainText('ChangeGH₵45.62');
  // Pressed twice on purpose: the second click must not make a second sale, which the callers see
  // by counting the sales on the server.
  await button(sheet, 'Complete sale').dblclick();
  await expect(receipt(page)).toContainText('254.38');
  await expect(receipt(page).getByRole('status').first()).toContainText('45.62');
}

// Registers the same test once for each window size, with the device's name as its group.
for (const [device, viewport] of Object.entries({ phone: PHONE, desktop: DESKTOP })) {
  test.describe(device, () => {
    test.use({ viewport });

    test('a piece, a carton and 0.75 kg for cash, with and without a network, reach the server once', async ({
      till,
      server,
    }) => {
      addPacksAndWeights(server);
      // The page is reloaded without a network further down, and only a service worker that is
      // ready can serve it then.
      await till.evaluate(() => navigator.serviceWorker.ready);
      await ringUp(till);
      await payCash(till);
      await nextCustomer(till);
      // The first sale must have arrived before the network is cut, so that the count of one stays
      // a firm starting point.
      await expect.poll(() => salesOf(server)).toHaveLength(1);

      await till.context().setOffline(true);
      await ringUp(till);
      // The reload comes next, so the cart has to be stored by now; what was not yet written would
      // be lost with the page.
      await cartIsKept(till, 'Carton');
      await till.reload();
      await unlock(till, TINY.cashier);
      await payCash(till);
      // With the receipt still open: the paid cart must not come back.
      await till.goto(`${server.url}/store`);
      await unlock(till, TINY.cashier);
      await expect(button(till, `Add ${COCOA.name}`)).toBeVisible();
      await expect(button(till, 'Pause sale')).toBeHidden();
      // Read at once, without waiting: the second sale was made offline and must still be on the
      // till alone.
      expect(salesOf(server)).toHaveLength(1);

      await till.context().setOffline(false);
      // The till sends the kept sale in its own time once the network is back, hence the long
      // wait.
      await expect.poll(() => salesOf(server), { timeout: 60_000 }).toHaveLength(2);
      const rows = [...salesOf(server), ...server.store.all('transactions')];
      // Two sales and two transactions, each of 25438 hundredths. The list has exactly four
      // entries, so a doubled sale or payment would show here as well as a wrong amount.
      expect(rows.map((row) => row.total_cents)).toEqual([25_438, 25_438, 25_438, 25_438]);
      const left = [COCOA, SUGAR, RICE].map(({ id }) => balanceAt(server.store, TINY.storeId, id, TINY.floorId));
      // Two carts took 2 pieces of cocoa and 2 × 0.75 = 1.5 kg of rice: 22 are left of 24, and 3.5
      // kg of 5. A sale booked twice would leave less.
      expect(left).toEqual([22, 36, 3.5]);
    });
  });
}

/** A word that comes as fast as a scanner's code, after a slow first key, is taken for one. */
async function typeByHand(page: Page, word: string): Promise<void> {
  await page.keyboard.type(word, { delay: 120 });
  await page.keyboard.press('Enter');
}

test.describe('in a hurry', () => {
  test('a phone sells in four taps', async ({ till, server }) => {
    await till.setViewportSize(PHONE);
    await addToCart(till, COCOA);
    await showCart(till);
    await payBy(till, 'Exact cash');
    await nextCustomer(till);
    // toMatchObject on an array also compares its length, so this asks for exactly one sale.
    await expect.poll(() => salesOf(server)).toMatchObject([{ total_cents: 4500, buyer_payment_status: 'paid' }]);
  });

  test('a phone shows a price in francs whole beside its stepper', async ({ till, server }) => {
    await till.setViewportSize(PHONE);
    server.store.change({}, (write) => {
      write.put('stores', { id: TINY.storeId, currency_code: 'XOF' });
      // Stored in hundredths for francs too, though they are shown without decimals: 14 450 000
      // becomes 144 500.
      write.put('products', { id: COCOA.id, price_cents: 14_450_000 });
    });
    const price = till.getByText('F\u00a0CFA\u00a0144\u00a0500', { exact: true }).last();
    await expect(price).toBeVisible();
    await addToCart(till, COCOA);
    await expect(button(till, `Decrease ${COCOA.name}`)).toBeVisible();
    // A text wider than its box has a scrollWidth above its clientWidth; 0 means that the price is
    // not cut off beside the stepper.
    await expect.poll(() => price.evaluate((text) => text.scrollWidth - text.clientWidth)).toBe(0);
  });

  test('a desktop sells by keyboard alone, from the search to the next customer', async ({ till, server }) => {
    await till.setViewportSize(DESKTOP);
    await expect(button(till, `Add ${COCOA.name}`)).toBeVisible();
    await typeByHand(till, 'cocoa');
    await expect(button(till, `Qty 1 ${COCOA.name}`)).toBeVisible();
    await till.keyboard.press('Escape');
    // Escape leaves the search first; the Enter after it opens the payment with "Cash" already
    // focused, so the next Enter chooses it.
    await till.keyboard.press('Enter');
    await expect(button(paymentSheet(till), 'Cash')).toBeFocused();
    await till.keyboard.press('Enter');
    await expect(till.getByLabel('Amount received')).toBeFocused();
    await till.keyboard.type('50');
    // The second one was meant for the amount as well: the change stays in sight until it was read.
    await till.keyboard.press('Enter');
    // Waits until the button has the focus, so that the next Enter lands on it in its very first
    // moment.
    await till.waitForFunction(() => document.activeElement?.ariaLabel === 'Done · Next customer');
    await till.keyboard.press('Enter');
    // Gives the receipt time to close if that Enter had counted. The change, 50.00 less 45.00,
    // must still stand there, and the Enter after the pause is the one that goes on.
    await till.waitForTimeout(400);
    await expect(receipt(till).getByRole('status').first()).toContainText('5.00');
    await till.keyboard.press('Enter');
    await expect(receipt(till)).toBeHidden();
    await typeByHand(till, 'cocoa');
    // Quantity 1 and not 2: the new customer starts with an empty cart.
    await expect(button(till, `Qty 1 ${COCOA.name}`)).toBeVisible();
    await expect.poll(() => salesOf(server)).toHaveLength(1);
  });

  test('Enter, Enter, amount: every digit counts, and a key that is held down pays nothing', async ({ till }) => {
    await till.setViewportSize(DESKTOP);
    await addToCart(till, COCOA);
    await till.keyboard.press('Tab');
    await button(till, 'Checkout').focus();
    // Left down on purpose. A second down without an up in between reaches the page as a repeat of
    // the held key, and such a repeat must not press "Cash".
    await till.keyboard.down('Enter');
    const cash = button(paymentSheet(till), 'Cash');
    await expect(cash).toBeFocused();
    await till.keyboard.down('Enter');
    await till.keyboard.up('Enter');
    // Neither the repeat nor the release went on to the amount; only the full press that follows
    // does.
    await expect(cash).toBeFocused();
    await till.keyboard.press('Enter');
    await till.keyboard.type('150', { delay: 120 });
    await till.keyboard.press('Enter');
    // 150.00 less 45.00. Had the first digit been lost, 50 would have been received and the change
    // would be 5.00.
    await expect(receipt(till).getByRole('status').first()).toContainText('105.00');
  });

  test('a digit and Enter charge an account, however quickly the one follows the other', async ({ till, server }) => {
    await till.setViewportSize(DESKTOP);
    await addToCart(till, COCOA);
    await chooseCustomer(till, String(server.store.get('customers', TINY.customerId)?.name));
    await button(till, 'Checkout').click();
    // The button carries the digit that chooses it, which is the key pressed next.
    await expect(button(paymentSheet(till), 'On account')).toContainText('5');
    await till.keyboard.press('5');
    // Enter follows as soon as the button has the focus, which is the quickest order in which the
    // two keys can make sense.
    await till.waitForFunction(() => document.activeElement?.ariaLabel === 'Charge account');
    await till.keyboard.press('Enter');
    await expect(receipt(till)).toBeVisible();
  });
});

test.describe('beside a phone’s keyboard', () => {
  test.use({ viewport: PHONE, hasTouch: true, isMobile: true });

  test('goods that were found, the change and the next step are in sight', async ({ till }) => {
    // No real keyboard opens in the test browser; a window of the same width but only 300 high
    // stands in for the room it leaves.
    const opensKeyboard = () => till.setViewportSize({ width: PHONE.width, height: 300 });
    await addToCart(till, COCOA);
    await till.getByPlaceholder('search').tap();
    await opensKeyboard();
    await expect(button(till, 'Open cart')).toBeHidden();
    // Takes the focus away while the window stays low, which tells a small window from an open
    // keyboard.
    await till.getByPlaceholder('search').blur();
    // It stays low where another application has the room.
    await expect(button(till, 'Open cart')).toBeVisible();
    await till.setViewportSize(PHONE);

    await showCart(till);
    const sheet = await payBy(till, 'Cash');
    await sheet.getByLabel('Amount received').tap();
    await opensKeyboard();
    await sheet.getByLabel('Amount received').fill('37');
    // The cart is 45.00, so 37 falls 8.00 short, and the 50 typed below gives 5.00 back. Ratio 1
    // asks that the text be in sight whole.
    await expect(sheet.getByText('Need GH₵8.00 more').last()).toBeInViewport({ ratio: 1 });
    await sheet.getByLabel('Amount received').fill('50');
    await expect(sheet.getByText('GH₵5.00', { exact: true }).last()).toBeInViewport({ ratio: 1 });
    await button(sheet, 'Complete sale').tap();
    await expect(receipt(till)).toBeVisible();
  });

  test('on its side, the amount that is typed is in sight, and a swipe leads on to “Complete sale”', async ({
    till,
  }) => {
    const onItsSide = { width: 740, height: 310 };
    await till.setViewportSize(onItsSide);
    await addToCart(till, COCOA);
    await showCart(till);
    const sheet = await payBy(till, 'Cash');
    const amount = sheet.getByLabel('Amount received');
    await amount.tap();
    // The keyboard takes 200 of the 310, which leaves 110 for the sheet.
    await till.setViewportSize({ ...onItsSide, height: 110 });
    await amount.fill('50');
    await amount.scrollIntoViewIfNeeded();
    await expect(amount).toBeInViewport({ ratio: 0.9 });
    // The quick amounts scroll first, and hand on to the page.
    await amount.hover();
    // The first turns of the wheel may go to the quick amounts, so turning is part of what is
    // repeated. The short timeout lets the next turn come soon.
    await expect(async () => {
      await till.mouse.wheel(0, 300);
      await expect(button(sheet, 'Complete sale')).toBeInViewport({ ratio: 1, timeout: 600 });
    }).toPass();
  });
});

test.describe('on a tablet', () => {
  const TABLET = { width: 962, height: 529 };
  test.use({ viewport: TABLET, hasTouch: true, isMobile: true });

  test('“Cash” opens no keyboard over the quick amounts, nor does one of them', async ({ till }) => {
    await addToCart(till, COCOA);
    await button(till, 'Open cart').tap();
    const sheet = await payBy(till, 'Cash');
    const amount = sheet.getByLabel('Amount received');
    await expect(amount).toBeVisible();
    // With touch, a focused field would call up the keyboard, so neither opening the sheet nor a
    // quick amount may focus it.
    await expect(amount).not.toBeFocused();
    await choice(sheet, 'Round up GH₵50.00').tap();
    await expect(amount).toHaveValue('50.00');
    await expect(amount).not.toBeFocused();

    // Whoever types it all the same sees what comes of it.
    await amount.tap();
    // Room beside an open keyboard, 162 of 529. Both results, too little and enough, must fit
    // there along with at least half of the field.
    await till.setViewportSize({ ...TABLET, height: 162 });
    for (const [typed, result] of [
      ['37', 'Need GH₵8.00 more'],
      ['50', 'GH₵5.00'],
    ] as const) {
      await amount.fill(typed);
      await expect(amount).toBeInViewport({ ratio: 0.5 });
      await expect(sheet.getByText(result, { exact: true }).last()).toBeInViewport({ ratio: 1 });
    }
    await till.setViewportSize(TABLET);
    await button(sheet, 'Complete sale').tap();
    await expect(receipt(till)).toBeVisible();
  });

  test('Enter takes the first customer found only where they are in sight beside the keyboard', async ({ till }) => {
    await addToCart(till, COCOA);
    await button(till, 'Open cart').tap();
    await button(till, /^Customer: /).tap();
    const search = till.getByLabel('Search customers');
    await expect(search).not.toBeFocused();
    const match = till.getByRole('dialog').getByRole('button', { name: 'Adwoa Sarpong' });
    // Opens the search at a given height, filters and presses Enter. It waits for "Walk-in
    // Customer" to go before that, because Enter on the unfiltered list could take the wrong
    // entry.
    const searchBeside = async (height: number) => {
      await search.tap();
      await till.setViewportSize({ ...TABLET, height });
      await search.fill('adwoa');
      await expect(till.getByRole('dialog').getByRole('button', { name: 'Walk-in Customer' })).toBeHidden();
      await search.press('Enter');
    };
    // At 162 the match has no room, so Enter merely leaves the field. Back at full height the
    // match is in sight and still waiting to be chosen.
    await searchBeside(162);
    await expect(search).not.toBeFocused();
    await till.setViewportSize(TABLET);
    await expect(match).toBeInViewport({ ratio: 1 });

    // At 259 the match fits above the keyboard, and the same Enter takes the customer.
    await searchBeside(259);
    await expect(button(till, 'Customer: Adwoa Sarpong')).toBeVisible();
  });
});

test('a laptop at 300 % finds a customer, and Enter takes them', async ({ till }) => {
  await addToCart(till, COCOA);
  // The room a strongly magnified page has left. Neither touch nor a mobile page is set here, so
  // Enter is expected to take the customer although the window is lower than the 259 of the
  // tablet's test.
  await till.setViewportSize({ width: 455, height: 208 });
  await button(till, 'Open cart').click();
  await button(till, /^Customer: /).click();
  const search = till.getByLabel('Search customers');
  await search.fill('adwoa');
  // The list must be filtered before Enter is pressed, as in the tablet's search.
  await expect(till.getByRole('dialog').getByRole('button', { name: 'Walk-in Customer' })).toBeHidden();
  await search.press('Enter');
  await expect(button(till, 'Customer: Adwoa Sarpong')).toBeVisible();
});

test('the first print without a printer leads to its setup, and the receipt stays', async ({ till }) => {
  await addToCart(till, COCOA);
  await payBy(till, 'Exact cash');
  await button(receipt(till), 'Print Receipt').click();
  await expect(till.getByRole('heading', { name: 'Printer Setup' })).toBeVisible();
  // Closes the setup. The step to the next customer then shows that the receipt was still open
  // beneath it.
  await till.keyboard.press('Escape');
  await nextCustomer(till);
});
