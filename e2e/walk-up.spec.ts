/*
 * Puts two unpaid orders in the queue, prompts a wallet for the first and selects the second
 * before the money arrives. The payment must land on the order it was asked for, whichever is
 * selected by then. The amounts differ on purpose, so a mix-up shows in the sum as well as in the
 * id.
 */
import { randomUUID } from 'node:crypto';
import { recordSale } from '../server/books/money/sales';
import { type TestServer, TINY } from '../server/testing';
import { DESKTOP, expect, goTo, test } from './fixtures';
import { button } from './selling';

test.use({ viewport: DESKTOP });

const [COCOA] = TINY.products;

/** An unpaid order for cocoa at 45.00 apiece, with 5.00 off. */
function addOrder({ store }: TestServer, quantity: number): string {
  const id = randomUUID();
  // In hundredths: one piece is 4500 and owes 4000, two are 9000 and owe 8500.
  const gross = quantity * 4500;
  const header = {
    id,
    store_id: TINY.storeId,
    customer_id: TINY.customerId,
    created_at: new Date().toISOString(),
    total_cents: gross - 500,
    payment_method: 'cod',
    payment_status: 'pending',
    metadata: { fulfillment_status: 'placed', source: { fulfillment_mode: 'deliver_later' } },
  };
  const line = { id: randomUUID(), product_id: COCOA.id, product_name: COCOA.name, quantity, unit_price_cents: 4500 };
  store.change({}, (write) => recordSale(write, store, { header, lines: [line], movements: [], idempotencyKey: null }));
  return id;
}

test('a wallet prompt asks for what its sale owes, and pays that ticket while another is selected', async ({
  till,
  server,
}) => {
  // Both orders are made, but only the first one's id is needed later.
  const [prompted] = [addOrder(server, 1), addOrder(server, 2)];
  await goTo(till, `${server.url}/walk-up-sale`, TINY.cashier);
  // The tickets are told apart by their price before the discount, 45.00 and 90.00.
  const [first, second] = [button(till, /Waiting, ₵45.00$/), button(till, /Waiting, ₵90.00$/)];
  await expect(async () => {
    // Pressed again until the second order shows, as the queue may have been loaded before the
    // orders were there.
    await button(till, /Reset demo|Reload queue/).click();
    await expect(second).toBeVisible({ timeout: 1000 });
  }).toPass();

  await first.click();
  await button(till, 'Prompt customer for mobile money').click();
  await button(till, 'Check wallet').click();
  await button(till, /send prompt/).click();
  // Selected right after the prompt is sent, so that the payment comes in while the other ticket
  // is open.
  await second.click();

  await expect(first).toContainText('Paid · MoMo', { timeout: 20_000 });
  await expect(button(till, 'Take ₵90.00 cash')).toBeVisible();
  // Exactly one payment, and for 4000: what is owed after the discount, not the 4500 on the
  // ticket.
  expect(server.store.all('provider_payments')).toMatchObject([{ sale_id: prompted, amount_cents: 4000 }]);
});
