/*
 * Takes payments from one debtor of the demo shop by cash, mobile money and cheque, and checks
 * what each does to the balance on the server. Every test reads the due first, opens the payment
 * form through the shared helper and compares the due afterwards, so the starting balance itself
 * does not matter. Amounts are typed in whole cedis while the store counts in hundredths.
 */
import type { Page } from '@playwright/test';
import { OWNER } from '../server/demo/people';
import type { TestServer } from '../server/testing';
import { expect, goTo, test } from './fixtures';
import { tapTwice } from './selling';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' } });

const DEBTOR = 'Madina Provisions';

/**
 * Takes the last match in page order when several buttons share a name. The exact option counts
 * for strings only; a regular expression matches as it is written.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).last();

const dueOn = ({ store }: TestServer) =>
  Number(store.all('customers').find(({ name }) => String(name).startsWith(DEBTOR))?.credit_balance_cents);

async function beginPayment(till: Page, server: TestServer): Promise<void> {
  await goTo(till, `${server.url}/collections-due-report`, OWNER);
  await till.getByPlaceholder('Search name or phone').fill(DEBTOR);
  await button(till, new RegExp(DEBTOR)).click();
  await button(till, 'Record payment').click();
}

test('cash lowers the due once, however often it is confirmed', async ({ till, server }) => {
  const before = dueOn(server);
  await beginPayment(till, server);
  await till.getByLabel('Payment amount').fill('25');
  await button(till, 'Continue').dblclick();
  await button(till, 'Confirm payment').dblclick();
  // 25 typed is 2500 in the store. Had the second click of either pair recorded another payment,
  // the due would be lower by 5000.
  await expect.poll(() => dueOn(server), { timeout: 30_000 }).toBe(before - 2500);
});

test('mobile money reaches the account by the prompt', async ({ till, server }) => {
  const before = dueOn(server);
  await beginPayment(till, server);
  await button(till, 'MoMo').click();
  await till.getByLabel('Payment amount').fill('30');
  await button(till, 'Continue').click();
  await till.getByLabel('MoMo number').fill('0241234567');
  await button(till, 'Check wallet').click();
  await button(till, 'Name matches, send prompt').click();
  await expect(till.getByText('Payment recorded')).toBeVisible({ timeout: 30_000 });
  // Read once without polling, so the server must have booked the payment by the time the page
  // says so.
  expect(dueOn(server)).toBe(before - 3000);
});

test('a cheque is taken, deposited, bounced, presented again and cleared: the due moves once', async ({
  till,
  server,
}) => {
  const before = dueOn(server);
  await beginPayment(till, server);
  await button(till, 'Cheque').click();
  await till.getByLabel('Cheque number').fill('990011');
  await till.getByLabel('Amount', { exact: true }).fill('40');
  await button(till, /^Bank/).click();
  await till.getByText('GCB Bank').click();
  await button(till, 'Continue').click();
  await button(till, 'Record cheque').click();
  await button(till, 'Update cheque 990011, Issued').click();
  await tapTwice(button(till, 'Mark deposited'));
  await expect(button(till, 'Mark cleared')).toBeVisible();
  // A second tap that landed on "Mark cleared" would have opened this confirmation.
  await expect(button(till, 'Confirm clearance')).toBeHidden();

  await goTo(till, `${server.url}/cheques-report`, OWNER);
  await button(till, /#990011/).click();
  await button(till, 'Mark bounced').click();
  await button(till, 'Bounce cheque').click();
  await button(till, 'Re-present cheque').click();
  await button(till, 'Mark cleared').click();
  await expect(till.getByText('Customer still owes')).toBeVisible();
  // Deposit, bounce and second presentation must leave the due alone; it may fall only once the
  // clearance is confirmed.
  expect(dueOn(server)).toBe(before);
  await button(till, 'Confirm clearance').click();
  await expect(till.getByText('A cleared cheque cannot be edited.')).toBeVisible();
  // Presented twice, yet 40 is taken off once: 4000, not 8000.
  await expect.poll(() => dueOn(server), { timeout: 30_000 }).toBe(before - 4000);
});
