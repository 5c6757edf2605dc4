/*
 * Looks up past sales of the demo merchant, as an owner and as a cashier, and checks what each of
 * them can open and do. The tests pick fitting sales from the server's store instead of fixed ids,
 * then open them on the till by search or by the `saleId` in the address. The owner's tests go
 * through the actions on an order; the cashier's shows where access ends.
 */
import { CASHIER, OWNER } from '../server/demo/people';
import type { TestServer } from '../server/testing';
import { DESKTOP, expect, goTo, PHONE, test } from './fixtures';
import { button, receipt } from './selling';

/**
 * Only the beginning of the name: it picks the outlet at the sign-in and finds its row in the
 * store.
 */
const outlet = 'Adom Wholesale';

function salesOfOutlet({ store }: TestServer) {
  return store.ofOutlet('sales', store.all('stores').find(({ name }) => name.startsWith(outlet))?.id ?? '');
}

test.describe('the owner', () => {
  test.use({ shop: { merchant: 'demo', person: OWNER, outlet }, viewport: PHONE });

  test('finds the receipt of an earlier day, of which today has none', async ({ till, server }) => {
    // Sorted by time, the first is the oldest sale, which is why today's list has nothing for it.
    const [earlier] = salesOfOutlet(server).sort((a, b) => String(a.placed_at).localeCompare(String(b.placed_at)));
    await goTo(till, `${server.url}/sales`, OWNER);
    await till.getByRole('searchbox').fill(String(earlier?.id));
    await expect(till.getByText('Nothing today')).toBeVisible();
    await button(till, 'Search all days').click();
    await expect(till.getByRole('heading', { name: /from 1 sale$/ })).toBeVisible();
  });

  test('gets from an unpaid order to everything that can be done with it', async ({ till, server }) => {
    const order = salesOfOutlet(server).findLast(
      (sale) => sale.fulfillment_status === 'placed' && sale.payment_method === 'on_account',
    );
    await goTo(till, `${server.url}/order-history-report?saleId=${order?.id}`, OWNER);
    const dialog = till.getByRole('dialog');
    // Waits for the dialog's own text before closing it, and until no dialog is left, so that the
    // next press can't land on one that is still going.
    const leave = async (text: string | RegExp) => {
      await expect(dialog.getByText(text).first()).toBeVisible();
      await till.keyboard.press('Escape');
      await expect(dialog).toHaveCount(0);
    };

    await expect(till.getByText(/ still due$/)).toBeInViewport();
    await button(till, 'Record payment').click();
    await leave(/^Due on sale/);
    await button(till, 'View receipt').click();
    await button(receipt(till), /Undo sale/).click();
    await leave('Cancel the whole order');

    // The order stays open while the layout changes from phone to desktop, where further actions
    // are reached through a menu.
    await till.setViewportSize(DESKTOP);
    await button(till, 'More ticket actions').click();
    await button(dialog, 'Edit order').click();
    await leave('Save changes');
    await button(till, 'Open timeline').click();
    await expect(till).toHaveURL(new RegExp(`/timeline/${order?.id}`));
  });
});

test.describe('a cashier', () => {
  test.use({ shop: { merchant: 'demo', person: CASHIER }, viewport: DESKTOP });

  test("opens their own sale without a way to undo it, and nobody else's until it is theirs", async ({
    till,
    server,
  }) => {
    const cashierId = server.store.all('users').find(({ phone }) => phone === CASHIER.phone)?.id;
    const sales = salesOfOutlet(server).filter((sale) => Number(sale.total_cents) > 0);
    // For `true` the comparison finds a sale of this cashier, for `false` one of somebody else, so
    // the pair comes out as own, then other.
    const [own, other] = [true, false].map((isOwn) =>
      sales.findLast(({ cashier_id }) => (cashier_id === cashierId) === isOwn),
    );
    const open = (sale: typeof own) => goTo(till, `${server.url}/order-history-report?saleId=${sale?.id}`, CASHIER);
    await open(own);
    await expect(button(till, 'View receipt')).toBeVisible();
    await expect(button(till, 'Undo sale')).toBeHidden();
    await open(other);
    await expect(till.getByText(/^That sale isn't among/)).toBeVisible();
    await expect(till.getByText('Choose a sale to see its items and receipt')).toBeVisible();
    // Both rows of the sale are handed to the cashier. The page isn't loaded again: the open
    // screen has to change by what the sync brings.
    for (const table of ['sales', 'transactions'])
      server.store.change({}, (write) => write.put(table, { id: other?.id, cashier_id: cashierId }));
    await expect(button(till, 'View receipt')).toBeVisible();
    await expect(till.getByText(/^That sale isn't among/)).toBeHidden();
  });
});
