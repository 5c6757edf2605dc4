import type { Page } from '@playwright/test';
import { closeSale } from '../server/books/money/undo';
import type { Row } from '../server/data/rows';
import { OWNER } from '../server/demo/people';
import type { TestServer } from '../server/testing';
import { DESKTOP, expect, goTo, owesNothingElse, PHONE, packAsTeam, test } from './fixtures';
import { button, choice } from './selling';

test.use({ shop: { merchant: 'demo', person: OWNER, outlet: 'Adom Wholesale' }, viewport: DESKTOP });

const orderAt = ({ store }: TestServer, stage: readonly string[], method: string): Row =>
  store
    .all('sales')
    .findLast(
      (sale) =>
        sale.origin_platform === 'pos' &&
        stage.includes(String(sale.fulfillment_status)) &&
        sale.payment_method === method &&
        owesNothingElse(store, sale),
    ) ?? {};
const linesOf = ({ store }: TestServer, sale: Row) =>
  store.all('sale_items').filter((line) => line.sale_id === sale.id);
const movesOf = ({ store }: TestServer, sale: Row) =>
  store
    .all('inventory_adjustments')
    .filter((move) => move.reference_id === sale.id)
    .map((move) => Number(move.quantity_change));
const customerOf = ({ store }: TestServer, sale: Row) => store.get('customers', String(sale.customer_id)) ?? {};
const sum = (figures: number[]) => figures.reduce((total, figure) => total + figure, 0);
const sync = { timeout: 45_000 };

test('offline, a cash-on-delivery order is supplied short, collected at the reduced amount and completed', async ({
  till,
  server,
}) => {
  test.slow();
  till.setDefaultTimeout(20_000);
  const sale = orderAt(server, ['placed', 'pending'], 'cod');
  const lines = linesOf(server, sale);
  await goTo(till, `${server.url}/serve?saleId=${sale.id}`, OWNER);
  await button(till, "Can't supply some").click();
  await till.context().setOffline(true);
  await expect(button(till, "You're offline")).toBeVisible();

  await button(till, `Decrease ${lines[0]?.product_name}`).click();
  await till.getByPlaceholder("Why can't you supply this?").fill('Torn');
  await button(till, 'Save short supply').click();
  await button(till, 'Supply only this').click();
  await expect(till.getByText(/^Supplying .* · Torn$/)).toBeVisible();
  await button(till, 'Confirm goods').click();
  await expect(till.getByText("This cash-on-delivery order isn't fully paid yet.")).toBeVisible();
  await expect(button(till, 'Hand over')).toBeDisabled();
  const shortCents = Math.round(Number(lines[0]?.subtotal_cents) / Number(lines[0]?.quantity));
  const due = ((Number(sale.total_cents) - shortCents) / 100).toLocaleString('en', { minimumFractionDigits: 2 });
  await button(till, new RegExp(`^Take .*${due} now$`)).click();
  await expect(button(till, 'Hand over')).toBeEnabled();
  await expect(till.getByText(`₵${due}`, { exact: true }).first()).toBeVisible();
  await button(till, 'Hand over').click();
  await expect(till.getByText(/^Ticket \w+ completed$/)).toBeVisible();

  await till.context().setOffline(false);
  const settled = {
    fulfillment_status: 'delivered',
    buyer_payment_status: 'paid',
    short_supply_goods_cents: shortCents,
  };
  await expect.poll(() => server.store.get('sales', String(sale.id)), sync).toMatchObject(settled);
  await expect.poll(() => customerOf(server, sale).credit_balance_cents).toBe(0);
  const ordered = sum(lines.map((line) => Number(line.base_quantity)));
  expect(sum(movesOf(server, sale))).toBeCloseTo(Number(lines[0]?.conversion_factor) - ordered);
});

test('an order that a colleague cancels stays in front, and nobody else pays in its place', async ({
  till,
  server,
}) => {
  till.setDefaultTimeout(20_000);
  const { store } = server;
  const sale = orderAt(server, ['placed', 'pending'], 'cod');
  await goTo(till, `${server.url}/serve?saleId=${sale.id}`, OWNER);
  await expect(button(till, 'Confirm goods')).toBeVisible();
  store.change({}, (write) =>
    closeSale(write, store, sale, { state: 'cancelled', at: store.now().toISOString(), by: null }),
  );
  await expect(till.getByText(/^The order of .* was cancelled$/)).toBeVisible(sync);
  await expect(button(till, /^(Confirm goods|Take payment)/)).toBeHidden();
  await till.screenshot({ path: test.info().outputPath('cancelled.png') });
  const other = orderAt(server, ['processing'], 'cod');
  await button(till, new RegExp(`^${customerOf(server, other).name}, ticket .*Processing`)).click();
  await expect(button(till, 'Confirm goods')).toBeVisible();
});

async function undo(till: Page, server: TestServer, sale: Row, option: RegExp): Promise<void> {
  const dialog = till.getByRole('dialog');
  await button(till, /^(Cancel order|Undo sale)$/).click();
  await choice(dialog, option).click();
  await button(dialog, 'Next').click();
  await button(dialog, 'Next').click();
  await choice(dialog, /^Changed mind/).click();
  await expect(till.getByText(/^PIN of /)).toBeVisible();
  for (const digit of OWNER.passcode) await button(dialog, digit).click();
  await expect(till.getByText("Here's what will happen")).toBeVisible();
  await button(dialog, /^Cancel order/).click();
  await button(dialog, 'Done').click();
  await expect.poll(() => server.store.get('sales', String(sale.id))?.lifecycle_status, sync).toBe('cancelled');
}

test('stock comes back for an order refused at the door, and none for one cancelled before packing', async ({
  till,
  server,
}) => {
  test.slow();
  till.setDefaultTimeout(20_000);
  const [early, refused] = [orderAt(server, ['placed', 'pending'], 'cod'), orderAt(server, ['processing'], 'cod')];
  await goTo(till, `${server.url}/serve?saleId=${early.id}`, OWNER);
  await undo(till, server, early, /^Cancel the whole order/);
  await button(till, new RegExp(`^${customerOf(server, refused).name}, ticket .*Processing`)).click();
  await button(till, 'Confirm goods').click();
  await button(till, 'Send out for delivery').click();
  await expect(button(till, 'Send out for delivery')).toBeHidden();
  await undo(till, server, refused, /^Refused at the door/);

  expect(movesOf(server, early)).toEqual([]);
  expect(movesOf(server, refused)).toHaveLength(2 * linesOf(server, refused).length);
  expect(sum(movesOf(server, refused))).toBeCloseTo(0);
  for (const [sale, reason] of [
    [early, /^Changed mind/],
    [refused, /^Refused at the door: Changed mind/],
  ] as const) {
    await goTo(till, `${server.url}/timeline/${sale.id}`, OWNER);
    await expect(till.getByText('Order cancelled', { exact: true }).first()).toBeVisible();
    await expect(till.getByText(reason).first()).toBeVisible();
    expect(customerOf(server, sale).credit_balance_cents).toBe(0);
  }
});

test('on a phone, a packing list is ticked off and completed, and takes only what is supplied', async ({
  till,
  server,
}) => {
  test.slow();
  till.setDefaultTimeout(20_000);
  const sale = orderAt(server, ['packing'], 'cash');
  const lines = linesOf(server, sale);
  await packAsTeam(till);
  await till.setViewportSize(PHONE);
  await goTo(till, `${server.url}/packing-list-report`, OWNER);
  await till.getByText(String(customerOf(server, sale).name)).click();
  await till.getByRole('checkbox').first().click();
  const toPack = lines.filter((line) => Number(line.fulfilled_selected_quantity) > 0).length;
  await expect(till.getByText(`1 of ${toPack} packed`)).toBeVisible();
  await button(till, 'Complete packing').click();
  await button(till, 'Mark 1 order packed').click();
  await expect(till.getByText(/^No packing lists for these filters/)).toBeVisible();

  const supplied = sum(lines.map((line) => Number(line.fulfilled_selected_quantity) * Number(line.conversion_factor)));
  await expect.poll(() => sum(movesOf(server, sale)), sync).toBeCloseTo(-supplied);
  const batch = () => server.store.get('fulfillment_batches', String(sale.fulfillment_batch_id));
  await expect.poll(() => batch()?.status).toBe('packed');
});
