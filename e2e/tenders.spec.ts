/*
 * Takes sales through the register or the checkout page with each tender and compares what the
 * cashier is shown with what the server ends up storing. Most tests start from one item rung up
 * for the same customer, whose debts or credit are first written straight into the server's store.
 * The sale reaches the server after the till has moved on, so many checks poll instead of reading
 * once. Amounts are in cents on the server and in cedis on the screen, and a customer's balance is
 * positive for a debt and negative for credit.
 */
import type { Page } from '@playwright/test';
import { TINY } from '../server/testing';
import { ADDED_TO_CREDIT_NOTE } from '../src/lib/receivables/payment-notes';
import { DESKTOP, expect, goTo, PHONE, test } from './fixtures';
import {
  addDebt,
  addToCart,
  button,
  cartIsKept,
  chooseCustomer,
  customerBalance,
  giveStoreCredit,
  nextCustomer,
  payBy,
  paymentSheet,
  receipt,
  salesOf,
  tapTwice,
} from './selling';

/** Every way to pay but plain cash, from the register to the server's books. */

test.use({ viewport: DESKTOP });

const [COCOA] = TINY.products;
const CUSTOMER = 'Adwoa Sarpong';

/** 45.00. */
async function ringUpForCustomer(page: Page): Promise<void> {
  // Leaves a filled cart with no payment begun, so that each test opens the tender it needs.
  await addToCart(page, COCOA);
  await chooseCustomer(page, CUSTOMER);
}

test('a debtor pays too little, and the oldest debts go first', async ({ till, server }) => {
  // The debts add up to 5000 cents, the 50.00 that the customer button shows as due. The last
  // argument sets the age: the debt given 9 is older than the one given 2.
  const [newer, oldest] = [addDebt(server, 3000, 2), addDebt(server, 2000, 9)];
  await ringUpForCustomer(till);
  await expect(button(till, `Customer: ${CUSTOMER}`)).toContainText('Due ₵50.00');
  const sheet = await payBy(till, 'Cash');
  await sheet.getByLabel('Amount received').fill('35');
  // 50.00 owed before plus 45.00 for this sale less 35.00 handed over leaves 60.00.
  await expect(sheet).toContainText('This sale stays unpaid. Customer will owe GH₵60.00.');
  await button(sheet, 'Take part payment').click();
  await nextCustomer(till);

  await expect.poll(() => customerBalance(server)).toBe(6000);
  // The 3500 received fills the oldest debt with 2000 and puts the other 1500 on the newer one.
  // Nothing is left for the sale just made, which therefore stays at 0.
  await expect
    .poll(() => salesOf(server).map((sale) => [sale.id, sale.amount_paid_cents]))
    .toEqual([
      [newer, 1500],
      [oldest, 2000],
      [expect.any(String), 0],
    ]);
});

test('cash pays its own sale where store credit has set off what an older one asks for', async ({ till, server }) => {
  const older = addDebt(server, 3000, 2);
  // A colleague had taken the money for an even older debt before this till sent its own.
  giveStoreCredit(server, 3000, ADDED_TO_CREDIT_NOTE);
  await ringUpForCustomer(till);
  const sheet = await payBy(till, 'Cash');
  await sheet.getByLabel('Amount received').fill('100');
  // The debt and the credit of 3000 cancel out, so only this sale's 45.00 is taken from the
  // 100.00. Were the older sale still asking for its money, the change would be smaller.
  await expect(sheet).toContainText('GH₵55.00 change');
  await button(sheet, 'Complete sale').click();
  await nextCustomer(till);
  // The older sale still has nothing paid on its own row. The cash must go to the new sale all the
  // same, not to the oldest one as in the test before.
  await expect
    .poll(() => salesOf(server).map((sale) => [sale.id === older, sale.amount_paid_cents]))
    .toEqual([
      [true, 0],
      [false, COCOA.price],
    ]);
  expect(customerBalance(server)).toBe(0);
});

test('store credit, the account and a cheque', async ({ till, server }) => {
  giveStoreCredit(server, 6000);
  await ringUpForCustomer(till);
  await expect(button(till, `Customer: ${CUSTOMER}`)).toContainText('Credit ₵60.00');
  // No amount is typed: the credit of 60.00 covers the whole 45.00, and the balance goes from
  // -6000 to -1500.
  await button(await payBy(till, 'Cash'), 'Complete sale').click();
  await nextCustomer(till);
  await expect.poll(() => customerBalance(server)).toBe(-1500);

  // A walk-in's sale asks for its customer on the way.
  await addToCart(till, COCOA);
  await payBy(till, 'On account');
  await till.getByRole('button', { name: CUSTOMER }).click();
  // The remaining credit is used first: -1500 plus 4500 makes 3000. Label and amount stand in
  // separate elements, so their text is read without a space between them.
  await expect(paymentSheet(till)).toContainText('Will oweGH₵30.00');
  await button(till, 'Charge account').click();
  await nextCustomer(till);
  await expect.poll(() => customerBalance(server)).toBe(3000);

  await ringUpForCustomer(till);
  const sheet = await payBy(till, 'Cheque');
  await sheet.getByLabel('Cheque number').fill('004417');
  // The first try has no bank and must be refused with the sheet still open. The number typed
  // before isn't entered again for the second try.
  await button(sheet, 'Record cheque').click();
  await expect(sheet.getByRole('alert')).toContainText('Select a bank');
  await button(sheet, /^Bank/).click();
  await till.getByText('GCB Bank').click();
  await button(sheet, 'Record cheque').click();
  await nextCustomer(till);
  // A pending cheque doesn't lower the debt yet: 3000 plus 4500 makes 7500, although a cheque row
  // of -4500 is stored.
  await expect.poll(() => customerBalance(server)).toBe(7500);
  await expect
    .poll(() => server.store.all('credit_transactions').filter(({ type }) => type === 'cheque'))
    .toMatchObject([{ amount_cents: -4500, cheque_details: { cheque_number: '004417', status: 'pending' } }]);
});

test('a coupon that was typed stays when the next key chooses the tender', async ({ till, server }) => {
  server.store.change({}, (write) => {
    // These shared columns are spread into all four rows. The member row links the customer to the
    // partner, and the coupon row carries the code and its percentage.
    const of = { merchant_id: TINY.merchantId, store_id: TINY.storeId, partner_id: 'school', is_active: true };
    write.put('partners', { ...of, id: 'school', name: 'The School' });
    write.put('partner_outlets', { ...of, id: 'outlet' });
    write.put('partner_members', { ...of, id: 'member', customer_id: TINY.customerId });
    write.put('partner_coupons', { ...of, id: 'coupon', code: 'TERM', percent_off: 20 });
  });
  await ringUpForCustomer(till);
  await button(till, 'Checkout').click();
  await button(paymentSheet(till), 'Coupon').click();
  // Typed in small letters, while the stored code is in capitals; the coupon must be found all the
  // same. It takes 20 percent off 45.00, so 9.00 goes and 36.00 remains.
  await till.keyboard.type('term', { delay: 150 });
  await till.keyboard.press('Enter');
  await expect(paymentSheet(till)).toContainText('Coupon applied (−GH₵9.00)');
  // The key must now choose cash and no longer write into the coupon field. The focus on the
  // amount shows that it did.
  await till.keyboard.press('1');
  await expect(till.getByLabel('Amount received')).toBeFocused();
  await expect(paymentSheet(till)).toContainText('GH₵36.00');

  // The price changes on the server while the sheet is open. The coupon has to be applied again,
  // and 20 percent off 50.00 leaves 40.00.
  server.store.change({}, (write) => write.put('products', { id: COCOA.id, price_cents: 5000 }));
  await expect(paymentSheet(till)).toContainText('Apply the coupon again');
  await button(paymentSheet(till), 'Apply').click();
  await expect(paymentSheet(till)).toContainText('GH₵45.00 before the prices changed');
  await expect(paymentSheet(till)).toContainText('GH₵40.00');
});

test('mobile money whose answer is lost once is one charge and one sale', async ({ till, server }) => {
  await addToCart(till, COCOA);
  const sheet = await payBy(till, 'Mobile Money');
  // There the way back stands where the button stood.
  await till.setViewportSize(PHONE);
  await sheet.getByLabel('MoMo number').fill('0240000099');
  await tapTwice(button(sheet, 'Check wallet'));
  await expect(sheet).toContainText('ADWOA SARPONG');
  // Until the cashier sees it: a browser repeats by itself a request whose connection ended.
  server.faults.always(/direct-receive$/, { kind: 'answer-lost' });
  await button(sheet, /send prompt/).click();
  await expect(sheet).toContainText('No answer yet');
  server.faults.clear();
  await button(sheet, 'Retry this attempt').click();
  await nextCustomer(till);

  // Matching against an array also checks its length, so a second charge or a second sale from the
  // retry would fail here.
  expect(server.store.all('provider_payments')).toMatchObject([{ status: 'paid' }]);
  expect(salesOf(server)).toMatchObject([{ total_cents: 4500, payment_method: 'mobile_money' }]);
  await expect(till.getByText(/^23\b/).first()).toBeVisible();
});

test("a card is paid on the provider's page, from the checkout page", async ({ till, server }) => {
  await addToCart(till, COCOA);
  // The next step loads another page, so the cart has to be stored before the till leaves this
  // one.
  await cartIsKept(till, COCOA.name);
  await goTo(till, `${server.url}/checkout`, TINY.cashier);
  await button(till, 'Card').click();
  await till.getByLabel('Email for the card receipt').fill('adwoa@shop.example');
  // The wait starts before the click, since a page that opened sooner would be missed.
  const opened = till.context().waitForEvent('page');
  await button(till, 'Charge card').click();
  const provider = await opened;
  // Asked before the customer has paid, the till must neither finish the sale nor invite a second
  // charge. The same button completes it once the provider has the money.
  await button(till, 'Verify Payment').click();
  await expect(till.getByRole('alertdialog')).toContainText('Do not charge the card again');
  await button(provider, 'Pay').click();
  await expect(provider.getByRole('status')).toContainText('Payment received');
  await button(till, 'Verify Payment').click();
  await nextCustomer(till);
  expect(salesOf(server)).toMatchObject([{ total_cents: 4500, payment_method: 'card' }]);
});

test("an agreed price with a manager's passcode is parked, reloaded, resumed and paid", async ({ till, server }) => {
  // A locator looks up its element on each use, so it can be set before the dialog is open.
  const price = till.getByLabel(`Price of ${COCOA.name}`);
  await ringUpForCustomer(till);
  await button(till, 'Dynamic Pricing').click();
  await expect(till.getByText('Approval needed')).toBeVisible();
  // The cashier's own passcode must be turned down; the owner's is accepted below.
  await till.keyboard.type(TINY.cashier.passcode);
  await expect(till.getByText('Incorrect passcode.')).toBeVisible();
  // A price's slider may come to stand where the last digit was tapped.
  const { passcode } = TINY.owner;
  await till.keyboard.type(passcode.slice(0, -1));
  await tapTwice(button(till, passcode.slice(-1)));
  await expect(price).toHaveValue('45.00');
  await price.fill('40');
  await button(till, 'Apply prices').click();

  // The approval doesn't reach below the price that it was given for.
  await button(till, 'Dynamic Pricing').click();
  // The approval was used for 40.00, so 30.00 asks for a new one. Closing the dialog then leaves
  // 40.00 in force, as the receipt shows.
  await price.fill('30');
  await button(till, 'Apply prices').click();
  await expect(till.getByText('Approval needed')).toBeVisible();
  await button(till, 'Close Dynamic Pricing').click();

  await button(till, 'Pause sale').click();
  await expect(button(till, 'Checkout')).toBeDisabled();
  // Loading the register anew shows that the paused sale, its customer and its agreed price don't
  // live in the page's memory alone.
  await goTo(till, `${server.url}/store`, TINY.cashier);
  await till.getByRole('button', { name: /paused/i }).click();
  await till.getByRole('button', { name: new RegExp(`^(Resume )?${CUSTOMER}`) }).click();
  await button(await payBy(till, 'Cash'), 'Exact cash').click();
  await expect(receipt(till)).toContainText('40.00');
  await expect
    .poll(() => server.store.all('transaction_items'))
    .toMatchObject([{ unit_price_cents: 4000, price_source: 'agreed' }]);
});
