/*
 * Sells an order of two lines, to be paid on delivery, hands over one unit less of one line, and
 * collects the cash. The day close, tax rows, customer history, statement and customer export must
 * then agree on the reduced amounts, before and after syncing. The merchant's tax report is
 * checked last.
 */
import { expect, it } from 'vitest';
import { customerPurchaseHeaderStats } from '@/lib/customers/purchases';
import { csvMoney } from '@/lib/documents/csv';
import { buildCustomerStatement } from '@/lib/receivables/statement';
import { sumCents } from '@/lib/sales/cents';
import { exportCustomersCsv } from '@/services/customers/directory';
import { collectCodPayment } from '@/services/orders/payment';
import { commitShortPick } from '@/services/orders/short-pick';
import { loadDayClose } from '@/services/reports/day-close';
import { fetchMerchantReportData } from '@/services/reports/merchant/data';
import { loadTaxRows } from '@/services/reports/sales';
import { loadCustomerHistory } from '@/services/sales/records/customer-history';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { readRows } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../server/testing';

withOpenTill();
const { storeId, merchantId, cashier, customerId, products } = TINY;
const today = new Date().toISOString().slice(0, 10);

/**
 * Both amounts are for the whole line of two units: 8000 cents gives a unit price of 4000.
 */
const lineOf = (product: { id: string; name: string }, cents: number, tax_cents: number) => ({
  product_id: product.id,
  product_name: product.name,
  quantity: 2,
  unit_price_cents: cents / 2,
  subtotal_cents: cents,
  tax_cents,
});

// One of two units is missing. Without a tin, 10000 - 1000 = 9000 is sold and the tax halves from
// 1600 to 800. Without a bag, 10000 - 4000 = 6000 is sold and the tax stays 1600.
it.each([
  ['a taxed tin', products[0].id, 9000, 800],
  ['an untaxed bag', products[1].id, 6000, 1600],
])('%s that never came and that nobody paid is sold on no page', async (_, missingId, soldCents, taxCents) => {
  const tax_breakdown = { components: [{ code: 'VAT', name: 'VAT', cents: 1600 }] };
  const cartItems = [lineOf(products[0], 2000, 1600), lineOf(products[1], 8000, 0)];
  const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later', tax_cents: 1600, tax_breakdown };
  const saleId = await sell(cocoaFor(10_000, 'cod', 10_000, { ...later, cartItems }));
  // The short pick names sale items by their own ids, which exist only once the sale is stored.
  const items = await readRows(`SELECT id, product_id FROM sale_items WHERE sale_id = '${saleId}'`);
  const lines = items.map(({ id, product_id }) => ({
    itemId: String(id),
    fulfilledSelectedQuantity: product_id === missingId ? 1 : 2,
  }));
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  // No amount is passed, and the cash must come to the reduced total, so the short pick has to be
  // committed first.
  await collectCodPayment({ storeId, saleId, actorId: cashier.id, isPos: true, tender: 'cash' });

  // The first round does nothing, which tests the figures as the till booked them. The second runs
  // two cycles and expects the same figures.
  for (const sync of [async () => {}, () => runSyncCycle('manual').then(() => runSyncCycle('manual'))]) {
    await sync();
    const day = { storeId, startBusinessDate: today, endBusinessDate: today };
    const { totals } = await loadDayClose(storeId, { preset: 'today' });
    const { purchases, sources } = await loadCustomerHistory({ storeId, customerId });
    const statement = buildCustomerStatement(sources, { currency: 'GHS' });
    expect({
      tax: sumCents(await loadTaxRows(day), ({ netCents }) => netCents),
      taxOfDay: totals.taxCents,
      received: totals.receivedCents,
      purchases: customerPurchaseHeaderStats(purchases, statement).purchasesCents,
    }).toEqual({ tax: taxCents, taxOfDay: taxCents, received: soldCents, purchases: soldCents });
    // The commas make the amount match a whole field, not the end of a longer number.
    expect(await exportCustomersCsv(storeId)).toContain(`,${csvMoney(soldCents)},`);
  }
  expect((await fetchMerchantReportData(merchantId, 'tax_report', {})).rows).toMatchObject([{ net_cents: taxCents }]);
});
