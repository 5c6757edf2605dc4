/*
 * Plays out a payment that the browser has applied to a sale unknown to the server, up to the
 * manager's decision to keep the money as credit. The server is given the payment alone, while the
 * browser's own database gets the sale, the share of the payment and a queued upload of that
 * share. A sync then brings up the question, and the test checks that the answer undoes the share
 * on the server and the paid state in the browser. The same ids are used on both sides, which is
 * what ties the rows together.
 */
import { join } from 'node:path';
import { WEB_FOLDER } from '../scripts/build-web';
import { startTestServer, type TestServer, TINY } from '../server/testing';
import { buildBarePage } from './bare-page';
import { expect, test } from './fixtures';
import { signIn } from './sign-in';

const { storeId, customerId, cashier } = TINY;
const PAYMENT = 'a0000000-0000-4000-8000-000000000001';
const SALE = 'a0000000-0000-4000-8000-000000000002';
const SHARE = 'a0000000-0000-4000-8000-000000000003';

let server: TestServer;

// The test gets a fresh server, so its changed rows can't reach another one. The cashier's
// membership is raised to manager, and the payment is stored without the sale that the share will
// name.
test.beforeEach(async () => {
  server = await startTestServer({ webFolder: WEB_FOLDER });
  server.store.change({}, (write) => {
    write.put('store_members', { id: cashier.memberId, role: 'manager' });
    const payment = { id: PAYMENT, store_id: storeId, customer_id: customerId, type: 'payment', amount_cents: -9000 };
    write.put('credit_transactions', payment);
  });
});
test.afterEach(() => server.stop());

/**
 * The queued payload is this object plus tenant_id. The insert into payment_allocations below
 * repeats the same values, so the two must be changed together.
 */
const share = { id: SHARE, customer_id: customerId, credit_transaction_id: PAYMENT, sale_id: SALE, amount_cents: 9000 };

/** A payment made a sale paid that the server never got. Its share is on its last try. */
const LEFT_BEHIND = `
  INSERT INTO sales (id, store_id, customer_id, total_cents, amount_paid_cents, buyer_payment_status, store_funds_status, placed_at)
    VALUES ('${SALE}', '${storeId}', '${customerId}', 9000, 9000, 'paid', 'received', '2026-03-05T10:00:00.000Z');
  INSERT INTO sale_allocation_paid_marks (sale_id, prior_amount_paid_cents) VALUES ('${SALE}', 0);
  INSERT INTO payment_allocations (id, store_id, customer_id, credit_transaction_id, sale_id, amount_cents, status)
    VALUES ('${SHARE}', '${storeId}', '${customerId}', '${PAYMENT}', '${SALE}', 9000, 'applied');
  INSERT INTO sync_queue
      (id, entity_type, entity_id, operation, payload, sync_status, retry_policy_reason, created_by_user_id, created_at)
    VALUES ('${SHARE}', 'payment_allocations', '${SHARE}', 'create', '${JSON.stringify({ ...share, tenant_id: storeId })}',
      'pending', 'allocation_manual_retry', '${cashier.id}', '${new Date().toISOString()}');`;

test('a manager keeps as credit a payment whose order was never found', async ({ page }) => {
  await page.goto(`${server.url}/sync`);
  await signIn(page, cashier);
  // Waiting for this first shows that nothing was outstanding before the rows are written, so the
  // question that comes up later stems from them.
  await expect(page.getByText('Everything is saved online')).toBeVisible();

  // No screen takes payments yet: the page writes into its database as another tab would.
  const folder = test.info().outputPath('database');
  await buildBarePage('e2e/database-page.ts', folder);
  await page.addScriptTag({ path: join(folder, 'page.js') });
  await page.evaluate(async (sql) => {
    // Kept on globalThis because the query at the end runs in a separate evaluate call and needs
    // the same open database.
    globalThis.db = await driver.open('qivo_pos.db');
    await db.execAsync(sql);
  }, LEFT_BEHIND);

  await page.getByRole('button', { name: 'Sync now' }).click();
  await expect(page.getByText('Payment from Adwoa Sarpong needs a decision')).toBeVisible();
  await page.getByRole('button', { name: 'Keep it as credit' }).click();
  // The confirmation has a button of the same name, so the search is narrowed to the alert dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Keep it as credit' }).click();

  await expect(page.getByText('Everything is saved online')).toBeVisible();
  expect(server.store.get('payment_allocations', SHARE)).toMatchObject({ status: 'reversed' });
  // The sale was inserted as paid with 9000; reversing the share must bring it back to 0, the
  // prior amount in its paid mark. The query has no WHERE and relies on this being the browser's
  // only sale.
  const sale = await page.evaluate(() => db.getFirstAsync('SELECT buyer_payment_status, amount_paid_cents FROM sales'));
  expect(sale).toEqual({ buyer_payment_status: 'unpaid', amount_paid_cents: 0 });
});
