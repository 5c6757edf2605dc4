/*
 * Checks that sales reports follow the outlet's days and not the device's, and that they stay
 * closed to a cashier. Sales are written straight into the server's store by sellAt, at a chosen
 * time and amount, and then looked for on screen by that amount.
 */
import type { Page } from '@playwright/test';
import { recordSale } from '../server/books/money/sales';
import { type TestServer, TINY } from '../server/testing';
import { expect, goTo, test } from './fixtures';

/**
 * Takes the last match, so a button in a layer opened later wins over one of the same name beneath
 * it.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();

/**
 * Records a completed cash sale without lines or stock movements, which is enough for a report on
 * totals.
 */
function sellAt({ store }: TestServer, time: number, cents: number): void {
  const header = {
    id: crypto.randomUUID(),
    store_id: TINY.storeId,
    cashier_id: TINY.cashier.id,
    total_cents: cents,
    payment_method: 'cash',
    payment_status: 'completed',
    created_at: new Date(time).toISOString(),
  };
  store.change({}, (write) => recordSale(write, store, { header, lines: [], movements: [], idempotencyKey: null }));
}

test.describe('the owner, on a device in another time zone', () => {
  test.use({ shop: { person: TINY.owner, outlet: 'Tiny Shop' }, timezoneId: 'Pacific/Auckland' });

  test("finds sales around midnight on the outlet's days, offline too, and takes them away", async ({
    till,
    server,
    context,
  }) => {
    // The last midnight in UTC, as milliseconds. The sales fall one second either side of it:
    // 23:59:59 yesterday and 00:00:01 today. By Auckland time both would be around midday.
    const midnight = new Date().setUTCHours(0, 0, 0, 0);
    sellAt(server, midnight - 1000, 1111);
    sellAt(server, midnight + 1000, 2222);
    await till.getByRole('link', { name: 'Reports', exact: true }).click();
    await button(till, 'Sales by hour').click();
    const hour = (span: string) => till.getByRole('row').filter({ hasText: span });
    await expect(hour('12am – 1am')).toContainText('₵22.22', { timeout: 30_000 });
    // Yesterday's sale must not slip into today.
    await expect(hour('11pm – 12am')).toHaveCount(0);

    // From here on the wider range, the columns and the export have to work from what the device
    // already holds.
    await context.setOffline(true);
    await button(till, 'Date range').click();
    await till.getByRole('menuitem', { name: 'Last 30 days' }).click();
    await expect(hour('11pm – 12am')).toContainText('₵11.11');

    await button(till, 'Columns').click();
    await till.getByRole('checkbox', { name: 'Average' }).click();
    await button(till, 'Done').click();
    await expect(till.getByRole('columnheader')).toHaveText(['Hour', 'Sales', 'Tickets']);

    await button(till, 'Export').click();
    const download = till.waitForEvent('download');
    await till.getByRole('menuitem', { name: 'Download CSV' }).click();
    const csv = (await (await (await download).createReadStream()).toArray()).join('');
    // The file gives the hour as 23 and the money in cents, 1111 for ₵11.11, then one ticket. The
    // hidden average is left out.
    expect(csv).toContain('"23","1111","1"');
  });
});

test("a cashier is refused the owner's reports, by address too", async ({ till, server }) => {
  // Gives the reports an amount that would be seen if a page let it through.
  sellAt(server, Date.now(), 2222);
  await expect(till.getByRole('link', { name: 'Reports', exact: true })).toHaveCount(0);
  for (const address of ['tax-report', 'sales-by-cashier-report', 'merchant/reports/agreed-prices']) {
    await goTo(till, `${server.url}/${address}`, TINY.cashier);
    await expect(till.getByText('You need a manager permission to open this report.')).toBeVisible();
    await expect(till).toHaveURL(`${server.url}/reports`);
    await expect(till.getByText('₵22.22')).toHaveCount(0);
  }
});
