/*
 * Sells, unlocks and books payments in windows that are wide but low, and checks that controls are
 * in sight without the test scrolling to them. Taps that matter go through a helper that first
 * demands the whole control within the viewport. Other tests change the window's size halfway, and
 * wait for an animation frame before they look at what became of the page. The keyboard is
 * imitated by taking its height off the viewport while a field has the focus.
 */
import type { Locator, Page } from '@playwright/test';
import { SALES_REP } from '../server/demo/people';
import { TINY } from '../server/testing';
import { expect, openAddress, stepsAreDone, test } from './fixtures';
import { addToCart, button, nextCustomer, payBy, receipt } from './selling';
import { locked } from './sign-in';

/** A small tablet in a stand, and a laptop whose browser enlarges the page. */

const [COCOA] = TINY.products;
const TABLET = { width: 962, height: 432 };
const LAPTOP = { width: 1093, height: 487 };
const KEYBOARD = 270;

const cart = (till: Page): Locator => till.getByRole('region', { name: 'Current sale' });
/** Where a finger finds it: a tap of the test would scroll there by itself. */
const tapInSight = async (control: Locator) => {
  // This must come before the tap: Playwright scrolls a control into view by itself, and one out
  // of reach would pass unnoticed.
  await expect(control).toBeInViewport({ ratio: 1 });
  await control.tap();
};

/** Of its new size. */
const hasHeard = (till: Page) => till.evaluate(() => new Promise(requestAnimationFrame));

test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, hasTouch: true, isMobile: true });

for (const viewport of [TABLET, LAPTOP]) {
  test.describe(`at ${viewport.width} × ${viewport.height}`, () => {
    test.use({ viewport });

    test('one unlocks by finger, sells for cash and takes a customer’s payment', async ({ till }) => {
      await stepsAreDone(till);
      // The lock is what the reloaded page is expected to show, and the next lines work on it.
      await till.reload();
      for (const key of ['1', '2', '3', '4', '5', '6', '7', '8', '9', '0', 'Delete'])
        await expect(button(locked(till), key)).toBeInViewport({ ratio: 1 });
      // The passcode is walked through character by character, so a digit that occurs twice is
      // tapped twice.
      for (const digit of TINY.owner.passcode) await tapInSight(button(locked(till), digit));
      await expect(locked(till)).toBeHidden();

      // The way to the till is a link or a tab, and the test takes whichever the page offers.
      await till
        .getByRole('link', { name: 'Till' })
        .or(till.getByRole('tab', { name: 'Till' }))
        .tap();
      await addToCart(till, COCOA);
      // The comparison is by identity, which works because the loop hands over the very same
      // object. At the laptop's size the cart already stands beside the products and needs no
      // opening.
      if (viewport === TABLET) await tapInSight(button(till, 'Open cart'));
      await payBy(till, 'Exact cash');
      await expect(button(receipt(till), /Next customer/)).toBeInViewport({ ratio: 1 });
      await nextCustomer(till);

      await till
        .getByRole('link', { name: 'Customers' })
        .or(till.getByRole('tab', { name: 'Customers' }))
        .tap();
      await till.getByPlaceholder('Search name, phone or town').fill('sarpong');
      await till.getByRole('button', { name: /^Adwoa Sarpong/ }).tap();
      await tapInSight(button(till, 'Record payment'));
      const payment = till.getByRole('dialog', { name: 'Record payment' });
      await expect(payment).toBeVisible();
      // A keyboard that opened by itself would hide how the money is booked.
      await expect(payment.getByLabel('Payment amount')).not.toBeFocused();
    });
  });
}

test('a payment that is being typed outlasts a window that gets lower', async ({ till }) => {
  await till.setViewportSize({ width: 1366, height: 625 });
  await openAddress(till, '/customers');
  await button(till, 'Record payment').tap();
  const amount = till.getByRole('dialog', { name: 'Record payment' }).getByLabel('Amount').first();
  await amount.fill('12');
  // In a field, it would be the keyboard.
  await amount.blur();
  // From 1366 × 625 to 1093 × 487 the page may change its layout, and the dialog with its amount
  // has to survive that.
  await till.setViewportSize(LAPTOP);
  // Without this wait the next check could pass on the page as it was before the change.
  await hasHeard(till);
  await expect(amount).toHaveValue('12');
  await till.keyboard.press('Escape');
  await button(till, 'Drop changes').tap();
  // The button that opened the dialog at the larger size is not on the page at this one.
  await expect(button(till, 'Record payment')).toHaveCount(0);
});

test.describe('a sales rep', () => {
  test.use({ shop: { merchant: 'demo', person: SALES_REP }, viewport: TABLET });

  test('gets to the account by a tap on the customer, as in a high window of this width', async ({ till }) => {
    await openAddress(till, '/customers');
    await till.getByRole('button', { name: /^Ashaiman Retail Stores/ }).tap();
    await tapInSight(button(till, 'Record payment'));
  });
});

test('a lock that is scrolled to its last keys stays there from digit to digit', async ({ till }) => {
  await till.setViewportSize({ width: 360, height: 480 });
  await stepsAreDone(till);
  await till.reload();
  const last = button(locked(till), '0');
  await last.tap();
  // The lock has taken the digit by now, so the position is checked after it has shown its
  // progress, not before.
  await expect(till.getByRole('img', { name: '1 of 6 digits entered' })).toBeAttached();
  await expect(last).toBeInViewport({ ratio: 1 });
});

test('the cart stands beside the products where it shows what is in it, and no keyboard moves it', async ({ till }) => {
  await till
    .getByRole('link', { name: 'Till' })
    .or(till.getByRole('tab', { name: 'Till' }))
    .tap();
  await addToCart(till, COCOA);
  // Width alone doesn't decide: the cart is expected at 1093 × 487, but not at 962 × 529, which is
  // higher.
  const sizes = [
    { width: 1280, height: 631, isBeside: true },
    { ...LAPTOP, isBeside: true },
    { width: 1366, height: 625, isBeside: true },
    { width: 962, height: 529, isBeside: false },
    { width: 911, height: 417, isBeside: false },
  ];
  // Taking the flag out leaves just width and height, which is what the viewport wants.
  for (const { isBeside, ...size } of sizes) {
    await till.setViewportSize(size);
    await expect(cart(till)).toHaveCount(isBeside ? 1 : 0);
    if (isBeside) await expect(cart(till).getByText(COCOA.name)).toBeInViewport({ ratio: 1 });
    await till.getByPlaceholder('search').tap();
    // At 1093 × 487 this leaves 217 pixels, less than the sizes where the cart is not beside the
    // products. It has to stay there nevertheless, as the field has the focus.
    await till.setViewportSize({ ...size, height: size.height - KEYBOARD });
    await hasHeard(till);
    await expect(cart(till)).toHaveCount(isBeside ? 1 : 0);
    // The next round must begin without a focused field, or its new size would look like a
    // keyboard's doing.
    await till.getByPlaceholder('search').blur();
  }
});
